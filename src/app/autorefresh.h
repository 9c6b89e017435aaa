#pragma once

#include <QTimer>

/// Reloads the table that the user looks at, every so many seconds, as a setting of the database
/// says. Never while he types, and never while the program works.
class AutoRefresh {
public:
    AutoRefresh();

    static constexpr int tickSeconds = 60;
    void Tick();

private:
    QTimer m_timer;
    int m_secondsLeft = 0;
};
