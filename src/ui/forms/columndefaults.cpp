#include "ui/forms/columndefaults.h"

#include "util/values/value.h"

#include <algorithm>

void SetTextIfEmpty(GridColumn& column, const QString& text) {
    if (!column.Text().isEmpty())
        return;
    if (!text.isEmpty())
        column.SetText(text);
    else if (column.Items().Count() > 0)
        column.SetValue(column.Items()[0].value);
    else if (Values::HasValue(column.DefaultValue()))
        column.SetValue(column.DefaultValue());
}

void FillEmptyColumnDefaults(GridControl& grid, const QList<GridColumn*>& columns) {
    const QList<GridColumn*> all = grid.ColumnsInOrder();
    if (std::all_of(all.begin(), all.end(),
                    [](const GridColumn* column) { return column->Text().isEmpty(); }))
        return;
    for (GridColumn* column : columns)
        SetTextIfEmpty(*column);
}
