#pragma once

#include <QEventLoop>

/// Processes events inside a handler. Only `AppWindow` may do so too, for its modal windows.
/// Timers, painting and posted events run. Keys, clicks and the closing of windows are held back
/// until the wait ends and then delivered in their order. Those for the button whose handler
/// waited are dropped. Where a window was closed meanwhile, its clicks are dropped too, and its
/// keys go to the window below.
///
/// Any object may have been destroyed after a wait, so hold widgets in a QPointer. If a text only
/// has to become visible, repaint its widget instead of waiting.
class Wait {
public:
    /// Waits until `Stop` is called. Returns at once if that has happened before.
    void Run();
    void Stop();

    static bool IsRunning();

private:
    QEventLoop m_loop;
    bool m_stopped = false;
};

/// Waits for some seconds. 0 processes the pending events, and a negative number does nothing.
void Pause(double seconds);
