/*
 * Lets the rules of a table decide which columns a grid shows for its current record, without
 * losing the layout that the user chose. `GetVisibilityRules` supplies the rules, `GetShownFields`
 * picks the one that applies, and `ApplyConditionalVisibility` carries it out. The user's choice
 * is kept on the column itself while a rule overrides it.
 */
#include "grid/cells/visibilityrules.h"

#include "db/formulas/recordcondition.h"
#include "db/settings/tablesettings.h"
#include "db/users/rights.h"
#include "grid/columns/columnstate.h"
#include "sql/text/references.h"
#include "ui/grid/gridcontrol.h"

#include <algorithm>

using namespace Qt::StringLiterals;

VisibilityRules GetVisibilityRules(const TableSettings& settings) {
    VisibilityRules rules = VisibilityRulesFromText(settings.Formula(u"ConditionalVisibility"_s));
    const auto isHidden = [&](const QString& field) {
        return IsFieldHidden(settings.Table(), field);
    };
    std::erase_if(rules, [&](const VisibilityRule& rule) {
        // The value of a rule can refer to further fields. One hidden field among them is enough
        // to drop the rule.
        return isHidden(rule.field) ||
               std::ranges::any_of(FindReferences(rule.value), isHidden, &Reference::field);
    });
    return rules;
}

std::optional<QStringList> GetShownFields(const VisibilityRules& rules, Recordset& rows) {
    // Going backwards makes the last match win: if the first and third of three rules match, the
    // third decides. A rule that shows no fields is passed over, or it would hide all columns.
    for (auto rule = rules.rbegin(); rule != rules.rend(); ++rule) {
        if (!rule->shown.isEmpty() && TestRecordCondition(rows, rule->field, rule->op, rule->value))
            return rule->shown;
    }
    return {};
}

bool ApplyConditionalVisibility(GridControl& grid, const VisibilityRules& rules) {
    const std::shared_ptr<Recordset> rows = grid.DataSource();
    if (rules.empty() || !rows)
        return false;
    const std::optional<QStringList> shown = GetShownFields(rules, *rows);
    bool changed = false;
    for (GridColumn* column : grid.ColumnsInOrder()) {
        // This has to be read before the column changes, because without a kept choice it is
        // simply the present visibility.
        const bool byUser = IsShownByUser(*column);
        const bool isShown = shown ? shown->contains(column->DataField()) : byUser;
        const bool wasShown = column->Visible();
        if (isShown != wasShown)
            SetColumnVisible(*column, isShown);
        // What the user has no right to see stays hidden.
        const bool follows = column->Visible() == isShown;
        // A choice is kept only while the screen differs from it. Once no rule matches, `isShown`
        // equals `byUser`, and the kept choice is cleared.
        KeepUsersChoice(*column,
                        follows && isShown != byUser ? std::optional(byUser) : std::nullopt);
        changed |= column->Visible() != wasShown;
    }
    return changed;
}

void SetColumnVisibleByUser(GridColumn& column, bool visible) {
    KeepUsersChoice(column, {});
    SetColumnVisible(column, visible);
}
