#pragma once

#include "db/settings/colourrule.h"
#include "ui/grid/gridcolumn.h"
#include "ui/grid/gridstyle.h"

#include <QPointer>
#include <QString>

#include <vector>

class GridControl;
class Recordset;

/// The colour rules of one grid. It remembers their columns, so that these are not looked up for
/// every row that is painted.
class GridColourRules {
public:
    GridColourRules(ColourRules rules = {})
        : m_rules(std::move(rules)), m_columns(m_rules.size()) {}

    const ColourRules& Rules() const { return m_rules; }
    /// Returns the field that a rule tests. Returns an empty text when the grid has no such column,
    /// and when the rule has no effect because it would give away a field that the user may not
    /// see.
    QString FieldOf(size_t rule, const GridControl& grid) const;
    /// Returns whether any rule has no effect for that reason.
    bool AreAnyWithheld(const GridControl& grid) const;

private:
    const GridColumn* ColumnOf(size_t rule, const GridControl& grid) const;

    ColourRules m_rules;
    mutable std::vector<QPointer<GridColumn>> m_columns;
};

/// Returns the default rules for a main table that has none: one for each of the fields
/// "Favorites", "Dead" and "Checked" that the grid has.
ColourRules UsualColourRules(const GridControl& grid);

/// Returns the style for the current record of `row`; later rules override earlier ones. It also
/// highlights the current row of a grid with a floating editor, which doesn't do that itself.
GridStyle ApplyColorizeRools(const GridControl& grid, const GridColourRules& rules, Recordset& row);
