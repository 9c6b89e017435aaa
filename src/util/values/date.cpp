/*
 * Converts between day numbers and QDateTime, reads dates from text, and gives Russian month and
 * weekday names. The conversions go through whole seconds and share one range check. For reading,
 * a QStringView passes by reference from helper to helper; they cut off its front what they have
 * understood, and `ReadDate` accepts the text only when nothing is left. A failure travels as an
 * invalid QDate or QTime, or as a month or year of 0 that QDate refuses.
 */
#include "util/values/date.h"

#include "util/values/clock.h"
#include "util/values/compare.h"
#include "util/values/take.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

using namespace Qt::StringLiterals;

namespace Values {

namespace {

constexpr qint64 SecondsPerDay = 86'400;
constexpr qint64 UnixDay = 25'569;                          // 1970-01-01
constexpr double FirstSecond = -657'434.0 * SecondsPerDay;  // 0100-01-01
constexpr double EndSecond = 2'958'466.0 * SecondsPerDay;   // 10000-01-01

// NaN fails the comparison and so is no date; `FromDayNumber` relies on that before it converts to
// an integer.
bool IsDate(double seconds) {
    return seconds >= FirstSecond && seconds < EndSecond;
}

struct Month {
    QStringView name;
    QStringView genitive;
    QStringView shortName;
};
constexpr std::array<Month, 12> Months = {{
    {u"Январь", u"января", u"янв"},
    {u"Февраль", u"февраля", u"фев"},
    {u"Март", u"марта", u"мар"},
    {u"Апрель", u"апреля", u"апр"},
    {u"Май", u"мая", u"май"},
    {u"Июнь", u"июня", u"июн"},
    {u"Июль", u"июля", u"июл"},
    {u"Август", u"августа", u"авг"},
    {u"Сентябрь", u"сентября", u"сен"},
    {u"Октябрь", u"октября", u"окт"},
    {u"Ноябрь", u"ноября", u"ноя"},
    {u"Декабрь", u"декабря", u"дек"},
}};

struct Weekday {
    QStringView name;
    QStringView shortName;
};
constexpr std::array<Weekday, 7> Weekdays = {{
    {u"понедельник", u"Пн"},
    {u"вторник", u"Вт"},
    {u"среда", u"Ср"},
    {u"четверг", u"Чт"},
    {u"пятница", u"Пт"},
    {u"суббота", u"Сб"},
    {u"воскресенье", u"Вс"},
}};

struct Number {
    int value = 0;
    int digits = 0;
};

// Stops after four digits and leaves a fifth in the text, so "20051" gives 2005 and the remaining
// "1" makes `TakeDay` fail. No digits at all give 0 with `digits` 0.
Number TakeNumber(QStringView& text) {
    Number number;
    for (int digit; number.digits < 4 && (digit = TakeDigit(text)) >= 0; ++number.digits)
        number.value = number.value * 10 + digit;
    return number;
}

bool TakeBlanks(QStringView& text) {
    const qsizetype before = text.size();
    while (!text.empty() && text[0].isSpace())
        text = text.sliced(1);
    return text.size() < before;
}

// Takes the whole run of letters, known or not. An unknown word gives 0, which makes the date
// invalid.
int TakeMonthName(QStringView& text) {
    const auto end = std::ranges::find_if_not(text, [](QChar next) { return next.isLetter(); });
    const QStringView word = text.first(end - text.begin());
    text = text.sliced(word.size());
    const auto month = std::ranges::find_if(Months, [word](const Month& names) {
        return SameText(word, names.name) || SameText(word, names.genitive) ||
               SameText(word, names.shortName);
    });
    return month == Months.end() ? 0 : int(month - Months.begin()) + 1;
}

/// Returns the year with its century, or 0 when the number can't be a year.
int ToYear(Number number) {
    // The digits count, not just the value: "05" is 2005, while "5" and "0005" give 0.
    if (number.digits == 2)
        return number.value + (number.value < 30 ? 2000 : 1900);
    return number.digits == 4 && number.value >= 100 ? number.value : 0;
}

QDate TakeDay(QStringView& text) {
    const Number first = TakeNumber(text);
    // A blank straight behind the first number means that the month is a word, as in "31 декабря
    // 2005". In "12 345" no letters follow, so the month is 0 and the date invalid.
    if (TakeBlanks(text)) {
        const int month = TakeMonthName(text);
        TakeBlanks(text);
        return QDate(ToYear(TakeNumber(text)), month, first.value);
    }
    if (text.empty() || !"./-"_L1.contains(text[0]))
        return {};
    const QChar separator = text[0];
    Take(text, separator);
    const Number month = TakeNumber(text);
    if (text.empty())
        return {};  // "31.12" alone is a number; with a time behind it, it is a day of this year
    // The current year is given four digits so that `ToYear` accepts it. In "2005-12 10:30" it
    // lands in `day` instead, where the check of the digits refuses it.
    const Number last = Take(text, separator) ? TakeNumber(text) : Number{Today().date().year(), 4};
    const bool yearFirst = first.digits == 4;
    const int year = ToYear(yearFirst ? first : last);
    const Number day = yearFirst ? last : first;
    if (day.digits > 2 || month.digits > 2)
        return {};
    // 12/31/2005 has no month 31, so the swap gives 31 December; 05/06/2005 is valid as it stands
    // and remains 5 June.
    const QDate date(year, month.value, day.value);
    return date.isValid() ? date : QDate(year, day.value, month.value);
}

QTime TakeTime(QStringView& text) {
    const Number hour = TakeNumber(text);
    if (!Take(text, u':'))
        return {};
    const Number minute = TakeNumber(text);
    // Missing seconds are given two digits to pass the check below, which refuses "9:5" for its
    // single minute digit.
    const Number second = Take(text, u':') ? TakeNumber(text) : Number{0, 2};
    if (hour.digits > 2 || minute.digits != 2 || second.digits != 2)
        return {};
    return QTime(hour.value, minute.value, second.value);
}

// `name` selects the column of the table. A number outside the table gives a null string.
template <class Names, class Name>
QString NameOf(const Names& names, int number, Name name) {
    return number >= 1 && number <= int(names.size()) ? (names[number - 1].*name).toString()
                                                      : QString();
}

}  // namespace

double ToDayNumber(const QDateTime& date) {
    // A time in another zone keeps its clock reading and is only relabelled as UTC: 10:00 local
    // time is stored as 10:00.
    const QDateTime utc =
        date.timeSpec() == Qt::UTC ? date : QDateTime(date.date(), date.time(), Qt::UTC);
    const double seconds =
        std::round(double(utc.toMSecsSinceEpoch()) / 1000) + UnixDay * SecondsPerDay;
    return date.isValid() && IsDate(seconds) ? seconds / SecondsPerDay
                                             : std::numeric_limits<double>::quiet_NaN();
}

QDateTime FromDayNumber(double dayNumber) {
    const double seconds = std::round(dayNumber * SecondsPerDay);
    if (!IsDate(seconds))
        return {};
    return QDateTime::fromSecsSinceEpoch(qint64(seconds) - UnixDay * SecondsPerDay, Qt::UTC);
}

double RoundToSecond(double dayNumber) {
    // Whole seconds divided by the same constant as in `ToDayNumber` give the very same double,
    // which a comparison by `=` needs. NaN is returned as it is.
    const double seconds = std::round(dayNumber * SecondsPerDay);
    // Beyond the range of dates a double is too coarse for seconds. Adding 0 turns -0 into 0.
    return IsDate(seconds) ? (seconds + 0.0) / SecondsPerDay : dayNumber;
}

QDateTime MakeDate(int year, int month, int day, int hour, int minute, int second) {
    const QDate date(year, month, day);
    const QTime time(hour, minute, second);
    // QDateTime would take an invalid time as midnight, so the time needs a check of its own.
    if (year < 100 || year > 9999 || !date.isValid() || !time.isValid())
        return {};
    return QDateTime(date, time, Qt::UTC);
}

std::optional<QDateTime> ReadDate(QStringView text) {
    text = text.trimmed();
    // A colon among the first three characters, as in "9:30" or "10:30", means that no day comes
    // first.
    const bool bareTime = text.left(3).contains(u':');
    const QDate day = bareTime ? QDate(1899, 12, 30) : TakeDay(text);
    QTime time(0, 0);
    if (bareTime || TakeBlanks(text))
        time = TakeTime(text);
    if (!day.isValid() || !time.isValid() || !text.empty())
        return {};
    return QDateTime(day, time, Qt::UTC);
}

QString MonthName(int month) {
    return NameOf(Months, month, &Month::name);
}

QString MonthNameGenitive(int month) {
    return NameOf(Months, month, &Month::genitive);
}

QString ShortMonthName(int month) {
    return NameOf(Months, month, &Month::shortName);
}

QString WeekdayName(int weekday) {
    return NameOf(Weekdays, weekday, &Weekday::name);
}

QString ShortWeekdayName(int weekday) {
    return NameOf(Weekdays, weekday, &Weekday::shortName);
}

}  // namespace Values
