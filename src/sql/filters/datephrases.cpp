/*
 * Turns the text of a date filter into a FieldTest. The text is tried as a phrase, a typed moment,
 * a value in the field's own format and a year, in this order, and the first reading that fits
 * wins. Phrases and years come down to a part of the calendar around some moment. TestPart tests
 * it as a span of time or, if it recurs every year, as formatted text. ReadMoment uses the same
 * table of phrases but returns a single moment.
 */
#include "sql/filters/datephrases.h"

#include "util/text/dates.h"
#include "util/text/patterns.h"
#include "util/text/words.h"
#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/format.h"
#include "util/values/typedtext.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The part of the calendar that a phrase stands for. The last two recur every year.
enum class Part { Minute, Day, Week, Month, Year, MonthOfAnyYear, DayOfAnyYear };

/// The part, and its distance from the present one.
struct PhraseRule {
    Part part;
    int days = 0;
    int months = 0;
};

// The value of the phrase is the index into the table, so the rows must stand in the order of
// DatePhrase.
PhraseRule RuleOf(DatePhrase phrase) {
    static constexpr PhraseRule rules[] = {
        {Part::Minute},                 // Now
        {Part::Day},                    // Today
        {Part::Day, -1},                // Yesterday
        {Part::Day, -2},                // DayBeforeYesterday
        {Part::Day, 1},                 // Tomorrow
        {Part::Day, 2},                 // DayAfterTomorrow
        {Part::Week},                   // ThisWeek
        {Part::Week, -7},               // LastWeek
        {Part::Week, 7},                // NextWeek
        {Part::Month},                  // ThisMonth
        {Part::MonthOfAnyYear},         // ThisMonthOfAnyYear
        {Part::DayOfAnyYear},           // ThisDayOfAnyYear
        {Part::Month, 0, -1},           // LastMonth
        {Part::MonthOfAnyYear, 0, -1},  // LastMonthOfAnyYear
        {Part::Month, 0, -2},           // MonthBeforeLast
        {Part::Month, 0, 1},            // NextMonth
        {Part::Month, 0, 2},            // MonthAfterNext
        {Part::MonthOfAnyYear, 0, 1},   // NextMonthOfAnyYear
        {Part::Year},                   // ThisYear
        {Part::Year, 0, -12},           // LastYear
        {Part::Year, 0, -24},           // YearBeforeLast
        {Part::Year, 0, 12},            // NextYear
    };
    // This notices a missing row, but not two rows that have changed places.
    static_assert(std::size(rules) == size_t(DatePhrase::NextYear) + 1);
    return rules[size_t(phrase)];
}

FieldTest CompareFormat(const FilterOperator& op, const QString& format, const QString& text) {
    FieldTest test = FieldTest::Compare(op.sql, text);
    test.subject = FieldTest::Subject::Format;
    test.format = format;
    return test;
}

FieldTest CompareTime(QStringView op, const QDateTime& time) {
    FieldTest test = FieldTest::Compare(op, time);
    // A bound at midnight is written as a bare day, which means the same moment.
    test.withTime = time.time() != QTime(0, 0);
    return test;
}

/// Tests whether a date lies in a span of time. Two bounds are found faster than formatted dates.
FieldTest TestSpan(const FilterOperator& op, const QDateTime& begin, QDateTime end) {
    // No field holds a date behind the year 9999.
    end = std::min(end, Values::MakeDate(9999, 12, 31, 23, 59, 59));
    // The end is the first moment behind the span, so "> 05.03.2005" becomes ">= 06.03.2005" and
    // "<= 05.03.2005" becomes "< 06.03.2005". The hours of the day itself thus count as equal to
    // it.
    if (op.sql == u">")
        return CompareTime(u">=", end);
    if (op.sql == u"<=")
        return CompareTime(u"<", end);
    if (op.sql == u"<" || op.sql == u">=")
        return CompareTime(op.sql, begin);
    // A negative operator negates both bounds together, which leaves the dates before the span and
    // those from its end on.
    return {.kind = op.OneIsEnough() ? FieldTest::Kind::All : FieldTest::Kind::NotAll,
            .parts = {CompareTime(u">=", begin), CompareTime(u"<", end)}};
}

/// Tests the part of the calendar in which that moment lies. A week begins on Monday.
FieldTest TestPart(const FilterOperator& op, Part part, const QDateTime& within) {
    const QDate day = within.date();
    // UTC has no change of clocks, so every day begins at 0:00 and lasts 24 hours.
    const auto from = [](QDate date) { return QDateTime(date, QTime(0, 0), Qt::UTC); };
    const QDateTime minute(day, QTime(within.time().hour(), within.time().minute()), Qt::UTC);
    // Monday is day 1, so a Wednesday, day 3, goes back by 1 - 3 = -2 days.
    const QDate monday = day.addDays(1 - day.dayOfWeek());
    const QDate first(day.year(), part == Part::Year ? 1 : day.month(), 1);
    switch (part) {
        case Part::Minute:
            return TestSpan(op, minute, minute.addSecs(60));
        case Part::Day:
            return TestSpan(op, from(day), from(day.addDays(1)));
        case Part::Week:
            return TestSpan(op, from(monday), from(monday.addDays(7)));
        case Part::Month:
            return TestSpan(op, from(first), from(first.addMonths(1)));
        case Part::Year:
            return TestSpan(op, from(first), from(first.addYears(1)));
        default:
            break;
    }
    // Both formats have leading zeros and put the month first, so the order of the texts is that
    // of the calendar: "03-05" comes before "11-20".
    const QString format = part == Part::DayOfAnyYear ? u"MM-dd"_s : u"MM"_s;
    return CompareFormat(op, format, Values::Format(within, format));
}

FieldTest TestPhrase(const FilterOperator& op, DatePhrase phrase) {
    const PhraseRule rule = RuleOf(phrase);
    // Qt moves a day that the target month lacks to the last one of that month. On 31 March "last
    // month" therefore gives a day at the end of February, and not one in March.
    return TestPart(op, rule.part, Values::Now().addMonths(rule.months).addDays(rule.days));
}

/// A day matches all its hours, and a minute all its seconds. A time without a date matches on
/// every day.
FieldTest TestMoment(const FilterOperator& op, const QDateTime& date, const QString& typed) {
    // The text is looked at as well, since "14:07:00" asks for an exact second although its
    // seconds are 0.
    const bool hasSeconds = typed.count(u':') == 2 || date.time().second() != 0;
    // A time that is typed alone is read as a time on day number 0.
    if (date.date() == Values::FromDayNumber(0).date()) {
        const QString time = hasSeconds ? u"HH:mm:ss"_s : u"HH:mm"_s;
        return CompareFormat(op, time, date.toString(time));
    }
    // An exact second needs no span, so the operator is applied to the moment as it is.
    if (hasSeconds) {
        FieldTest test = FieldTest::Compare(op.sql, date);
        test.withTime = true;
        return test;
    }
    // A typed "05.03.2005 00:00" means this one minute, while "05.03.2005" has the same value but
    // means the whole day.
    const bool hasTime = typed.contains(u':') || date.time() != QTime(0, 0);
    return TestPart(op, hasTime ? Part::Minute : Part::Day, date);
}

std::optional<QDateTime> ReadTypedMoment(const QString& typed, const QString& format) {
    // A text that begins with a time, such as "9:30", is read without the format of the field.
    if (IsLikeAny(typed, true, {u"#:*"_s, u"##:*"_s}))
        return Values::ReadDate(typed);
    const Values::TypedValue read =
        Values::ReadTyped(typed, {.type = Ado::Date, .format = format, .isSought = true});
    return read.problem.isEmpty() ? std::optional(read.value.toDateTime()) : std::nullopt;
}

/// Returns whether the value looks like the field's dates, which show less than a day: "12.2026".
bool IsTypedAs(const QString& format, const QString& value) {
    const QString now = format.isEmpty() ? QString() : Values::Format(Values::Now(), format);
    // When the sample itself reads as a date, the format shows whole days, and ReadTypedMoment is
    // the one to read such texts.
    return !now.isEmpty() && !ReadTypedMoment(now.simplified(), format) &&
           IsLike(value, MaskWordChars(now, u'?'));
}

}  // namespace

FieldTest BuildDatePhraseCondition(const FilterOperator& op, const QString& value,
                                   const QString& format) {
    const QString typed = value.trimmed();
    // For a pattern operator an empty value asks whether the field is empty. The other operators
    // treat nothing as the lowest value.
    if (typed.isEmpty() && op.TakesPattern())
        return {.kind = op.sql == u"LIKE" ? FieldTest::Kind::IsNull : FieldTest::Kind::IsNotNull};
    if (typed.isEmpty())
        return FieldTest::CompareWithNothing(op.sql);
    if (const auto phrase = DatePhraseFromText(typed))
        return TestPhrase(op, *phrase);
    if (const auto date = ReadTypedMoment(typed, format))
        return TestMoment(op, *date, typed);
    // Only equality works on formatted texts. Their order can differ from that of the dates: as a
    // text "12.2025" is greater than "01.2026".
    if ((op.sql == u"=" || op.sql == u"<>") && IsTypedAs(format, typed))
        return CompareFormat(op, format, typed);
    // Years from 1000 to 2999 are accepted. "2005" covers everything from 01.01.2005 up to, but
    // without, 01.01.2006.
    if (IsLike(typed, u"[12]###"))
        return TestPart(op, Part::Year, Values::MakeDate(typed.toInt(), 1, 1));
    // What is left may still be a pattern such as "%.2005", which is compared as text. Without a
    // pattern operator it matches no row.
    return op.TakesPattern() ? FieldTest::Compare(op.sql, typed)
                             : FieldTest{.kind = FieldTest::Kind::Unreadable};
}

std::optional<QDateTime> ReadMoment(const QString& value) {
    const auto phrase = DatePhraseFromText(value.trimmed());
    if (!phrase)
        return Values::ReadDate(value);
    const PhraseRule rule = RuleOf(*phrase);
    // Only the phrase for the present moment keeps its time. Phrases for a day count from today,
    // so yesterday is today plus -1.
    if (rule.part == Part::Minute)
        return Values::Now();
    return rule.part == Part::Day ? std::optional(Values::Today().addDays(rule.days))
                                  : std::nullopt;
}
