#include "grid/table/commands/showrecord.h"

#include "db/rows/navigation.h"
#include "db/tables/tables.h"
#include "grid/gridhost.h"
#include "grid/table/frmtable.h"
#include "grid/table/mygrid.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

void GoToRecord(MyGrid& grid, qint64 id) {
    const QString key = QString::number(id);
    SetFocusSafe(&grid.MainGrid());
    // The record may be newer than the rows that the grid has read.
    if (!grid.GoToRecord(key) && grid.Refresh({.keepPoz = true}) && !grid.GoToRecord(key))
        Messages::Installed().ShowNotice(
            u"Запись (ID=%1) не показана: возможно, её скрывает фильтр или ветка дерева"_s.arg(key),
            4);
}

/// Prefers the tab of the table itself to that of another view of its records.
MyGrid* FindTabGrid(const QString& table) {
    const QString baseTable = GetBaseTable(table);
    MyGrid* related = nullptr;
    for (const TabGrid& tab : GridHost::Installed().TabGrids()) {
        if (tab.grid->DbTable() == table)
            return tab.grid;
        if (!related && GetBaseTable(tab.grid->DbTable()) == baseTable)
            related = tab.grid;
    }
    return related;
}

}  // namespace

bool ShowsRecord(const MyGrid& grid, qint64 id) {
    const std::shared_ptr<Recordset> rows = grid.MainRecordset();
    return !grid.IsClosed() && rows && grid.KeyField() == u"ID" &&
           FindRecordByKey(rows->Clone().get(), grid.KeyField(), id);
}

void ShowRecordOnTab(MyGrid& grid, qint64 id) {
    if (GridHost::Installed().SelectTab(grid))
        GoToRecord(grid, id);
}

void ShowRecordInMainWindow(const QString& table, qint64 id) {
    // Behind a modal window the tabs are out of the user's reach.
    if (MyGrid* grid = QApplication::activeModalWidget() ? nullptr : FindTabGrid(table))
        ShowRecordOnTab(*grid, id);
    else if (const frmTable* window = OpenTableWindow({.dbTable = table}))
        GoToRecord(window->Grid(), id);
}
