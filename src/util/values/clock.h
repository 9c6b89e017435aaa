#pragma once

#include <QDateTime>

#include <functional>

namespace Values {

/// The local date and time, to the second, held as UTC like every date of the program. The one
/// clock behind Now, Date, date phrases and literals.
QDateTime Now();
QDateTime Today();

/// Replaces the clock while it lives.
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
