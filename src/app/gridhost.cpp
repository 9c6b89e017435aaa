/*
 * Connects tables with the main window: commands are passed on to the global command functions,
 * and tabs are read from and switched in `sstMain`.
 */
#include "app/gridhost.h"

#include "app/frmmain.h"
#include "app/tabs.h"
#include "commands/commandtable.h"
#include "grid/table/mygrid.h"
#include "ui/controls/maintabs.h"

// The `::` is needed: without it the method would find its own name instead of the global
// function.
bool ProgramGridHost::CanRunCommand(const QString& name) const {
    return ::CanRunCommand(name);
}

void ProgramGridHost::RunCommand(const QString& name, const QString& parameter, MyGrid& grid) {
    ::RunCommand(name, {.parameter = parameter, .grid = &grid});
}

QList<TabGrid> ProgramGridHost::TabGrids() const {
    const MainTabs& tabs = *MainWindow().sstMain;
    QList<TabGrid> grids;
    for (int tab = 0; tab < tabs.count(); ++tab) {
        // Skips tabs without a table as well as hidden and disabled ones, which the user could not
        // select either.
        if (MyGrid* grid = GetTabGrid(tab);
            grid && tabs.isTabVisible(tab) && tabs.isTabEnabled(tab))
            grids += {grid, tabs.tabText(tab)};
    }
    return grids;
}

bool ProgramGridHost::SelectTab(const MyGrid& grid) {
    MainTabs& tabs = *MainWindow().sstMain;
    tabs.SetTab(grid.MainTab());
    MainWindow().activateWindow();
    // Compares afterwards instead of assuming that the switch took place.
    return tabs.Tab() == grid.MainTab();
}
