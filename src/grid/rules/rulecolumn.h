#pragma once

#include <QString>

class GridColumn;
class GridControl;

/// Returns the column with that caption, or else with that field name. Returns null when there is
/// none or the column is not bound to a field.
GridColumn* FindRuleColumn(const GridControl& grid, const QString& captionOrField);
