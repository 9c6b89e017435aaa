#include "util/values/clock.h"

#include <utility>

namespace Values {

namespace {

std::function<QDateTime()>& Clock() {
    static std::function<QDateTime()> clock = [] { return QDateTime::currentDateTime(); };
    return clock;
}

}  // namespace

QDateTime Now() {
    const QDateTime now = Clock()();
    const QTime time = now.time();
    return QDateTime(now.date(), QTime(time.hour(), time.minute(), time.second()), Qt::UTC);
}

QDateTime Today() {
    return QDateTime(Now().date(), QTime(0, 0), Qt::UTC);
}

ClockForTests::ClockForTests(const QDateTime& now) : m_previous(Clock()) {
    Set(now);
}

ClockForTests::~ClockForTests() {
    Clock() = std::move(m_previous);
}

void ClockForTests::Set(const QDateTime& now) {
    Clock() = [now] { return now; };
}

}  // namespace Values
