#include "sql/filters/filteroperator.h"

#include <algorithm>
#include <iterator>

const FilterOperator* FilterOperator::Find(const QString& word) {
    static constexpr FilterOperator operators[] = {
        {u"=", u"="},
        {u"<>", u"<>"},
        {u">", u">"},
        {u"<", u"<"},
        {u">=", u">="},
        {u"<=", u"<="},
        {u"LIKE", u"LIKE"},
        {u"NOT LIKE", u"NOT LIKE"},
        {u"Содержит", u"LIKE", true, true},
        {u"Не содержит", u"NOT LIKE", true, true},
        {u"Начинается с", u"LIKE", false, true},
        {u"Не начинается с", u"NOT LIKE", false, true},
        {u"Кончается на", u"LIKE", true, false},
        {u"Не кончается на", u"NOT LIKE", true, false},
    };
    const QString trimmed = word.trimmed();
    const auto* found = std::ranges::find_if(operators, [&](const FilterOperator& each) {
        return each.word.compare(trimmed, Qt::CaseInsensitive) == 0;
    });
    return found == std::end(operators) ? nullptr : found;
}
