#pragma once

#include <QDateTime>

#include <functional>

namespace Values {

/// Returns the local date and time without fractions of a second, stored as UTC like every date in
/// the program. Now, Date, date phrases and literals all use this clock.
QDateTime Now();
QDateTime Today();

/// Replaces the clock while the object exists.
class ClockForTests {
public:
    explicit ClockForTests(const QDateTime& now);
    ~ClockForTests();
    Q_DISABLE_COPY_MOVE(ClockForTests)

    void Set(const QDateTime& now);

private:
    std::function<QDateTime()> m_previous;
};

}  // namespace Values
