#pragma once

#include "ui/grid/gridcolumn.h"
#include "ui/grid/gridstyle.h"

#include <QPointer>
#include <QString>

#include <vector>

class GridControl;
class Recordset;

/// Gives a colour or a bold font to the rows whose record meets a condition.
struct ColourRule {
    QString property;  ///< "ForeColor", "BackColor", "FontBold"
    int colour = 0;
    QString column;  ///< A caption or a field name.
    QString op;
    QString value;

    /// Caches the column, so that it is not looked up for every row that is painted.
    mutable QPointer<GridColumn> found = {};
};
using ColourRules = std::vector<ColourRule>;

/// Reads the stored form, which has a line for each rule: "ForeColor|255|Аллергии|<>|".
ColourRules ColourRulesFromText(const QString& text);
QString ColourRulesToText(const ColourRules& rules);
/// Returns the default rules for a main table that has none: one for each of the fields
/// "Favorites", "Dead" and "Checked" that the grid has.
ColourRules UsualColourRules(const GridControl& grid);

/// Returns the style for the current record of `row`; later rules override earlier ones. It also
/// highlights the current row of a grid with a floating editor, which doesn't do that itself.
GridStyle ApplyColorizeRools(const GridControl& grid, const ColourRules& rules, Recordset& row);
