#pragma once

#include <QObject>
#include <QPointer>
#include <QWindow>

#include <functional>

class QEvent;
class QWidget;
template <typename T>
class QList;

/// Decides what happens to clicks and keys that were held back during a `Wait`, while they are
/// delivered after it.
namespace HeldInput {

/// Exists while the handlers of a click or key run. Those of buttons and commands are remembered.
class Handler {
public:
    Handler(QObject* receiver, const QEvent& event);
    ~Handler();
    Q_DISABLE_COPY_MOVE(Handler)

private:
    bool m_counts;
    bool m_wasTyping;
};

void WaitBegins();
void WaitEnds();
bool IsWaiting();

/// Work of so many milliseconds is long enough for a click in between.
constexpr int longEnoughToClick = 500;
/// Returns whether so much time has passed since the handlers of the user's last click or key
/// began.
bool WasLongEnoughToClick();
/// Returns whether the user has clicked last, and pressed no key since.
bool WasClick();
/// Returns whether that click was inside this widget.
bool WasClickIn(const QWidget& place);
/// Returns whether the handlers of a key that writes a text are running. Enter may follow it.
bool IsTyping();
/// Runs the work as soon as no mouse button is pressed. A message that opened before would keep the
/// release from the widget that was clicked.
void AfterClick(QObject& owner, const std::function<void()>& work);
/// Drops the clicks that were made inside these widgets until now, and all keys and clicks that
/// followed them. Call it when the widgets show something else, or a click would hit what the user
/// has not seen.
void DropClicksAt(const QList<QWidget*>& places);
/// Tells the user that his last click has hit nothing. Drops what he types behind it, and its
/// second half if it was a double click.
void ClickHasMissed();
/// Returns whether such clicks may still come.
bool IsDroppingClicks();

/// Exists while a window is asked whether it takes a key. Qt's lists close then, before the key
/// itself comes, which must not go to the window below.
class KeyInList {
public:
    KeyInList(QObject* receiver, const QEvent& event);
    ~KeyInList();
    Q_DISABLE_COPY_MOVE(KeyInList)

private:
    QPointer<QWindow> m_list;
    quint64 m_time = 0;
};

/// Returns who gets the event now: a key for a list or window that has closed goes to the window
/// below.
QObject* ReceiverOf(const QEvent& event, QObject* receiver);

/// Returns whether the event must be dropped, since its window was closed in the meantime, the
/// handler of its button or command was the one that waited, or the user had aimed at something
/// else.
bool IsDropped(QObject* receiver, const QEvent& event);

/// Closes the window after all earlier clicks and keys have been delivered.
void Close(QWidget& window);

}  // namespace HeldInput
