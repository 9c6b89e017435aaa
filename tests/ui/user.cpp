#include "ui/user.h"

#include "ui/windows/wait.h"

#include <QApplication>
#include <QEventLoop>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <gtest/gtest.h>

// The queue of the window system, which Qt has no public door to.
class Q_GUI_EXPORT QWindowSystemInterface {
public:
    struct AsynchronousDelivery;
    template <class Delivery>
    static bool handleMouseEvent(QWindow*, const QPointF& local, const QPointF& global,
                                 Qt::MouseButtons, Qt::MouseButton, QEvent::Type,
                                 Qt::KeyboardModifiers, Qt::MouseEventSource);
    template <class Delivery>
    static bool handleKeyEvent(QWindow*, QEvent::Type, int key, Qt::KeyboardModifiers,
                               const QString& text, bool repeats, ushort count);
};
using Queue = QWindowSystemInterface::AsynchronousDelivery;

void User::Clicks(QWidget& control) {
    QWindow* window = control.window()->windowHandle();
    const QPointF local = control.mapTo(control.window(), control.rect().center());
    const QPointF global = control.mapToGlobal(control.rect().center());
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        const bool down = type == QEvent::MouseButtonPress;
        QWindowSystemInterface::handleMouseEvent<Queue>(
            window, local, global, down ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, type, {},
            Qt::MouseEventNotSynthesized);
    }
}

void User::Types(QWidget& window, Qt::Key key, Qt::KeyboardModifiers modifiers) {
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QWindowSystemInterface::handleKeyEvent<Queue>(window.windowHandle(), type, key, modifiers,
                                                      {}, false, 1);
    }
}

void User::ClicksCloseBox(QWidget& window) {
    window.windowHandle()->close();
}

void RunProgram(std::vector<std::function<void()>> steps) {
    QEventLoop loop;
    size_t next = 0;
    // A click that closes the last box may still be on its way.
    int patience = 100;
    std::function<void()> tick = [&] {
        if (next == steps.size() && !Wait::IsRunning()) {
            QWidget* left = QApplication::activeModalWidget();
            if (left && patience-- > 0)
                return QTimer::singleShot(20, &loop, tick);
            if (left) {
                ADD_FAILURE() << "still open: " << left->metaObject()->className();
                left->close();
            }
            return loop.quit();
        }
        // First, so that it goes on while the step keeps a box or a modal window open.
        QTimer::singleShot(20, &loop, tick);
        if (!Wait::IsRunning())
            steps[next++]();
    };
    QTimer::singleShot(0, &loop, tick);
    loop.exec();
}
