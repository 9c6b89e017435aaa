/*
 * Answers for one table, by the name its grid had at construction, with the grid's own captions
 * and rows while it still shows that table and with stored captions otherwise.
 */
#include "designer/tables/editedtable.h"

#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"

EditedTable::EditedTable(MyGrid& grid) : m_name(grid.DbTable()), m_grid(&grid) {}

// The grid may be destroyed, closed or switched to another table, and each gives null. Ask again
// for every use and don't keep the pointer.
MyGrid* EditedTable::Grid() const {
    return m_grid && !m_grid->IsClosed() && m_grid->DbTable() == m_name ? m_grid.data() : nullptr;
}

std::vector<EditedTable::Column> EditedTable::Columns() const {
    const MyGrid* grid = Grid();
    std::vector<Column> columns;
    for (const FieldShape& field : FieldsOf(m_name)) {
        if (IsReplicationField(field.name) || IsFieldHidden(m_name, field.name))
            continue;
        const GridColumn* shown = grid ? FindFieldColumn(grid->MainGrid(), field.name) : nullptr;
        columns.push_back(
            {field.name, shown ? shown->Caption() : CaptionOf(m_name, field.name), field.type});
    }
    return columns;
}

QStringList EditedTable::Captions() const {
    QStringList captions;
    for (const Column& column : Columns()) {
        // Binary fields are left out here only; Columns() still lists them.
        if (column.type != Ado::LongVarBinary)
            captions += column.caption;
    }
    return captions;
}

FilteredTable EditedTable::Filtered() const {
    const MyGrid* grid = Grid();
    return {.name = m_name, .rows = grid ? &grid->MainGrid() : nullptr};
}
