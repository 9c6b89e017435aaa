#include "grid/cells/otherrecord.h"

#include "grid/cells/joinedvalue.h"
#include "grid/columns/columnlookup.h"
#include "ui/grid/gridcontrol.h"

GridColumn* KeyColumnOf(const GridColumn& joined) {
    const QString field = joined.Join().foreignKey;
    return field.isEmpty() ? nullptr : FindFieldColumn(joined.Grid(), field);
}

LookupSource LookupSourceOf(const GridColumn& column, const TableSettings& settings) {
    if (!column.IsJoined()) {
        const LookupSource source = LookupSource::Of(column.DataField(), settings);
        return source.IsSecret(settings) ? LookupSource() : source;
    }
    return {.table = column.Join().table, .field = column.Join().field, .onlyListed = true};
}

void ShowOtherRecord(const GridColumn& changed) {
    const GridColumn* key = changed.IsJoined() ? KeyColumnOf(changed) : &changed;
    const GridControl& grid = changed.Grid();
    for (GridColumn* column : grid.ColumnsInOrder()) {
        // What the user is typing stays.
        const bool isOpen = grid.EditActive() && grid.Col() == column->ColIndex();
        if (column->IsJoined() && !isOpen && key && KeyColumnOf(*column) == key)
            column->SetValue(JoinedValue(column->Join(), key->Value()));
    }
}
