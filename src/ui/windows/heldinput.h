#pragma once

#include <QObject>

class QEvent;
class QWidget;

/// Decides what happens to clicks and keys that were held back during a `Wait`, while they are
/// delivered after it.
namespace HeldInput {

/// Exists while the handlers of a button or a command run. Other receivers are ignored.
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

/// Returns whether the event must be dropped, since its window was closed in the meantime or the
/// handler of its button or command was the one that waited.
bool IsDropped(QObject* receiver, const QEvent& event);

/// Closes the window after all earlier clicks and keys have been delivered.
void Close(QWidget& window);

}  // namespace HeldInput
