#include "grid/table/commands/shownrecords.h"

#include "db/rows/navigation.h"
#include "db/tables/keyfield.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablepage.h"
#include "grid/toolbar/gridtoolbar.h"
#include "util/values/compare.h"

using namespace Qt::StringLiterals;

ShownField ShownField::Of(const GridControl& grid, const QString& dataField) {
    Recordset& rows = *grid.DataSource();
    const SubTablePage* page = SubTablePage::Of(grid);
    const QString linkTable = page ? page->LinkTable() : QString();
    const Jet::ResultColumn column = rows.Fields(dataField).Column();
    if (!linkTable.isEmpty() && Values::SameText(column.table, linkTable))
        return {linkTable, column.field, rows.FieldIndex(linkTable + u'.' + KeyFieldOf(linkTable))};

    // Where the link table has a field of the same name, the column is called "table.field".
    const QString table = grid.Table().name;
    const QString key = KeyFieldOf(table);
    const int qualifiedKey = linkTable.isEmpty() ? -1 : rows.FieldIndex(table + u'.' + key);
    return {table, dataField.section(u'.', -1),
            qualifiedKey >= 0 || key.isEmpty() ? qualifiedKey : rows.FieldIndex(key)};
}

bool OffersChanges(const MyGrid& owner, const GridControl& grid) {
    if (const SubTablePage* page = SubTablePage::Of(grid))
        return page->OffersChanges();
    return owner.ShowsOwnRecords() && !owner.IsReadOnlyQuery() &&
           GetToolbarButtonEnabled(owner.ToolbarFullString(), u"Edit"_s) != u"0";
}

void ShowChangedRecords(MyGrid& owner, GridControl& grid) {
    // Formulas and triggers of a sub-table show in the record above, so that is read too.
    const QVariant row = grid.Bookmark();
    const int leftColumn = grid.LeftCol();
    const QPointer<GridControl> subGrid(SubTablePage::Of(grid) ? &grid : nullptr);
    owner.Refresh({.statusText = u"Обновление..."_s,
                   .keepPoz = true,
                   .refreshTree = !subGrid,
                   .keepSaved = true});
    if (!subGrid || !subGrid->DataSource())
        return;
    subGrid->SetBookmark(row);
    if (subGrid->LeftCol() != leftColumn)
        subGrid->SetLeftCol(leftColumn);
}

void ShowNewRecord(MyGrid& owner, GridControl& grid, const QVariant& key) {
    if (SubTablePage::Of(grid)) {
        const QPointer<GridControl> subGrid(&grid);
        ShowChangedRecords(owner, grid);
        if (subGrid)
            FindRecordByKey(grid.DataSource().get(), KeyFieldOf(grid.Table().name), key);
        return;
    }
    const bool isText = key.typeId() == QMetaType::QString;
    owner.Refresh({.statusText = u"Обновление..."_s,
                   .refreshTree = true,
                   .goToId = isText ? 0 : key.toInt(),
                   .keepSaved = true});
    if (isText)
        owner.GoToRecord(key.toString());
}
