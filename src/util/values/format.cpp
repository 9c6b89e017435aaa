/*
 * Chooses how a value is formatted and falls back to its plain text. A pattern that is a known
 * name is expanded first; then `ReadFormat` picks one `ValueFormat` for yes/no, letter case,
 * numbers or dates, or none. `FormatPattern` keeps that choice for any number of values.
 * `TakeLiteral` serves both this choice and the parsing of date patterns, so both treat quoted
 * text alike.
 */
#include "util/values/format.h"

#include "util/values/compare.h"
#include "util/values/dateformat.h"
#include "util/values/numberformat.h"
#include "util/values/take.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Values {

namespace {

class YesNoFormat : public ValueFormat {
public:
    std::optional<QString> Apply(const QVariant& value) const override {
        const std::optional<QVariant> yes = Convert(value, Ado::Boolean);
        if (!yes)
            return {};
        return yes->toBool() ? u"Да"_s : u"Нет"_s;
    }
};

class LetterCaseFormat : public ValueFormat {
public:
    explicit LetterCaseFormat(bool isUpper) : m_isUpper(isUpper) {}

    std::optional<QString> Apply(const QVariant& value) const override {
        const QString text = ToText(value);
        return m_isUpper ? text.toUpper() : text.toLower();
    }

private:
    const bool m_isUpper;
};

struct NamedPattern {
    QStringView name;
    QStringView pattern;
};
// A name is compared as a whole before any sign is read; otherwise "ddddd" would be taken for
// "dddd" and "d". An empty pattern leads to no format and so to plain text.
constexpr NamedPattern NamedPatterns[] = {
    {u"General Number", u""},       {u"General Date", u""},         {u"Standard", u"#,##0.00"},
    {u"Currency", u"#,##0.00р."},   {u"Percent", u"0.00%"},         {u"Fixed", u"0.00"},
    {u"Short Date", u"dd.MM.yyyy"}, {u"Long Date", u"d MMMM yyyy"}, {u"Short Time", u"HH:mm"},
    {u"Long Time", u"HH:mm:ss"},    {u"Medium Date", u"dd-MMM-yy"}, {u"ddddd", u"dd.MM.yyyy"},
    {u"dddddd", u"d MMMM yyyy"},    {u"ttttt", u"HH:mm:ss"},
};

}  // namespace

// The pattern must not be empty. A quote that is never closed takes the rest of the pattern, and a
// backslash at the very end stands for itself.
QString TakeLiteral(QStringView& pattern) {
    if (Take(pattern, u'"')) {
        const qsizetype end = pattern.indexOf(u'"');
        const QStringView literal = end < 0 ? pattern : pattern.first(end);
        pattern = end < 0 ? QStringView() : pattern.sliced(end + 1);
        return literal.toString();
    }
    if (pattern.size() > 1)
        Take(pattern, u'\\');
    const QChar character = pattern[0];
    pattern = pattern.sliced(1);
    return character;
}

QString ExpandFormatName(const QString& pattern) {
    const auto named = std::ranges::find_if(
        NamedPatterns,
        [&pattern](const NamedPattern& candidate) { return SameText(pattern, candidate.name); });
    return named == std::end(NamedPatterns) ? pattern : named->pattern.toString();
}

std::shared_ptr<const ValueFormat> ReadFormat(QStringView pattern) {
    // This has to come before the loop below, which would take the Y of "Yes/No" for a year.
    if (SameText(pattern, u"Да/Нет") || SameText(pattern, u"Yes/No"))
        return std::make_shared<YesNoFormat>();
    if (pattern == u">" || pattern == u"<")
        return std::make_shared<LetterCaseFormat>(pattern == u">");
    // The first character that stands for a digit or a part of a date decides between the two
    // kinds.
    for (QStringView rest = pattern; !rest.empty(); TakeLiteral(rest)) {
        // A pattern such as "d"0, with the d in quotes, is one for numbers, because the loop steps
        // over the quoted text.
        if ("0#;"_L1.contains(rest[0]))
            return std::make_shared<NumberFormat>(pattern);
        if ("dmyhnswq"_L1.contains(rest[0], Qt::CaseInsensitive))
            return std::make_shared<DateFormat>(pattern);
    }
    return {};
}

FormatPattern::FormatPattern(const QString& pattern)
    : m_format(ReadFormat(ExpandFormatName(pattern))) {}

QString FormatPattern::Apply(const QVariant& value) const {
    // A format without a result, such as a date pattern for a text that is no date, also ends at
    // `ToText`.
    if (m_format && HasValue(value)) {
        if (const std::optional<QString> text = m_format->Apply(value))
            return *text;
    }
    return ToText(value);
}

QString Format(const QVariant& value, const QString& pattern) {
    return FormatPattern(pattern).Apply(value);
}

int WeekOfYear(const QDate& date) {
    // 1 January 2005 was a Saturday, so this is 6. That day gives 6 / 7 + 1 = 1, and the Sunday
    // after it 7 / 7 + 1 = 2.
    const int newYearsDay = QDate(date.year(), 1, 1).dayOfWeek() % 7;  // Sunday is 0
    return (date.dayOfYear() - 1 + newYearsDay) / 7 + 1;
}

}  // namespace Values
