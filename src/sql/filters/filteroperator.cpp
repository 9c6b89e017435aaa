/*
 * Finds filter operators in one constant table, by their stored word, by their SQL or by the kind
 * of field. Both finders return a pointer into that table, or null, so callers have nothing to
 * free. The order of the rows matters twice: the words are offered in it, and the first row that
 * fits wins.
 */
#include "sql/filters/filteroperator.h"

#include "util/values/adotype.h"

#include <algorithm>
#include <iterator>

namespace {

using Op = FilterOperator;

/// In the order in which they are offered.
constexpr FilterOperator operators[] = {
    {u"=", u"=", Op::All},
    {u"<>", u"<>", Op::All},
    {u">", u">", Op::Number | Op::Date | Op::TextLast},
    {u">=", u">=", Op::Number | Op::Date},
    {u"<", u"<", Op::Number | Op::Date | Op::TextLast},
    {u"<=", u"<=", Op::Number | Op::Date},
    {u"Содержит", u"LIKE", Op::Text, true, true},
    {u"Не содержит", u"NOT LIKE", Op::Text, true, true},
    {u"Начинается с", u"LIKE", Op::Text, false, true},
    {u"Не начинается с", u"NOT LIKE", Op::Text, false, true},
    {u"Кончается на", u"LIKE", Op::Text, true, false},
    {u"Не кончается на", u"NOT LIKE", Op::Text, true, false},
    {u"LIKE", u"LIKE", Op::Text | Op::Date},
    {u"NOT LIKE", u"NOT LIKE", Op::Text | Op::Date},
};

QStringList WordsWith(int fields) {
    QStringList words;
    for (const FilterOperator& each : operators) {
        if (each.suits & fields)
            words += each.word.toString();
    }
    return words;
}

}  // namespace

const FilterOperator* FilterOperator::Find(const QString& word) {
    const QString trimmed = word.trimmed();
    // An empty word yields the first row, so "=" must stay at the top of the table.
    if (trimmed.isEmpty())
        return operators;
    const auto* found = std::ranges::find_if(operators, [&](const FilterOperator& each) {
        return each.word.compare(trimmed, Qt::CaseInsensitive) == 0;
    });
    return found == std::end(operators) ? nullptr : found;
}

// The flags are needed because four rows share "LIKE": with both set it finds "Содержит", with
// neither the plain "LIKE".
const FilterOperator* FilterOperator::FindBySql(QStringView sql, bool anyBefore, bool anyBehind) {
    const auto* found = std::ranges::find_if(operators, [&](const FilterOperator& each) {
        return each.sql == sql && each.anyBefore == anyBefore && each.anyBehind == anyBehind;
    });
    return found == std::end(operators) ? nullptr : found;
}

QStringList FilterOperator::WordsFor(int adoType) {
    if (adoType == Ado::LongVarBinary)
        return {};
    // `All` lacks the bit `TextLast`, so "=" isn't listed twice; ">" and "<" end up behind "NOT
    // LIKE".
    if (Ado::IsText(adoType))
        return WordsWith(Text) + WordsWith(TextLast);
    return WordsWith(adoType == Ado::Boolean ? YesNo : Ado::IsDate(adoType) ? Date : Number);
}
