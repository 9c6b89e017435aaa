#include "sql/filters/datephrases.h"

#include "util/text/dates.h"
#include "util/text/patterns.h"
#include "util/text/words.h"
#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/format.h"
#include "util/values/typedtext.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView moment = u"yyyy-MM-dd hh:mm";
constexpr QStringView day = u"yyyy-MM-dd";
constexpr QStringView week = u"ww";
constexpr QStringView month = u"yyyy-MM";
constexpr QStringView year = u"yyyy";

/// The distance of a phrase from the present moment, and the format that keeps the part of the date
/// that is compared.
struct PhraseRule {
    QStringView format;
    int days = 0;
    int months = 0;
};

PhraseRule RuleOf(DatePhrase phrase) {
    static constexpr PhraseRule rules[] = {
        {moment},        // Now
        {day},           // Today
        {day, -1},       // Yesterday
        {day, -2},       // DayBeforeYesterday
        {day, 1},        // Tomorrow
        {day, 2},        // DayAfterTomorrow
        {week},          // ThisWeek
        {week, -7},      // LastWeek
        {week, 7},       // NextWeek
        {month},         // ThisMonth
        {u"MM"},         // ThisMonthOfAnyYear
        {u"MM-dd"},      // ThisDayOfAnyYear
        {month, 0, -1},  // LastMonth
        {u"MM", 0, -1},  // LastMonthOfAnyYear
        {month, 0, -2},  // MonthBeforeLast
        {month, 0, 1},   // NextMonth
        {month, 0, 2},   // MonthAfterNext
        {u"MM", 0, 1},   // NextMonthOfAnyYear
        {year},          // ThisYear
        {year, 0, -12},  // LastYear
        {year, 0, -24},  // YearBeforeLast
        {year, 0, 12},   // NextYear
    };
    static_assert(std::size(rules) == size_t(DatePhrase::NextYear) + 1);
    return rules[size_t(phrase)];
}

FieldTest CompareFormat(const FilterOperator& op, const QString& format, const QString& text) {
    FieldTest test = FieldTest::Compare(op.sql, text);
    test.subject = FieldTest::Subject::Format;
    test.format = format;
    return test;
}

FieldTest CompareYear(const FilterOperator& op, int number) {
    FieldTest test = FieldTest::Compare(op.sql, number);
    test.subject = FieldTest::Subject::Year;
    return test;
}

/// A week begins on Monday at midnight and ends when the next one begins.
FieldTest TestWeek(const FilterOperator& op, const QDateTime& inWeek) {
    const QDateTime monday(inWeek.date().addDays(1 - inWeek.date().dayOfWeek()), QTime(0, 0),
                           Qt::UTC);
    const QDateTime nextMonday = monday.addDays(7);
    if (op.sql == u">")
        return FieldTest::Compare(u">=", nextMonday);
    if (op.sql == u"<=")
        return FieldTest::Compare(u"<", nextMonday);
    if (op.sql == u"<" || op.sql == u">=")
        return FieldTest::Compare(op.sql, monday);
    return {.kind = op.OneIsEnough() ? FieldTest::Kind::All : FieldTest::Kind::NotAll,
            .parts = {FieldTest::Compare(u">=", monday), FieldTest::Compare(u"<", nextMonday)}};
}

FieldTest TestPhrase(const FilterOperator& op, DatePhrase phrase) {
    const PhraseRule rule = RuleOf(phrase);
    const QDateTime reference = Values::Now().addMonths(rule.months).addDays(rule.days);
    if (rule.format == week)
        return TestWeek(op, reference);
    if (rule.format == year)
        return CompareYear(op, reference.date().year());
    const QString format = rule.format.toString();
    return CompareFormat(op, format, Values::Format(reference, format));
}

/// A day matches all its hours, and a minute all its seconds. A time without a date matches on
/// every day.
FieldTest TestMoment(const FilterOperator& op, const QDateTime& date, const QString& typed) {
    const bool hasSeconds = typed.count(u':') == 2 || date.time().second() != 0;
    if (date.date() == Values::FromDayNumber(0).date()) {
        const QString time = hasSeconds ? u"HH:mm:ss"_s : u"HH:mm"_s;
        return CompareFormat(op, time, date.toString(time));
    }
    if (hasSeconds) {
        FieldTest test = FieldTest::Compare(op.sql, date);
        test.withTime = true;
        return test;
    }
    const bool hasTime = typed.contains(u':') || date.time() != QTime(0, 0);
    const QString format = hasTime ? u"yyyy-MM-dd HH:mm"_s : day.toString();
    return CompareFormat(op, format, date.toString(format));
}

std::optional<QDateTime> ReadTypedMoment(const QString& typed, const QString& format) {
    if (IsLikeAny(typed, true, {u"#:*"_s, u"##:*"_s}))
        return Values::ReadDate(typed);
    const Values::TypedValue read = Values::ReadTyped(typed, {.type = Ado::Date, .format = format});
    return read.problem.isEmpty() ? std::optional(read.value.toDateTime()) : std::nullopt;
}

/// Returns whether the value looks like the field's dates, which show less than a day: "12.2026".
bool IsTypedAs(const QString& format, const QString& value) {
    const QString now = format.isEmpty() ? QString() : Values::Format(Values::Now(), format);
    return !now.isEmpty() && !ReadTypedMoment(now.simplified(), format) &&
           IsLike(value, MaskWordChars(now, u'?'));
}

}  // namespace

FieldTest BuildDatePhraseCondition(const FilterOperator& op, const QString& value,
                                   const QString& format) {
    const QString typed = value.trimmed();
    if (typed.isEmpty() && op.TakesPattern())
        return {.kind = op.sql == u"LIKE" ? FieldTest::Kind::IsNull : FieldTest::Kind::IsNotNull};
    if (typed.isEmpty())
        return FieldTest::CompareWithNothing(op.sql);
    if (const auto phrase = DatePhraseFromText(typed))
        return TestPhrase(op, *phrase);
    if (const auto date = ReadTypedMoment(typed, format))
        return TestMoment(op, *date, typed);
    if ((op.sql == u"=" || op.sql == u"<>") && IsTypedAs(format, typed))
        return CompareFormat(op, format, typed);
    if (IsLike(typed, u"[12]###"))
        return CompareYear(op, typed.toInt());
    return op.TakesPattern() ? FieldTest::Compare(op.sql, typed)
                             : FieldTest{.kind = FieldTest::Kind::Unreadable};
}

std::optional<QDateTime> ReadMoment(const QString& value) {
    const auto phrase = DatePhraseFromText(value.trimmed());
    if (!phrase)
        return Values::ReadDate(value);
    const PhraseRule rule = RuleOf(*phrase);
    if (rule.format == moment)
        return Values::Now();
    return rule.format == day ? std::optional(Values::Today().addDays(rule.days)) : std::nullopt;
}
