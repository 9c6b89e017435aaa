#include "grid/rules/rulecolumn.h"

#include "ui/grid/gridcontrol.h"

#include <algorithm>

GridColumn* FindRuleColumn(const GridControl& grid, const QString& captionOrField) {
    const QList<GridColumn*> columns = grid.ColumnsInOrder();
    const auto named = std::ranges::find(columns, captionOrField, &GridColumn::Caption);
    GridColumn* column = named == columns.end() ? grid.FindColumn(captionOrField) : *named;
    return column && !column->DataField().isEmpty() ? column : nullptr;
}
