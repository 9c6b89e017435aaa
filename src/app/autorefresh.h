#pragma once

#include <QTimer>

/// Reloads the visible table at the interval set in the database. It waits while the user is typing
/// or the program is busy.
class AutoRefresh {
public:
    AutoRefresh();

    static constexpr int tickSeconds = 60;
    void Tick();

private:
    QTimer m_timer;
    int m_secondsLeft = 0;
};
