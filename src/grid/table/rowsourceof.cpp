#include "grid/table/rowsourceof.h"

#include "db/cdb.h"
#include "db/rows/navigation.h"
#include "db/statements.h"
#include "grid/columns/columnstate.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablepage.h"
#include "grid/table/subtables/subtablespane.h"
#include "ui/grid/gridcontrol.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Gives the columns the order, captions and visibility that they have in the grid.
void TakeColumns(SourceLayout& layout, const GridControl& grid) {
    for (SourceColumn& column : layout.columns) {
        const GridColumn* shown = grid.FindColumn(column.field);
        column.visible = shown && shown->Visible() && !column.IsBinary();
        if (!shown)
            continue;
        column.caption = shown->Caption();
        column.hiddenByRule = IsHiddenByRule(*shown);
    }
    std::ranges::stable_sort(layout.columns, {}, [&](const SourceColumn& column) {
        const GridColumn* shown = grid.FindColumn(column.field);
        return shown && !column.IsBinary() ? shown->Order() : grid.ColumnCount();
    });
}

/// Two tabs may show one table, so they are matched in their order.
void TakeSubTables(SourceLayout& layout, SubTablesPane& pane) {
    pane.SetUpAllColumns();
    QList<GridControl*> grids = pane.Grids();
    for (SourceSubTable& subTable : layout.subTables) {
        const auto found = std::ranges::find_if(grids, [&](const GridControl* grid) {
            return grid->Table().name == subTable.Table() && grid->HasDataColumns();
        });
        if (found == grids.end())
            continue;
        const GridControl& grid = **found;
        grids.erase(found);
        SourceLayout columns = *subTable.layout;
        TakeColumns(columns, grid);
        subTable.layout = std::make_shared<SourceLayout>(std::move(columns));
        subTable.query.sort = SubTablePage::Of(grid)->Table().sort;
        subTable.selected = &grid == pane.Current();
        const std::shared_ptr<Recordset> rows = grid.DataSource();
        const int position = RecordsetPosition(rows.get());
        if (position == 0)
            continue;
        subTable.currentRow = position - 1;
        if (const QString& key = subTable.layout->keyField; !key.isEmpty())
            subTable.currentKey = rows->Fields(key).Value();
    }
}

}  // namespace

std::optional<RowSource> RowSourceOf(MyGrid& table) {
    return RowSourceOf(table, table.MainGrid());
}

std::optional<RowSource> RowSourceOf(MyGrid& owner, const GridControl& grid) {
    if (!owner.CommitPending())
        return {};
    const ReadBatch batch(CDb::Instance().Con());
    const std::shared_ptr<Recordset> rows = grid.DataSource();
    if (!RecordsetIsOpen(rows.get()))
        return {};
    const TableGrid& shown = TableGrid::Of(grid);
    const QString sql = shown.View().MatchingSql();
    const bool isMain = &grid == &owner.MainGrid();
    SourceLayout layout = SourceLayout::For(isMain ? owner.DbTable() : grid.Table().name, sql);
    layout.caption = owner.GetGridCaption(grid);
    TakeColumns(layout, grid);
    if (isMain && owner.ShowsOwnRecords()) {
        layout.AddSubTables();
        TakeSubTables(layout, owner.SubTablesBelow());
    } else if (isMain) {
        layout.keyField.clear();
    }
    RowSource source(std::move(layout), sql);
    source.HoldCurrent(*rows);
    return source;
}
