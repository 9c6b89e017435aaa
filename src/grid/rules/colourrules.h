#pragma once

#include "ui/grid/gridcolumn.h"
#include "ui/grid/gridstyle.h"

#include <QPointer>
#include <QString>

#include <vector>

class GridControl;
class Recordset;

/// Rows whose record meets a condition look different.
struct ColourRule {
    QString property;  ///< "ForeColor", "BackColor", "FontBold"
    int colour = 0;
    QString column;  ///< its caption or field
    QString op;
    QString value;

    /// Looked up by the first row that is drawn; the others find it here.
    mutable QPointer<GridColumn> found = {};
};
using ColourRules = std::vector<ColourRule>;

/// A line each: "ForeColor|255|Аллергии|<>|".
ColourRules ColourRulesFromText(const QString& text);
QString ColourRulesToText(const ColourRules& rules);
/// For a main table without rules, by the columns that it has.
ColourRules UsualColourRules(const GridControl& grid);

/// The look of one row, whose record is the current one of `row`. Later rules win. With a floating
/// editor the grid leaves it to its host to mark the current row: that is done here too.
GridStyle ApplyColorizeRools(const GridControl& grid, const ColourRules& rules, Recordset& row);
