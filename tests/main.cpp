#ifdef QT_WIDGETS_LIB
#include "ui/windows/application.h"
#include "ui/windows/gesture.h"

#include <QKeyEvent>
#include <QWindow>
#elif defined(QT_GUI_LIB)
#include <QGuiApplication>
#endif

#include <QAbstractEventDispatcher>
#include <QFile>
#include <QTemporaryDir>
#include <QTimer>

#include <gtest/gtest.h>

namespace {

/// Lets every test start without the machine settings that earlier ones stored.
class FreshSettings : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        QFile::remove(qEnvironmentVariable("XDG_CONFIG_HOME") +
                      QStringLiteral("/Orlanda/settings.json"));
    }
};

#ifdef QT_WIDGETS_LIB
/// Keeps an Enter at the end of a test from being the first half of a double one in the next test.
class FreshGesture : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        QWindow window;
        const QKeyEvent anotherKey(QEvent::KeyPress, Qt::Key_Shift, Qt::ShiftModifier);
        Gesture::BeganElsewhere(&window, anotherKey);
    }
};
#endif

/// Keeps tests that open a document from starting a real program, which would never end.
void HideDesktop(const QTemporaryDir& folder) {
    for (const QString& name : {QStringLiteral("xdg-open"), QStringLiteral("xdg-mime")}) {
        QFile idle(folder.filePath(name));
        if (idle.open(QFile::WriteOnly) && idle.write("#!/bin/sh\n") > 0)
            idle.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    }
    qputenv("PATH", folder.path().toUtf8() + ':' + qgetenv("PATH"));
}

}  // namespace

/// Runs the tests of one library in a home folder of their own, and without a screen.
int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    const QTemporaryDir home;
    qputenv("HOME", home.path().toUtf8());
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
    qputenv("XDG_RUNTIME_DIR", home.path().toUtf8());
    HideDesktop(home);
#ifdef QT_WIDGETS_LIB
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const Application application(argc, argv);
#elif defined(QT_GUI_LIB)
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
#endif
    testing::TestEventListeners& listeners = testing::UnitTest::GetInstance()->listeners();
    listeners.Append(new FreshSettings);
#ifdef QT_WIDGETS_LIB
    listeners.Append(new FreshGesture);
#endif
    const int result = RUN_ALL_TESTS();
#ifdef QT_WIDGETS_LIB
    // Closed windows are destroyed when the event loop is idle, and the tests run none.
    QTimer::singleShot(0, [] {
        Q_EMIT QAbstractEventDispatcher::instance()->aboutToBlock();
        QCoreApplication::exit();
    });
    QCoreApplication::exec();
#endif
    return result;
}
