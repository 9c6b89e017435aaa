#pragma once

#include <QDateTime>
#include <QStringView>

#include <optional>

/// The database stores a date as the number of days since 1899-12-30, with the time as a fraction
/// that is rounded to the second. Earlier dates are negative: -0.25 is 18:00 on 1899-12-29. The
/// program uses QDateTime in UTC, since local time lacks an hour when summer time begins. A time
/// without a date belongs to day 0.
namespace Values {

/// Returns NaN, which the database stores as Null, for an invalid date and for one outside the
/// years 100 to 9999.
double ToDayNumber(const QDateTime& date);
/// Returns an invalid date outside those years.
QDateTime FromDayNumber(double dayNumber);
/// Rounds a calculated day number as stored ones are, so that `=` finds the date.
double RoundToSecond(double dayNumber);

QDateTime MakeDate(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);

/// Reads d.M.yyyy, d.M.yy (also with "/" and "-"), yyyy-MM-dd and "31 декабря 2005", each with an
/// optional H:mm or H:mm:ss; also "31.12 10:30" as a day of this year, and a time alone. Swaps day
/// and month when only that gives a valid date. Two-digit years from 00 to 29 are 20xx, the others
/// 19xx. Returns null for any other text, plain numbers included.
std::optional<QDateTime> ReadDate(QStringView text);

/// These return the Russian names, whatever the system's language: "Декабрь", "декабря", "дек",
/// "понедельник", "Пн". Months and weekdays count from 1; Monday is the first weekday.
QString MonthName(int month);
QString MonthNameGenitive(int month);
QString ShortMonthName(int month);
QString WeekdayName(int weekday);
QString ShortWeekdayName(int weekday);

}  // namespace Values
