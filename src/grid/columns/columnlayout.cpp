/*
 * Lists a grid's fields by column index and moves its columns into a given order.
 */
#include "grid/columns/columnlayout.h"

#include "grid/columns/columnlookup.h"
#include "ui/grid/gridcontrol.h"

using namespace Qt::StringLiterals;

QStringList FieldsByIndex(const GridControl& grid) {
    QStringList fields;
    for (int i = 0; i < grid.ColumnCount(); ++i)
        fields += grid.Columns(i).DataField();
    return fields;
}

void ApplyColumnOrder(GridControl& grid, const ColumnOrder& order) {
    const QStringList& fields = order.fields;
    // Counts only the fields found, so one that the grid lacks leaves no gap.
    int place = 0;
    for (const QString& field : fields) {
        if (GridColumn* column = FindFieldColumn(grid, field))
            column->SetOrder(place++);
    }
    GridColumn* key = grid.FindColumn(u"ID"_s);
    // Fewer fields than columns means that some are unlisted. The key moves last, so that nothing
    // is placed before it afterwards.
    if (key && !fields.isEmpty() && fields.size() < grid.ColumnCount())
        key->SetOrder(0);
}
