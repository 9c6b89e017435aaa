/*
 * Refreshes open grids after a table's properties were stored. It first closes the sub-tables in
 * all tabs, then applies the settings to matching tab grids and table windows, and finally has the
 * host open its current grid.
 */
#include "designer/tables/showproperties.h"

#include "db/host.h"
#include "db/tables/tables.h"
#include "grid/gridhost.h"
#include "grid/table/frmtable.h"
#include "grid/table/mygrid.h"
#include "ui/windows/loadedwindows.h"

using namespace Qt::StringLiterals;

namespace {

/// Each grid makes its sub-tables anew from the settings when it next follows its current record.
void CloseSubTablesOfAllTabs() {
    for (const TabGrid& tab : GridHost::Installed().TabGrids())
        tab.grid->CloseSubTables(u"*"_s);
}

// A table and its pair count as one, so storing under either name refreshes both.
bool Shows(const MyGrid& grid, const QString& table) {
    return grid.DbTable() == table || grid.DbTable() == PairName(table);
}

}  // namespace

void ShowTableProperties(const QString& table) {
    CloseSubTablesOfAllTabs();
    for (const TabGrid& tab : GridHost::Installed().TabGrids()) {
        if (Shows(*tab.grid, table))
            tab.grid->ApplySettings();
    }
    for (AppWindow* loaded : LoadedWindows()) {
        auto* window = qobject_cast<frmTable*>(loaded);
        if (!window || !Shows(window->Grid(), table))
            continue;
        window->Grid().ApplySettings();
        // Comes after ApplySettings, so that the window does not take the caption from before it.
        window->SetTableCaption(window->Grid().TableCaption());
    }
    Host::Installed().OpenCurrentGrid();
}
