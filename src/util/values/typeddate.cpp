/*
 * Reads a date or time that a person has typed into a field, and writes a stored date as the text
 * with which editing begins. `ReadTypedDate` first decides whether the text is a time alone and
 * otherwise tries the day patterns in turn. Their named groups go to `ReadDay`, which builds the
 * date and checks it against what was typed. `DateToEdit` runs `ReadTypedDate` on its own output
 * to find a format that loses nothing, so a change to the reader also changes which texts are
 * offered for editing.
 */
#include "util/values/typeddate.h"

#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/dateformat.h"
#include "util/values/format.h"
#include "util/values/value.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace Values {

namespace {

// A time without a day is stored on this date. `DateToText` in value.cpp uses the same date to
// show such a value as a time only, so the two must agree.
const QDate noDay(1899, 12, 30);

/// The parts of a date that a field shows.
struct DateLook {
    explicit DateLook(const QString& format) {
        const DateFormat parts(ExpandFormatName(format));
        for (const DateFormat::Item& item : parts.Items()) {
            hasTime |= item.part == DateFormat::Hour || item.part == DateFormat::Minute;
            // Relies on the order of the enum in `DateFormat`: the parts of a day stand before
            // `Hour`.
            hasDay |= item.part != DateFormat::Literal && item.part < DateFormat::Hour;
        }
    }

    bool hasDay = false;
    bool hasTime = false;
};

// The pattern is bound to the start of the text but not to its end, so the caller must check how
// much was matched. Behind the day it takes a word for the year and a time, as in "5.12.2026 г. в
// 10:30".
QRegularExpression DayPattern(const QString& day) {
    return QRegularExpression(
        u"^%1( ?г(ода?)?\\.?)?([ ,T]*(в )?(?<time>\\d{1,2}[:., -]\\d\\d([:.]\\d\\d)?))?"_s.arg(day),
        QRegularExpression::CaseInsensitiveOption);
}

/// Returns 0 for what names no month. Three letters are enough.
int MonthOf(const QString& word) {
    // A number isn't checked for its range here. `ReadDay` refuses 13, because no date comes back
    // with that month.
    if (word[0].isDigit())
        return word.toInt();
    for (int month = 1; month <= 12; ++month) {
        if (MonthNameGenitive(month).startsWith(word, Qt::CaseInsensitive) ||
            MonthName(month).startsWith(word, Qt::CaseInsensitive))
            return month;
    }
    return 0;
}

/// "9:15", "09.15.30", "0915"
QRegularExpressionMatch MatchTime(const QString& text) {
    // The hour gives up a digit when the minutes need it, so "915" is read as 9:15. Without
    // seconds the fourth group is empty, and `ToTime` makes 0 of it.
    static const QRegularExpression time(u"^(\\d{1,2})[:., -]?(\\d\\d)([:.]?(\\d\\d))?$"_s);
    return time.match(text);
}

/// Returns an invalid time when the day has no such one.
QTime ToTime(const QRegularExpressionMatch& typed) {
    return QTime(typed.captured(1).toInt(), typed.captured(2).toInt(), typed.captured(4).toInt());
}

QDateTime ReadDay(const QRegularExpressionMatch& typed, QTime usualTime) {
    const QString day = typed.captured(u"day"_s);
    const int month = MonthOf(typed.captured(u"month"_s));
    const std::optional<QDateTime> date =
        ReadDate(u"%1.%2.%3"_s.arg(day).arg(month).arg(typed.captured(u"year"_s)));
    const QString timeText = typed.captured(u"time"_s);
    const QTime time = timeText.isEmpty() ? usualTime : ToTime(MatchTime(timeText));
    // `ReadDate` takes 05.13.1990 for the 13th of May. From a person it is a slip of the finger.
    if (!date || date->date().day() != day.toInt() || date->date().month() != month ||
        !time.isValid())
        return {};
    // UTC has no summer time, so no typed hour is skipped or doubled.
    return QDateTime(date->date(), time, Qt::UTC);
}

/// Returns whether a year of two digits leads so far ahead that the last century may be meant: a
/// birthday "1.1.29" is rather one of 1929 than of 2029.
bool IsOtherCentury(const QRegularExpressionMatch& typed, const QDate& day) {
    return typed.capturedLength(u"year"_s) == 2 && day > Today().date().addYears(1);
}

}  // namespace

TypedValue ReadTypedDate(const QString& text, const TypedField& field, const QVariant& present) {
    // The order is day first, year first, then digits without separators such as "051226". The
    // lookahead behind a year of two digits keeps it from being the start of a longer number.
    static const QRegularExpression days[] = {
        DayPattern(u"(?<day>\\d{1,2})[ .,/-]+(?<month>\\d{1,2}|\\p{L}{3,})[ .,/-]+"
                   "(?<year>\\d{4}|\\d\\d(?!\\d))"_s),
        DayPattern(u"(?<year>\\d{4})[ .,/-]+(?<month>\\d{1,2})[ .,/-]+(?<day>\\d{1,2})(?!\\d)"_s),
        DayPattern(u"(?<day>\\d\\d)(?<month>\\d\\d)(?<year>\\d{4}|\\d\\d(?!\\d))"_s)};

    const DateLook look(field.format);
    // A colon among the first three characters means a time in whichever field. Without one,
    // "0915" is a time only where the field shows a time and no day.
    const bool isTime = text.left(3).contains(u':') || (look.hasTime && !look.hasDay);
    if (const QRegularExpressionMatch typed = MatchTime(text); isTime && typed.hasMatch()) {
        // The new time goes onto the day that the field has now. If there is none, a field that
        // shows days refuses the time, since it would end up in 1899.
        const QDate day = present.toDateTime().isValid() ? present.toDateTime().date() : noDay;
        if (look.hasDay && day == noDay)
            return {.problem = u"Укажите и день, например 05.12.2026 %1."_s.arg(text)};
        if (const QTime time = ToTime(typed); time.isValid())
            return {.value = QDateTime(day, time, Qt::UTC)};
        return {.problem = u"Времени %1 не бывает."_s.arg(text)};
    }
    // A day typed alone keeps the time that the field shows. "05.12.2026 0:00" is midnight.
    const QTime time = present.toDateTime().time();
    // An empty format counts as showing the time. Where the time isn't shown, a newly typed day
    // gets midnight, so that no hidden time stays behind.
    const bool isShown = look.hasTime || field.format.isEmpty();
    const QTime usualTime = isShown && time.isValid() ? time : QTime(0, 0);
    for (const QRegularExpression& pattern : days) {
        const QRegularExpressionMatch typed = pattern.match(text);
        if (!typed.hasMatch())
            continue;
        const QDateTime date = ReadDay(typed, usualTime);
        // A format may put more behind the date, such as the day of the week.
        const bool isWhole = typed.capturedLength() == text.size() ||
                             Format(date, field.format).simplified() == text;
        if (isWhole && !field.isSought && IsOtherCentury(typed, date.date()))
            return {.problem = u"%1 — это %2 или %3 год? Введите год четырьмя цифрами."_s.arg(
                        text, QString::number(date.date().year() - 100),
                        QString::number(date.date().year()))};
        if (isWhole && date.isValid())
            return {.value = date};
        if (isWhole)
            return {.problem = u"Даты %1 не бывает."_s.arg(text)};
    }
    if (look.hasTime && !look.hasDay)
        return {.problem = u"\"%1\" — не время. Введите, например, 10:30."_s.arg(text)};
    return {.problem = u"\"%1\" — не дата. Введите день, месяц и год, например 05.12.2026%2."_s.arg(
                text, look.hasTime ? u" 10:30"_s : QString())};
}

QString DateToEdit(const QDateTime& date, const TypedField& field) {
    QString text;
    for (const QString& format :
         {field.format, u"dd.MM.yyyy"_s, u"dd.MM.yyyy HH:mm"_s, u"dd.MM.yyyy HH:mm:ss"_s}) {
        text = Format(date, format);
        if (ReadTypedDate(text.simplified(), field, {}).value == date)
            break;
    }
    return text;
}

}  // namespace Values
