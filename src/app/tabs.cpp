/*
 * Keeps the tabs of the main window in line with the tables the user has chosen, and opens,
 * commits and closes the grids on them and in table windows. Tab 0 is the main table and stays;
 * the others follow the order of the chosen list. RefreshTabs rebuilds what differs and ends in
 * ShowTab, which commits pending rows and opens the current grid, so other grids are opened only
 * when their tab is shown. Code that moves or removes tabs sets changingTabs meanwhile, or ShowTab
 * could run in the middle of the change.
 */
#include "app/tabs.h"

#include "app/frmmain.h"
#include "app/program.h"
#include "db/settings/visibletabs.h"
#include "db/tables/tables.h"
#include "grid/table/frmtable.h"
#include "grid/table/mygrid.h"
#include "sql/text/clauses.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/icons.h"
#include "ui/windows/heldinput.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <QElapsedTimer>
#include <QScopedValueRollback>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

MainTabs& Tabs() {
    return *MainWindow().sstMain;
}

QString CaptionOf(const QString& table) {
    return CDb::Instance().GetTableCaption(table, true);
}

/// The tables that have a tab. What the database lacks is told once and forgotten.
QStringList GetTabTables(VisibleTabs& wanted) {
    // While it can't be read, it seems to lack all of them.
    if (!TableExists(u"tblSettings"_s))
        return wanted.others;
    QStringList tables;
    QStringList missing;
    for (const QString& name : wanted.others) {
        const QString pair = PairName(name);
        if (TableExists(name))
            tables += name;
        else if (name.startsWith(u"qdf") && TableExists(pair))
            tables += pair;
        else
            missing += name;
    }
    // A loop of its own, because it removes names from the list that the loop above walks through.
    for (const QString& name : missing) {
        Messages::Installed().ShowMessage(
            u"Таблица "_s + QuoteValue(name) + u" в базе данных не найдена!"_s,
            Messages::Icon::Critical, u"Ошибка создания вкладки"_s);
        wanted.others.removeOne(name);
    }
    if (!missing.isEmpty())
        SaveVisibleTabs(wanted);
    return tables;
}

void CloseTabsFrom(int first) {
    const QScopedValueRollback changing(Program::Instance().changingTabs, true);
    // From the last tab down, as SetTabs cuts the count from the end: with 4 tabs and first 2,
    // tabs 3 and 2 go, and 0 and 1 stay. Each grid is closed before its page is removed.
    for (int tab = Tabs().count() - 1; tab >= first; --tab) {
        if (MyGrid* grid = GetTabGrid(tab))
            grid->CloseGrid();
        Tabs().SetTabs(tab);
    }
}

// Counts the leading tabs that can stay. Tab 0 isn't in the list, so tables[0] belongs to tab 1.
// With tabs main, A, B, C and the list A, C the result is 1: B and C are closed and C is added
// anew.
int CountSame(const QStringList& tables) {
    int same = 0;
    while (same < tables.size() && GetTabGrid(same + 1) &&
           GetTabGrid(same + 1)->DbTable() == tables[same])
        ++same;
    return same;
}

bool IsSomeTabShown() {
    for (int tab = 0; tab < Tabs().count(); ++tab) {
        if (Tabs().isTabVisible(tab))
            return true;
    }
    return false;
}

void TellThatNoTabIsChosen() {
    Messages::Installed().ShowMessage(
        u"Как минимум одна основная вкладка должна быть видима! Войдите в "
        "настройки программы и отметьте как минимум одну вкладку."_s,
        Messages::Icon::Warning);
}

/// A view that was deleted leaves its table behind.
bool IsThere(const QString& table) {
    return TableExists(table) || (table.startsWith(u"qdf") && TableExists(PairName(table)));
}

/// The tab of a table that others have deleted can't be chosen until the table is back. The first
/// one can: its grid tells what is missing.
void EnableTabs() {
    // While it can't be read, it seems to lack all of them.
    if (!TableExists(u"tblSettings"_s))
        return;
    // Disabling the current tab makes Qt select another one, which must not start ShowTab again.
    const QScopedValueRollback changing(Program::Instance().changingTabs, true);
    for (int tab = 1; tab < Tabs().count(); ++tab)
        Tabs().setTabEnabled(tab, IsThere(GetTabGrid(tab)->DbTable()));
}

QList<frmTable*> TableWindows() {
    QList<frmTable*> windows;
    for (AppWindow* window : LoadedWindows()) {
        if (auto* tableWindow = qobject_cast<frmTable*>(window))
            windows += tableWindow;
    }
    return windows;
}

// The position in the list is the number of the tab. Commit relies on that.
QList<MyGrid*> TabGrids() {
    QList<MyGrid*> grids;
    for (int tab = 0; tab < Tabs().count(); ++tab)
        grids += GetTabGrid(tab);
    return grids;
}

/// On the tabs and in table windows.
QList<MyGrid*> AllGrids() {
    QList<MyGrid*> grids = TabGrids();
    for (const frmTable* window : TableWindows())
        grids += &window->Grid();
    return grids;
}

/// False: a row was refused. It is in front of the user, who was told why.
bool Commit(const QList<MyGrid*>& grids) {
    // Commit moves between tabs only to show a row, so ShowTab must stay quiet.
    const QScopedValueRollback changing(Program::Instance().changingTabs, true);
    const int before = Tabs().Tab();
    for (MyGrid* grid : grids) {
        if (!grid->HasPendingEdit())
            continue;
        Tabs().SetTab(int(TabGrids().indexOf(grid)));
        // Brings forward the main window for a tab, or the grid's own window for a table window,
        // so that a refused row is seen.
        grid->window()->activateWindow();
        if (!grid->CommitPending())
            return false;
    }
    // Reached only when every row was saved. After a refusal the tab with the bad row stays in
    // front.
    Tabs().SetTab(before);
    return true;
}

/// Also when its row can't be saved: then the user is told.
void UnloadAnyway(frmTable& window) {
    window.Grid().CloseGrid();
    window.Unload();
}

}  // namespace

// Only sets the tab up; its grid is opened by ShowTab. The names are mgrdMain for the first tab,
// then mgrd1, mgrd2 and so on. The layout makes the grid a child of the page, which is how
// GetTabGrid finds it.
void AddTab(MainTabs& tabs, const QString& table) {
    const int tab = tabs.count();
    tabs.SetTabs(tab + 1);
    auto* grid = new MyGrid;
    grid->setObjectName(tab == 0 ? u"mgrdMain"_s : u"mgrd%1"_s.arg(tab));
    grid->SetDbTable(table);
    auto* rows = new QVBoxLayout(tabs.widget(tab));
    rows->setContentsMargins({});
    rows->addWidget(grid);
}

void RefreshTabs() {
    if (!CDb::Instance().IsOpen())
        return;
    VisibleTabs wanted = RepairVisibleTabs();
    const QStringList tables = GetTabTables(wanted);
    const int before = Tabs().Tab();
    // Tabs before the first difference keep their grids, with the rows already loaded.
    const int same = CountSame(tables);
    CloseTabsFrom(same + 1);
    {
        const QScopedValueRollback changing(Program::Instance().changingTabs, true);
        for (const QString& table : tables.mid(same))
            AddTab(Tabs(), table);
        for (int tab = 0; tab < Tabs().count(); ++tab) {
            const QString caption = CaptionOf(GetTabGrid(tab)->DbTable());
            Tabs().setTabText(tab, caption);
            GetTabGrid(tab)->SetTableCaption(caption);
            // Only the main tab can be hidden by the settings. The others have a tab just because
            // they were chosen.
            Tabs().setTabVisible(tab, tab > 0 || wanted.mainShown);
        }
        if (!IsSomeTabShown()) {
            TellThatNoTabIsChosen();
            Tabs().setTabVisible(0, true);
        }
        // The former tab may be gone or hidden now: with tab 3 before and 2 tabs left, the first
        // one is selected.
        Tabs().SetTab(before < Tabs().count() && Tabs().isTabVisible(before) ? before : 0);
    }
    // Outside the block, as ShowTab returns at once while changingTabs is set.
    ShowTab();
}

// Asks whether a tab for the table exists. The main tab counts even while it is hidden.
bool IsTabVisible(const QString& table) {
    if (!CDb::Instance().IsOpen())
        return false;
    for (int tab = 0; tab < Tabs().count(); ++tab) {
        if (GetTabGrid(tab)->DbTable() == table)
            return true;
    }
    return false;
}

void CloseTable(const QString& table) {
    const auto shows = [&](const MyGrid& grid) {
        // A view and its pair table count as the same, since closing one alone would leave the
        // other in use.
        return grid.DbTable() == table || grid.DbTable() == PairName(table);
    };
    // A window showing the table goes altogether; others lose just their sub tables.
    for (frmTable* window : TableWindows()) {
        if (shows(window->Grid()))
            UnloadAnyway(*window);
        else
            window->Grid().CloseSubTables(u"*"_s);
    }
    // Downwards, because CloseTabsFrom also takes all tabs after the one found: a match on tab 2
    // of 0 to 4 closes 2, 3 and 4. RefreshTabs brings back those still chosen. Tab 0 can't go, so
    // only its grid is closed.
    for (int tab = Tabs().count() - 1; tab >= 0; --tab) {
        MyGrid& grid = *GetTabGrid(tab);
        grid.CloseSubTables(u"*"_s);
        if (shows(grid) && tab > 0)
            CloseTabsFrom(tab);
        else if (shows(grid))
            grid.CloseGrid();
    }
}

bool CommitAllGrids() {
    return Commit(AllGrids());
}

void ShowTab() {
    if (Program::Instance().changingTabs)
        return;
    QElapsedTimer time;
    time.start();
    const ReadBatch batch(CDb::Instance().Con());
    if (CDb::Instance().IsOpen())
        EnableTabs();
    const bool committed = Commit(TabGrids());
    // Read after Commit, which may have stayed on another tab because of a refused row. The icons
    // must mark that one.
    const int current = Tabs().Tab();
    for (int tab = 0; tab < Tabs().count(); ++tab)
        Tabs().setTabIcon(tab, tab == current ? GetIcon(u"MainTab"_s) : QIcon());
    if (!committed || !CDb::Instance().DatabaseIsOpen())
        return;
    MyGrid* grid = GetTabGrid(current);
    // The last tab that showed is closed, until `RefreshTabs` brings one back.
    if (!grid)
        return;
    // A grid that is already enabled keeps its rows and is read again only if something was
    // written.
    if (!grid->Enable())
        grid->OpenGrid();
    else
        grid->RefreshIfWritten();
    // The former tab was still on screen.
    if (time.hasExpired(HeldInput::longEnoughToClick))
        HeldInput::DropClicksAt({grid});
    SetFocusSafe(&grid->MainGrid());
    Messages::Installed().ShowStatus(u"Готово"_s);
}

void SelectNextMainTab() {
    // Wraps around: with 3 tabs, tab 2 is followed by tab 0.
    const int next = Tabs().Tab() + 1;
    Tabs().SetTab(next < Tabs().count() ? next : 0);
}

MyGrid* GetTabGrid(int tab) {
    const QWidget* page = Tabs().widget(tab);
    // Null for a number without a page, so callers may probe past the last tab, as CountSame does.
    return page ? page->findChild<MyGrid*>() : nullptr;
}

MyGrid* GetCurrentGrid() {
    const QList<frmTable*> windows = TableWindows();
    // Any open table window comes before the tabs; of several, the last in the list of loaded
    // windows counts.
    return windows.isEmpty() ? GetTabGrid(Tabs().Tab()) : &windows.last()->Grid();
}

void CloseAllGrids() {
    for (MyGrid* grid : AllGrids())
        grid->CloseGrid();
}

void CloseGridsShowingTable(const QString& table) {
    const QString baseTable = GetBaseTable(table);
    for (MyGrid* grid : AllGrids()) {
        // Also closes a grid whose SQL merely names the table, since its rows depend on it too.
        if (GetBaseTable(grid->DbTable()) == baseTable ||
            GetSqlTableNames(grid->ViewSql()).contains(baseTable, Qt::CaseInsensitive)) {
            grid->CloseGrid();
            continue;
        }
        // The names are gathered first, because closing sub tables may change the list of sub
        // grids.
        QStringList subTables;
        for (const GridControl* subGrid : grid->SubGrids())
            subTables += subGrid->Table().name;
        for (const QString& subTable : subTables) {
            if (GetBaseTable(subTable) == baseTable)
                grid->CloseSubTables(subTable);
        }
    }
}

void UnloadTableWindows() {
    // Walks a list made beforehand, so unloading a window doesn't disturb the loop.
    for (frmTable* window : TableWindows())
        UnloadAnyway(*window);
}

void ReopenAllGrids() {
    for (MyGrid* grid : AllGrids()) {
        // Grids still open only get the current row's handling. A closed grid on a tab that isn't
        // shown is left for ShowTab.
        if (grid->Enable())
            grid->RowColChange();
        else if (grid->isVisibleTo(grid->window()))
            grid->OpenGrid();
    }
}

// Searches the current grid first, then the main views of all tabs, and only then their sub
// tables, so a table with a tab of its own is preferred to its appearance beneath another.
RecordView* GetGridByDbTable(const QString& table) {
    QList<RecordView*> views;
    if (const MyGrid* current = GetCurrentGrid())
        views = current->Views();
    // The rows between two tables show on the side of either.
    const QStringList linked{table, table.section(u'_', 0, 0), table.section(u'_', 1)};
    for (RecordView* view : views) {
        if (view == views.first() ? view->DbTable() == table : linked.contains(view->DbTable()))
            return view;
    }
    QList<RecordView*> subTables;
    for (int tab = 0; tab < Tabs().count(); ++tab) {
        views = GetTabGrid(tab)->Views();
        if (!views.isEmpty() && views.first()->DbTable() == table)
            return views.first();
        subTables += views.mid(1);
    }
    const auto found = std::ranges::find_if(
        subTables, [&](const RecordView* view) { return view->DbTable() == table; });
    return found == subTables.end() ? nullptr : *found;
}

RecordView* GetGridByField(const MyGrid& grid, const QString& fieldOrCaption) {
    for (RecordView* view : grid.Views()) {
        // Name and caption are tried on one view before the next, so a caption in the first view
        // wins over a field name in the second.
        if (view->FindField(fieldOrCaption) || view->FindFieldByCaption(fieldOrCaption))
            return view;
    }
    return nullptr;
}
