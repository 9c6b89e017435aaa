#include "ui/windows/loadedwindows.h"

#include <QAbstractEventDispatcher>
#include <QPointer>
#include <QThread>

#include <utility>

namespace {

QList<QPointer<QObject>> leaving;
/// Keys that are on their way to a closed window must still find the one below it.
QList<QPointer<QObject>> leavingNextTime;

void DestroyAll() {
    if (QThread::currentThread()->loopLevel() != 1)
        return;
    for (const QPointer<QObject>& object :
         std::exchange(leaving, std::exchange(leavingNextTime, {})))
        delete object;
    if (!leaving.isEmpty())
        QAbstractEventDispatcher::instance()->wakeUp();
}

}  // namespace

QList<AppWindow*> LoadedWindows() {
    return AppWindow::s_loaded;
}

AppWindow* FindWindow(const QString& name) {
    AppWindow* found = nullptr;
    for (AppWindow* window : LoadedWindows()) {
        if (window->Name() == name)
            found = window;
    }
    return found;
}

bool IsFormLoaded(const QString& name, bool visibleOnly) {
    const AppWindow* window = FindWindow(name);
    return window && (!visibleOnly || !window->isHidden());
}

void CloseFormByName(const QString& name, bool unload) {
    AppWindow* window = FindWindow(name);
    if (!window)
        return;
    if (unload)
        window->Unload();
    else
        window->hide();
}

void UnloadFormsExcept(const QStringList& names) {
    const QList<AppWindow*> windows = LoadedWindows();
    for (auto window = windows.crbegin(); window != windows.crend(); ++window) {
        if (!names.contains((*window)->Name()))
            (*window)->Unload();
    }
}

void DestroyWhenIdle(QObject* object) {
    if (auto* widget = qobject_cast<QWidget*>(object))
        widget->hide();
    if (!leavingNextTime.contains(object))
        leavingNextTime.append(object);
    // The event loop emits this signal when it is idle.
    [[maybe_unused]] static const auto watch = QObject::connect(
        QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, DestroyAll);
}
