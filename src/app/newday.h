#pragma once

#include <QDate>
#include <QTimer>

/// Some never close the program. For them the first idle minute of a new day counts as a start, so
/// that a due backup is made or they learn that there is none.
class NewDay {
public:
    NewDay();

    /// Called every minute.
    void Tick();

private:
    QTimer m_timer;
    QDate m_day;
};
