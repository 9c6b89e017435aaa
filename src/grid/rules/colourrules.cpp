#include "grid/rules/colourrules.h"

#include "db/currenterror.h"
#include "db/formulas/recordcondition.h"
#include "db/queries/visiblerows.h"
#include "grid/columns/columnlookup.h"
#include "grid/columns/columnstate.h"
#include "grid/rules/rulecolumn.h"
#include "sql/text/references.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/colours.h"
#include "util/text/words.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool IsMarkedByHost(const GridControl& grid, const Recordset& row) {
    return grid.GetMarqueeStyle() == GridControl::FloatingEditor && !grid.AllowAddNew() &&
           row.Bookmark() == grid.Bookmark();
}

/// The value may name another field of the record: "[Price]", "NOW - [Days]". The names in a query
/// are its own.
bool ComparesWithHidden(const QString& value, const GridControl& grid) {
    if (ContainsWord(value, u"SELECT"))
        return Quietly(true, [&] { return QueryNamesHiddenField(value); });
    if (!value.contains(u'['))
        return false;
    return std::ranges::any_of(FindReferences(value), [&](const Reference& reference) {
        const GridColumn* column = FindFieldColumn(grid, reference.field);
        return column && IsColumnForbidden(*column);
    });
}

}  // namespace

const GridColumn* GridColourRules::ColumnOf(size_t rule, const GridControl& grid) const {
    QPointer<GridColumn>& column = m_columns[rule];
    if (!column || column->ColIndex() < 0 || &column->Grid() != &grid)
        column = FindRuleColumn(grid, m_rules[rule].column);
    return column;
}

QString GridColourRules::FieldOf(size_t rule, const GridControl& grid) const {
    const GridColumn* column = ColumnOf(rule, grid);
    const bool isSecret =
        column && (IsColumnForbidden(*column) || ComparesWithHidden(m_rules[rule].value, grid));
    return column && !isSecret ? column->DataField() : QString();
}

bool GridColourRules::AreAnyWithheld(const GridControl& grid) const {
    for (size_t rule = 0; rule < m_rules.size(); ++rule) {
        if (ColumnOf(rule, grid) && FieldOf(rule, grid).isEmpty())
            return true;
    }
    return false;
}

ColourRules UsualColourRules(const GridControl& grid) {
    const QString textColour = ColourRule::textColour.toString();
    constexpr int orange = 33023;
    constexpr int grey = 10070188;
    const ColourRules byField = {{textColour, orange, u"Favorites"_s, u"="_s, u"Да"_s},
                                 {textColour, grey, u"Dead"_s, u"="_s, u"Да"_s},
                                 {textColour, grey, u"Checked"_s, u"="_s, u"Нет"_s}};
    ColourRules rules;
    for (const ColourRule& rule : byField) {
        const GridColumn* column = FindFieldColumn(grid, rule.column);
        if (!column)
            continue;
        rules.push_back(rule);
        rules.back().column = column->Caption();
    }
    return rules;
}

GridStyle ApplyColorizeRools(const GridControl& grid, const GridColourRules& rules,
                             Recordset& row) {
    GridStyle style;
    for (size_t i = 0; i < rules.Rules().size(); ++i) {
        const ColourRule& rule = rules.Rules()[i];
        const QString field = rules.FieldOf(i, grid);
        if (!field.isEmpty() && TestRecordCondition(row, field, rule.op, rule.value))
            style.Set(rule.property,
                      rule.property == ColourRule::bold ? QVariant(true) : rule.colour);
    }
    // Two rules may choose the same colour, and nobody could read the row.
    if (style.foreColor == style.backColor)
        style.foreColor.reset();
    if (IsMarkedByHost(grid, row))
        style.backColor = CurrentRowColor(grid.palette().color(QPalette::Base), grid.palette());
    return style;
}
