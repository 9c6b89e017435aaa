#pragma once

#include <QDateTime>
#include <QStringView>

#include <optional>

/// Dates are kept as days since 1899-12-30, the time as a fraction, rounded to the second, and
/// plainly linear before that day. In the program they are QDateTime in UTC, so that no
/// summer-time gap swallows an hour. A bare time lies on day 0.
namespace Values {

/// NaN, which the database keeps as Null, for an invalid date or one outside the years 100 to 9999.
double ToDayNumber(const QDateTime& date);
/// Invalid outside those years.
QDateTime FromDayNumber(double dayNumber);
/// The day number that a stored date has, for one that was worked out (`=` must find it).
double RoundToSecond(double dayNumber);

QDateTime MakeDate(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);

/// Reads as a date: d.M.yyyy or d.M.yy (also "/" and "-"), yyyy-MM-dd, "31 декабря 2005", each
/// with H:mm or H:mm:ss behind it; "31.12 10:30" in this year; a time alone. Day and month change
/// places when only that fits. Years 00 to 29 are 20xx, 30 to 99 19xx. A number is no date.
std::optional<QDateTime> ReadDate(QStringView text);

/// "дек", "декабря", "Декабрь", "Пн", "понедельник": the Russian names, whatever the system's
/// language. `month` from 1, `weekday` from 1 (Monday).
QString MonthName(int month);
QString MonthNameGenitive(int month);
QString ShortMonthName(int month);
QString WeekdayName(int weekday);
QString ShortWeekdayName(int weekday);

}  // namespace Values
