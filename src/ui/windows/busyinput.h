#pragma once

#include <QPointer>
#include <QWidget>

#include <deque>
#include <memory>

class QEvent;

/// Looks after the windows while the program is busy in the middle of a handler, for instance with
/// a long statement. Uncovered windows show their last picture again. Everything else is held back,
/// and nothing of the program runs.
namespace BusyInput {

/// Takes in what has happened since the last call. Returns whether the user wants to stop the work:
/// he has pressed Esc or tried to close a window.
bool Look();

/// Does the same for work that the user has not asked for. Returns whether he has pressed, clicked
/// or closed anything, which must not wait for such work.
bool HasInput();

/// An event that was held back, and who gets it.
struct HeldEvent {
    QPointer<QObject> receiver;
    std::unique_ptr<QEvent> event;
};

/// Exists while a window is being opened. Gives it all keys that were pressed before it had the
/// keyboard. Nobody gets them earlier, since an inactive window does not select the text to which a
/// Tab leads. If the window does not open, they are dropped.
class KeysFor {
public:
    explicit KeysFor(QWidget& window);
    ~KeysFor();
    Q_DISABLE_COPY_MOVE(KeysFor)

private:
    void Take();

    QPointer<QWidget> m_window;
    std::deque<HeldEvent> m_keys;
};

/// Drops the keys that were pressed until now. Call it when a text or record is refused: they were
/// meant for what comes after it.
void DropKeys();

/// Paints a widget at once, unless the work is part of painting itself.
void Paint(QWidget& widget);

/// Returns whether the user has tried to close a window. It is about to close.
bool IsClosing();

/// Must be called after the work. Delivers what was held back, in its order and when the running
/// handlers have returned. If the work was stopped, keys and clicks are dropped, since the user
/// made them for what has not happened.
void Deliver();

/// For `Application::notify`: returns whether the event is not to be delivered now.
bool Holds(QObject* receiver, QEvent& event);

/// True during `Look`.
bool IsLooking();

}  // namespace BusyInput
