#include "data/sqlite/functiontables.h"
#include "util/values/adotype.h"
#include "util/values/compare.h"
#include "util/values/date.h"
#include "util/values/format.h"
#include "util/values/formatfunctions.h"

#include <algorithm>
#include <iterator>
#include <string>

using namespace Qt::StringLiterals;

namespace {

constexpr int dayLength = 24 * 60 * 60;

// More months and seconds than the calendar has. Larger steps are reduced to these, so that nothing
// overflows.
constexpr qint64 allMonths = 12 * 10000;
constexpr qint64 allSeconds = 366LL * dayLength * 10000;

std::optional<QDateTime> InCalendar(const QDateTime& moment) {
    const int year = moment.date().year();
    return year >= 100 && year <= 9999 ? std::optional(moment) : std::nullopt;
}

int Year(QDateTime moment) {
    return moment.date().year();
}
int Quarter(QDateTime moment) {
    return (moment.date().month() + 2) / 3;
}
int Month(QDateTime moment) {
    return moment.date().month();
}
int DayOfYear(QDateTime moment) {
    return moment.date().dayOfYear();
}
int Day(QDateTime moment) {
    return moment.date().day();
}
int Hour(QDateTime moment) {
    return moment.time().hour();
}
int Minute(QDateTime moment) {
    return moment.time().minute();
}
int Second(QDateTime moment) {
    return moment.time().second();
}

/// Returns the first day of the week, from 1 for Sunday, which is the default. 0 stands for the
/// system's setting, which is Monday.
int FirstDay(std::optional<qint64> given) {
    const qint64 day = given.value_or(1);
    return day >= 1 && day <= 7 ? int(day) : 2;
}

/// Returns the day of the week, from 1 for the week's first day.
int Weekday(QDateTime moment, std::optional<qint64> firstDay) {
    return (moment.date().dayOfWeek() + 8 - FirstDay(firstDay)) % 7 + 1;
}

/// Returns the number of the week. Week 1 is the one that contains 1 January; with the rule 2 it is
/// the first with at least four days in the year, and with 3 the first whole week.
int Week(QDateTime moment, std::optional<qint64> firstDay, std::optional<qint64> firstWeek) {
    const int weekday = Weekday(moment, firstDay);
    const qint64 rule = firstWeek.value_or(1);
    if (rule != 2 && rule != 3)
        return (moment.date().dayOfYear() - weekday + 6) / 7 + 1;
    const QDate decisive = moment.date().addDays((rule == 2 ? 4 : 1) - weekday);
    return (decisive.dayOfYear() - 1) / 7 + 1;
}

/// An interval such as a month or an hour. Its length is given in months or in seconds.
struct Interval {
    std::string_view name;
    int months;
    int seconds;
    int (*part)(QDateTime);
};

constexpr Interval intervals[] = {
    {"yyyy", 12, 0, Year},
    {"q", 3, 0, Quarter},
    {"m", 1, 0, Month},
    {"y", 0, dayLength, DayOfYear},
    {"d", 0, dayLength, Day},
    {"w", 0, dayLength, nullptr},
    {"ww", 0, 7 * dayLength, nullptr},
    {"h", 0, 60 * 60, Hour},
    {"n", 0, 60, Minute},
    {"s", 0, 1, Second},
};

const Interval& FindInterval(std::string_view name) {
    const auto* found = std::find_if(
        std::begin(intervals), std::end(intervals),
        [&](const Interval& interval) { return Values::compareText(interval.name, name) == 0; });
    if (found == std::end(intervals))
        throw DbError::Syntax(
            u"неизвестный промежуток времени '%1'"_s.arg(QString::fromUtf8(name)));
    return *found;
}

std::optional<QDateTime> DateAdd(std::string_view interval, qint64 count, QDateTime moment) {
    const Interval& step = FindInterval(interval);
    if (step.months > 0)
        return InCalendar(
            moment.addMonths(int(std::clamp(count, -allMonths, allMonths)) * step.months));
    const qint64 seconds = std::clamp(count, -allSeconds, allSeconds) * step.seconds;
    return InCalendar(moment.addSecs(std::clamp(seconds, -allSeconds, allSeconds)));
}

/// Returns how often a new interval begins between the dates: a new day, a new hour, a new week.
/// Only "w" counts whole weeks.
qint64 DateDiff(std::string_view interval, QDateTime from, QDateTime to,
                std::optional<qint64> firstDay, std::optional<qint64>) {
    const Interval& step = FindInterval(interval);
    if (step.months > 0) {
        const auto count = [&](const QDateTime& moment) {
            return (Year(moment) * 12 + Month(moment) - 1) / step.months;
        };
        return count(to) - count(from);
    }
    if (step.name == "w")
        return from.date().daysTo(to.date()) / 7;
    if (step.name == "ww") {
        const auto weekStart = [&](const QDateTime& moment) {
            return moment.date().addDays(1 - Weekday(moment, firstDay));
        };
        return weekStart(from).daysTo(weekStart(to)) / 7;
    }
    const auto start = [&](const QDateTime& moment) {
        return moment.toSecsSinceEpoch() -
               moment.time().msecsSinceStartOfDay() / 1000 % step.seconds;
    };
    return (start(to) - start(from)) / step.seconds;
}

int DatePart(std::string_view interval, QDateTime moment, std::optional<qint64> firstDay,
             std::optional<qint64> firstWeek) {
    const Interval& step = FindInterval(interval);
    if (step.part)
        return step.part(moment);
    return step.name == "w" ? Weekday(moment, firstDay) : Week(moment, firstDay, firstWeek);
}

/// Accepts months and days outside their range: month 13 is January of the next year.
std::optional<QDateTime> DateSerial(qint64 year, qint64 month, qint64 day) {
    if (year >= 0 && year < 100)
        year += year < 30 ? 2000 : 1900;
    const auto cut = [](qint64 months) { return int(std::clamp(months, -allMonths, allMonths)); };
    const QDate date = QDate(cut(year), 1, 1)
                           .addMonths(cut(month) - 1)
                           .addDays(std::clamp(day, -allSeconds, allSeconds) - 1);
    return InCalendar(QDateTime(date, QTime(0, 0), Qt::UTC));
}

double TimeSerial(qint64 hour, qint64 minute, qint64 second) {
    return Values::RoundToSecond((hour * 3600.0 + minute * 60.0 + second) / dayLength);
}

QDateTime DateValue(QDateTime moment) {
    return moment.date().startOfDay(Qt::UTC);
}

QDateTime TimeValue(QDateTime moment) {
    return {QDate(1899, 12, 30), moment.time(), Qt::UTC};
}

std::optional<QString> MonthName(qint64 month, std::optional<bool> abbreviate) {
    if (month < 1 || month > 12)
        return std::nullopt;
    return abbreviate.value_or(false) ? Values::ShortMonthName(int(month))
                                      : Values::MonthName(int(month));
}

/// `weekday` counts from the first day of the week, as the result of `Weekday` does.
std::optional<QString> WeekdayName(qint64 weekday, std::optional<bool> abbreviate,
                                   std::optional<qint64> firstDay) {
    if (weekday < 1 || weekday > 7)
        return std::nullopt;
    const int fromMonday = (int(weekday) + FirstDay(firstDay) + 4) % 7 + 1;
    return abbreviate.value_or(false) ? Values::ShortWeekdayName(fromMonday)
                                      : Values::WeekdayName(fromMonday);
}

struct Pattern {
    explicit Pattern(const QString& text) : format(text), text(text.toLower().toStdString()) {}
    Values::FormatPattern format;
    std::string text;
};

/// When a first day of the week is given, the patterns "w" and "ww" use it.
QString Format(TypedValue value, const Pattern& pattern, std::optional<qint64> firstDay,
               std::optional<qint64> firstWeek) {
    if (firstDay && Ado::IsDate(value.type) && (pattern.text == "w" || pattern.text == "ww")) {
        const QDateTime moment = value.ToVariant().toDateTime();
        return QString::number(DatePart(pattern.text, moment, firstDay, firstWeek));
    }
    return pattern.format.Apply(value.ToVariant());
}

template <Values::FormatFunction function>
QString FormatBy(TypedValue value, std::optional<qint64> first, std::optional<qint64> second,
                 std::optional<qint64> third, std::optional<qint64> fourth) {
    QList<qint64> options;
    for (const std::optional<qint64>& option : {first, second, third, fourth})
        if (option)
            options += *option;
    return Values::Format(value.ToVariant(), Values::PatternOf(function, options));
}

constexpr SqlFunction dateFunctions[] = {
    DefineSql<Year>("jet_year"),
    DefineSql<Month>("jet_month"),
    DefineSql<Day>("jet_day"),
    DefineSql<Hour>("jet_hour"),
    DefineSql<Minute>("jet_minute"),
    DefineSql<Second>("jet_second"),
    DefineSql<Weekday>("jet_weekday"),
    DefineSql<MonthName>("jet_monthname"),
    DefineSql<WeekdayName>("jet_weekdayname"),
    DefineSql<DateSerial>("jet_dateserial"),
    DefineSql<TimeSerial>("jet_timeserial"),
    DefineSql<DateValue>("jet_datevalue"),
    DefineSql<TimeValue>("jet_timevalue"),
    DefineSql<DateAdd>("jet_dateadd"),
    DefineSql<DateDiff>("jet_datediff"),
    DefineSql<DatePart>("jet_datepart"),
    DefineSql<Values::RoundToSecond>("jet_moment"),
    DefineSql<Format>("jet_format"),
    DefineSql<FormatBy<Values::FormatFunction::Number>>("jet_formatnumber"),
    DefineSql<FormatBy<Values::FormatFunction::Currency>>("jet_formatcurrency"),
    DefineSql<FormatBy<Values::FormatFunction::Percent>>("jet_formatpercent"),
    DefineSql<FormatBy<Values::FormatFunction::DateTime>>("jet_formatdatetime"),
};

}  // namespace

std::span<const SqlFunction> DateFunctions() {
    return dateFunctions;
}
