#include "grid/rules/colourrules.h"

#include "db/formulas/recordcondition.h"
#include "grid/columns/columnlookup.h"
#include "grid/rules/rulecolumn.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/colours.h"
#include "util/values/number.h"

#include <QStringList>

using namespace Qt::StringLiterals;

namespace {

const QString textColour = u"ForeColor"_s;
const QString bold = u"FontBold"_s;

QString FieldOf(const ColourRule& rule, const GridControl& grid) {
    const bool isKnown = rule.found && rule.found->ColIndex() >= 0 && &rule.found->Grid() == &grid;
    if (!isKnown)
        rule.found = FindRuleColumn(grid, rule.column);
    return rule.found ? rule.found->DataField() : QString();
}

bool IsMarkedByHost(const GridControl& grid, const Recordset& row) {
    return grid.GetMarqueeStyle() == GridControl::FloatingEditor && !grid.AllowAddNew() &&
           row.Bookmark() == grid.Bookmark();
}

}  // namespace

ColourRules ColourRulesFromText(const QString& text) {
    ColourRules rules;
    for (const QString& line : text.split(u'\r')) {
        if (line.trimmed().isEmpty())
            continue;
        const QString property = line.section(u'|', 0, 0).trimmed();
        rules.push_back(
            {.property = property.isEmpty() ? textColour : property,
             .colour = int(qint64(Values::Round(Values::Val(line.section(u'|', 1, 1))))),
             .column = line.section(u'|', 2, 2),
             .op = line.section(u'|', 3, 3),
             .value = line.section(u'|', 4)});
    }
    return rules;
}

QString ColourRulesToText(const ColourRules& rules) {
    QStringList lines;
    for (const ColourRule& rule : rules)
        lines += QStringList{rule.property, QString::number(rule.colour), rule.column, rule.op,
                             rule.value}
                     .join(u'|');
    return lines.join(u'\r');
}

ColourRules UsualColourRules(const GridControl& grid) {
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

GridStyle ApplyColorizeRools(const GridControl& grid, const ColourRules& rules, Recordset& row) {
    GridStyle style;
    for (const ColourRule& rule : rules) {
        const QString field = FieldOf(rule, grid);
        if (!field.isEmpty() && TestRecordCondition(row, field, rule.op, rule.value))
            style.Set(rule.property, rule.property == bold ? QVariant(true) : rule.colour);
    }
    if (IsMarkedByHost(grid, row))
        style.backColor = CurrentRowColor(grid.palette().color(QPalette::Base), grid.palette());
    return style;
}
