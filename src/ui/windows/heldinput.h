#pragma once

#include <QObject>

class QEvent;
class QWidget;

/// What becomes of clicks and keys that were held during a `Wait`, when they are delivered after
/// it. It ends when all of them have been.
namespace HeldInput {

/// The handlers of a button or a command of a menu are running; other receivers don't count.
class Handler {
public:
    explicit Handler(QObject* receiver);
    ~Handler();
    Q_DISABLE_COPY_MOVE(Handler)

private:
    bool m_counts;
};

void WaitBegins();
void WaitEnds();
bool IsWaiting();

/// Whether the event was meant for a window closed meanwhile, or for a button or command whose
/// handler waited.
bool IsDropped(QObject* receiver, const QEvent& event);

/// Closes the window after the clicks and keys that came before.
void Close(QWidget& window);

}  // namespace HeldInput
