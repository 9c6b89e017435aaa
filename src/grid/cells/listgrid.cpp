#include "grid/cells/listgrid.h"

#include "db/settings/knownsettings.h"
#include "grid/columns/columnlookup.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "ui/grid/griddropdown.h"

using namespace Qt::StringLiterals;

void SetupListGrid(GridControl& grid, const QString& captions) {
    grid.SetColumnHeaders(true);
    grid.SetRowHeight(DefaultOfSetting(u"GridRowHeight"_s).toInt());
    grid.SetMarqueeStyle(GridControl::RowMarquee);
    const QStringList names = captions.isEmpty() ? QStringList() : captions.split(u'|');
    for (int i = 0; i < grid.ColumnCount(); ++i) {
        grid.Columns(i).SetAllowSizing(true);
        if (i < names.size())
            grid.Columns(i).SetCaption(names[i]);
    }
}

void AddGridRow(GridControl& grid) {
    SetFocusSafe(&grid);
    if (!grid.GoToNewLine())
        return;
    const GridColumn* table = FindFieldColumn(grid, u"Table"_s);
    const GridColumn* field = table ? table : FindFieldColumn(grid, u"Field"_s);
    grid.SetCol(field && field->Visible() ? field->ColIndex() : GetFirstEditableColumnIndex(grid));
    grid.StartRow();
    grid.SetEditActive(true);
}

void DeleteGridRecords(GridControl& grid) {
    QList<QVariant> marked = grid.SelBookmarks();
    if (marked.isEmpty())
        marked = {grid.Bookmark()};
    for (const QVariant& row : std::as_const(marked)) {
        if (grid.Bookmark() == row || grid.SetBookmark(row))
            grid.DeleteRow();
    }
    grid.SetSelBookmarks({});
}

void ClearListGrid(GridControl& grid) {
    grid.DiscardRow();
    Recordset& rows = *grid.DataSource();
    while (rows.RecordCount() > 0) {
        rows.MoveLast();
        rows.Delete();
    }
}

void SetColumnInAllRows(GridControl& grid, const QString& field, const QVariant& value) {
    if (!grid.Update() || grid.DataSource()->RecordCount() == 0)
        return;
    const std::unique_ptr<Recordset> rows = grid.DataSource()->Clone();
    for (rows->MoveFirst(); !rows->Eof(); rows->MoveNext()) {
        rows->Fields(field).SetValue(value);
        rows->Update();
    }
}

void BindDropDownToRecordset(GridColumn& column, GridDropDown& dropDown,
                             std::shared_ptr<Recordset> list) {
    constexpr int firstColumnWidth = 1740;
    constexpr int captionWidth = 3000;
    const QString field = list->Fields(0).Name();
    const QString caption = list->FieldCount() > 1 ? list->Fields(1).Name() : QString();
    dropDown.SetDataSource(nullptr);
    dropDown.List().ClearFields();
    dropDown.SetDataSource(std::move(list));
    dropDown.List().Columns(0).SetWidth(firstColumnWidth);
    if (dropDown.List().ColumnCount() > 1)
        dropDown.List().Columns(1).SetWidth(captionWidth);
    dropDown.List().SetColumnHeaders(false);
    dropDown.SetDataField(field);
    dropDown.SetListField(field);
    dropDown.SetCaptionField(caption);
    column.SetDropDown(&dropDown);
    column.SetDropDownList(true);
    column.SetOpenWhileTyping(true);
    column.SetCompleteWhileTyping(true);
}
