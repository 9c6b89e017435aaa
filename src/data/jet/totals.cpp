/*
 * Recognises aggregate functions by name and searches expressions for them: HasTotal puts function
 * names to IsTotal and recurses into the arguments.
 */
#include "data/jet/totals.h"

#include <algorithm>

namespace Jet {

bool IsTotal(QStringView function) {
    static constexpr QStringView totals[] = {u"COUNT", u"SUM", u"AVG", u"MIN", u"MAX", u"FIRST",
                                             u"LAST",
                                             // Only on servers.
                                             u"COUNT_BIG", u"STDEV", u"STDEVP", u"VAR", u"VARP"};
    return std::ranges::any_of(totals, [&](QStringView total) {
        return function.compare(total, Qt::CaseInsensitive) == 0;
    });
}

// Stops at the first hit: for ABS(SUM(x)), ABS fails the test and SUM passes one level down.
bool HasTotal(const Expression& expression) {
    return (expression.kind == Expression::Kind::Function && IsTotal(expression.name)) ||
           std::ranges::any_of(expression.arguments, HasTotal);
}

}  // namespace Jet
