#include "sql/filters/texttest.h"

#include "sql/text/likewildcards.h"
#include "util/text/editmask.h"
#include "util/text/listedtexts.h"
#include "util/text/trim.h"

using namespace Qt::StringLiterals;

namespace {

using Kind = FieldTest::Kind;

FieldTest Compare(const FilterOperator& op, const QString& value) {
    FieldTest test = FieldTest::Compare(op.sql, value);
    test.nullIsEmptyText = true;
    return test;
}

QString WithBounds(const FilterOperator& op, const QString& text) {
    return (op.anyBefore ? u"%"_s : QString()) + text + (op.anyBehind ? u"%"_s : QString());
}

/// A blank behind a part of a text may also be the end of the value, since pasted texts often bring
/// one along. So "Отдел 1 " finds "Отдел 1" but not "Отдел 10".
FieldTest TestBlankBehind(const FilterOperator& op, const QString& text, const QString& words) {
    const auto test = [&](const QString& part, bool anyBehind) {
        return Compare(op, (op.anyBefore ? u"%"_s : QString()) + WithEitherYo(EscapeLike(part)) +
                               (anyBehind ? u"%"_s : QString()));
    };
    FieldTest ends{.kind = op.OneIsEnough() ? Kind::Any : Kind::All,
                   .parts = {test(words + u' ', op.anyBehind), test(words, false)}};
    // A longer text may have such a tab or line end inside.
    if (text != words + u' ')
        ends.parts.push_back(test(text, op.anyBehind));
    // Nearly all rows lack the words, and that is found out much faster.
    return {.kind = op.OneIsEnough() ? Kind::All : Kind::Any, .parts = {test(words, true), ends}};
}

FieldTest TestSpelling(const FilterOperator& op, const QString& text) {
    if (!op.IsLike())
        return Compare(op, text);
    if (op.TakesPattern())
        return Compare(op, WithEitherYo(text));
    if (const QString words = WithoutBlanksBehind(text); words != text)
        return TestBlankBehind(op, text, words);
    // Whoever looks for "Королева" also means Королёва.
    return Compare(op, WithBounds(op, WithEitherYo(EscapeLike(text))));
}

/// Compares the digits alone, whatever stands between them.
FieldTest TestDigits(const FilterOperator& op, const QString& pattern, const QString& mask) {
    FieldTest exact = Compare(op, pattern);
    exact.subject = FieldTest::Subject::Without;
    exact.without = MaskPunctuation(mask);
    // Nearly all rows lack these digits, in any distance, and that is found out much faster.
    QString distant = u"%"_s;
    for (const QChar digit : pattern)
        distant += digit == u'%' ? QString() : digit + u"%"_s;
    return {.kind = op.OneIsEnough() ? Kind::All : Kind::Any,
            .parts = {Compare(op, distant), exact}};
}

std::vector<FieldTest> Readings(const FilterOperator& op, const QString& value,
                                const QString& mask) {
    std::vector<FieldTest> readings;
    const QString trimmed = value.trimmed();
    const bool isPart = op.IsLike() && !op.TakesPattern();
    const QStringList digits =
        isPart && !mask.isEmpty() ? SoughtDigits(trimmed, mask) : QStringList();
    for (const QString& each : digits) {
        if (each == digits.front())
            readings.push_back(TestDigits(op, WithBounds(op, each), mask));
        else if (!op.anyBefore || !each.endsWith(digits.front()))
            readings.push_back(TestDigits(op, each + (op.anyBehind ? u"%"_s : QString()), mask));
    }
    if (!readings.empty())
        return readings;

    QStringList spellings{value};
    // A pasted value often brings a blank along, and some stored texts have one.
    if (!op.IsLike() && !trimmed.isEmpty())
        spellings += trimmed;
    const bool hasWildcards = op.TakesPattern() && EscapeLike(value) != value;
    if (!mask.isEmpty() && !trimmed.isEmpty() && !hasWildcards)
        spellings += FillEditMask(trimmed, mask).value_or(value);
    spellings.removeDuplicates();
    for (const QString& spelling : std::as_const(spellings))
        readings.push_back(TestSpelling(op, spelling));
    return readings;
}

}  // namespace

FieldTest TestText(const FilterOperator& op, const QString& value, const QString& mask) {
    std::vector<FieldTest> readings = Readings(op, value, mask);
    if (readings.size() == 1)
        return readings.front();
    return {.kind = op.OneIsEnough() ? Kind::Any : Kind::All, .parts = std::move(readings)};
}
