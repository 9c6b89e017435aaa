#pragma once

#include <QEventLoop>

/// Lets events run inside a handler; the one place that does. Timers, painting and posted messages
/// run. What the user types, clicks and closes is held until the wait ends, then delivered in
/// order, but for what was meant for the button whose handler waited or for a window closed
/// meanwhile.
///
/// Anything may be gone afterwards: hold widgets in a QPointer. Where a text must only be seen,
/// repaint its widget and do not wait.
class Wait {
public:
    /// Until `Stop`, which may have come before.
    void Run();
    void Stop();

    static bool IsRunning();

private:
    QEventLoop m_loop;
    bool m_stopped = false;
};

/// 0 runs the events that are pending; less does nothing.
void Pause(double seconds);
