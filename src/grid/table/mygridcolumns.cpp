#include "db/cdb.h"
#include "grid/columns/columnstate.h"
#include "grid/table/mygridparts.h"
#include "sql/fieldtypes.h"

using namespace Qt::StringLiterals;

// The columns as texts, for dialogs and exports, and the sort.

bool MyGrid::ShowsOwnColumns() const {
    return d->HasOwnColumns();
}

QString MyGrid::GetColumnsFullString(const ColumnsText& wanted) {
    if (IsClosed())
        OpenGrid();
    return GetColumnListText(*d->grdMain, wanted);
}

QString MyGrid::GetFieldsLine(bool captions, const QString& delim) const {
    QStringList items;
    const std::shared_ptr<Recordset> rows = MainRecordset();
    for (int i = 0; rows && i < rows->FieldCount(); ++i) {
        const QString field = rows->Fields(i).Name();
        if (IsReplicationField(field))
            continue;
        const GridColumn* column = d->grdMain->FindColumn(field);
        if (!captions)
            items += field;
        else if (column)
            items += column->Caption();
        else
            items += CDb::Instance().GetFieldCaption(
                DbTable(), field, {.returnFieldIfNotFound = true, .tryPairTable = true});
    }
    return items.join(delim);
}

void MyGrid::SetColsVisibleAndOrderByFullString(const QString& fullString, const QString& delim) {
    int order = 0;
    for (const QString& item : fullString.split(delim)) {
        const bool hasFlag = item.endsWith(u"|1") || item.endsWith(u"|0");
        if (GridColumn* column = d->grdMain->FindColumn(hasFlag ? item.chopped(2) : item)) {
            SetColumnVisible(*column, item.endsWith(u"|1"));
            column->SetOrder(order);
        }
        ++order;
    }
}

QString MyGrid::GetGridCaption(const GridControl& grid) const {
    return &grid == d->grdMain ? TableCaption() : d->subTables->CaptionOf(grid);
}

void MyGrid::DoSort(GridControl& grid, const QString& gridSort) {
    if (&grid == d->grdMain)
        d->SortBy(SortFromText(gridSort));
    else
        d->subTables->Sort(grid, gridSort);
}

void MyGrid::UpdateGridSort(GridControl& grid, const QString& sort) {
    if (&grid == d->grdMain)
        d->SetSort(SortFromText(sort));
}
