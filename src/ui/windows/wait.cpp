/*
 * Blocks a handler in a nested event loop between `HeldInput`'s begin and end calls; `Pause` ends
 * it by a timer.
 */
#include "ui/windows/wait.h"

#include "ui/windows/heldinput.h"

#include <QTimer>

#include <cmath>

void Wait::Run() {
    if (m_stopped)
        return;
    HeldInput::WaitBegins();
    m_loop.exec(QEventLoop::ExcludeUserInputEvents);
    HeldInput::WaitEnds();
}

void Wait::Stop() {
    // Set before quitting, since `quit` does nothing to a loop that has not started.
    m_stopped = true;
    m_loop.quit();
}

bool Wait::IsRunning() {
    return HeldInput::IsWaiting();
}

void Pause(double seconds) {
    if (seconds < 0)
        return;
    Wait wait;
    QTimer timer;
    timer.setSingleShot(true);
    timer.setTimerType(Qt::PreciseTimer);
    QObject::connect(&timer, &QTimer::timeout, [&] { wait.Stop(); });
    timer.start(int(std::ceil(seconds * 1000)));
    wait.Run();
}
