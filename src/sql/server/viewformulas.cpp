/*
 * Puts stored formulas back into the text of a view, one column at a time, wherever translating
 * the formula gives the expression that the server holds.
 */
#include "sql/server/viewformulas.h"

#include "sql/server/sqlservertexts.h"
#include "sql/text/sqltext.h"
#include "sql/text/viewcolumns.h"

namespace {

/// Returns the expression without its outer parentheses and with one blank between its tokens.
QString Essence(const QString& expression) {
    // "(a+b)" and "a + b" both become "a + b ", so differences in layout do not count.
    const SqlText text(expression);
    const TokenRange all = text.All();
    QString essence;
    for (size_t i = all.begin; i < all.end; ++i)
        essence += text.OneLine({i, i + 1}) + u' ';
    return essence;
}

}  // namespace

QString RestoreFormulas(const QString& select, const FormulaOfColumn& formulaOf,
                        const TypeOfField& typeOf) {
    QString restored = select;
    // The items come from the original text, so replacements in `restored` do not disturb the
    // loop.
    for (const SelectItem& item : SplitSelectItems(SplitSelectClauses(select).selectList)) {
        const QString formula = item.alias.isEmpty() ? QString() : formulaOf(item.alias);
        if (formula.isEmpty())
            continue;
        // The whole view is translated, together with the formulas accepted so far. If the
        // expressions differ, the candidate is dropped and `restored` stays as it was.
        const QString candidate = WithColumn(restored, FormulaColumn(item.alias, formula));
        const QString sent = SqlServerTexts().translate(candidate, typeOf);
        if (Essence(GetViewFieldExpression(item.alias, sent)) == Essence(item.expression))
            restored = candidate;
    }
    return restored;
}
