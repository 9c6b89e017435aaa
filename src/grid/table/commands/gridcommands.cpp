/*
 * Turns toolbar clicks, calls by key and keyboard shortcuts into commands on a grid. Built-in
 * buttons are looked up in a constant table: an entry either has a function or stands for a
 * separate window. A button that the table doesn't know is a user's own and runs the command kept
 * in its tags. Keys and code that press a button go through the same routine as a click, which
 * checks availability and saves the pending row first. A check button must already have its new
 * state when that routine starts.
 */
#include "grid/table/commands/gridcommands.h"

#include "data/backend.h"
#include "db/cdb.h"
#include "db/queries/typedquery.h"
#include "grid/filters/filterbar.h"
#include "grid/gridhost.h"
#include "grid/gridwindow.h"
#include "grid/table/commands/gridprinting.h"
#include "grid/table/commands/rowcommands.h"
#include "grid/table/mygrid.h"
#include "grid/toolbar/gridtoolbar.h"
#include "grid/tree/treepane.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/tags.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <QAction>
#include <QToolBar>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Commands on the filters show them first.

void ShowFilters(MyGrid& grid, bool show) {
    // Showing the filters closes the SQL text first; hiding them leaves it as it is.
    if (show && grid.SqlVisible())
        grid.SetSqlVisible(false);
    grid.SetFilterBarVisible(show);
}

void AddFilter(MyGrid& grid, bool) {
    // Pressing the button, instead of calling SetFilterBarVisible, keeps its check mark in step
    // with the bar. It does nothing when the button is already pressed.
    PressToolbarButton(grid, u"ShowFilters"_s);
    grid.Filters().AddFilter();
}

void DeleteFilter(MyGrid& grid, bool) {
    PressToolbarButton(grid, u"ShowFilters"_s);
    grid.Filters().DeleteFilters();
}

void DeleteAllFilters(MyGrid& grid, bool) {
    PressToolbarButton(grid, u"ShowFilters"_s);
    grid.Filters().DeleteAllFilters();
}

void LoadFilters(MyGrid& grid, bool) {
    PressToolbarButton(grid, u"ShowFilters"_s);
    grid.Filters().LoadFromFile();
}

void SaveFilters(MyGrid& grid, bool) {
    PressToolbarButton(grid, u"ShowFilters"_s);
    grid.Filters().SaveToFile();
}

// The direction is a template argument because the command table holds plain function pointers,
// and the `pressed` argument says nothing about which of the two buttons was clicked.
template <bool on>
void SwitchFilters(MyGrid& grid, bool) {
    PressToolbarButton(grid, u"ShowFilters"_s);
    grid.Filters().SwitchAll(on);
}

void ShowTree(MyGrid& grid, bool show) {
    // Found out before the tree is hidden. With a branch chosen, hiding the tree widens the table
    // and the rows must be read again; with everything chosen the rows stay the same and no
    // refresh is needed.
    const bool narrowed = !show && !grid.Tree().IsAllChosen();
    grid.SetTreeVisible(show);
    const TableSettings& settings = grid.Table().settings;
    const QString value = show ? u"1"_s : u"0"_s;
    if (grid.ChooseMode())
        settings.SaveOwnValue(u"TreeVisible"_s, value);
    else
        settings.SaveUserValue(u"TreeVisible"_s, value);
    // A tree that nobody sees narrows no table.
    if (narrowed)
        grid.Refresh({.statusText = u"Обновление..."_s, .keepPoz = true, .refreshTree = true});
}

void ShowSql(MyGrid& grid, bool show) {
    grid.SetSqlVisible(show);
    if (show)
        SetFocusSafe(grid.findChild<QWidget*>(u"txtSql"_s));
}

void ReadAnew(MyGrid& grid, bool) {
    const bool isRead =
        grid.Refresh({.statusText = u"Обновление..."_s, .keepPoz = true, .refreshTree = true});
    // The backend is asked only after a successful refresh. When Refresh returns false, the late
    // answer is not taken and stays for a later call.
    if (isRead && CDb::Instance().Con().GetBackend().TakeLateSuccess())
        Messages::Installed().ShowNotice(u"Сервер ответил: предыдущие изменения сохранены"_s, 5);
}

struct GridCommand {
    QStringView key;
    /// `pressed` is the state of a check button. Null when the button opens a `GridWindow`.
    void (*run)(MyGrid& grid, bool pressed) = nullptr;
};

// The keys must match exactly, case included, and the order of entries has no effect while they
// are distinct. A key added here stops being treated as a user's button; without a function, it
// depends on an installed window.
constexpr GridCommand gridCommands[] = {
    {u"Refresh", ReadAnew},

    {u"Add", [](MyGrid& grid, bool) { AddRow(grid); }},
    {u"Edit", [](MyGrid& grid, bool) { EditRow(grid); }},
    {u"Duplicate", [](MyGrid& grid, bool) { DuplicateRow(grid); }},
    {u"Delete", [](MyGrid& grid, bool) { DeleteRows(grid); }},
    {u"DeleteAll", [](MyGrid& grid, bool) { DeleteAllRows(grid); }},

    {u"FilterAdd", AddFilter},
    {u"FilterDelete", DeleteFilter},
    {u"FiltersDelete", DeleteAllFilters},
    {u"FiltersCheck", SwitchFilters<true>},
    {u"FiltersUncheck", SwitchFilters<false>},
    {u"FiltersLoad", LoadFilters},
    {u"FiltersSave", SaveFilters},

    {u"ShowTree", ShowTree},
    {u"ShowFilters", ShowFilters},
    {u"ShowSQL", ShowSql},
    {u"Find"},
    {u"Print", [](MyGrid& grid, bool) { PrintGrid(grid); }},
    {u"Preview", [](MyGrid& grid, bool) { PreviewGrid(grid); }},

    {u"ExportToWord"},
    {u"ExportToExcel"},
    {u"NewWordDoc"},
    {u"NewExcelDoc"},
    {u"ExportToCsv"},
    {u"ExportToHtml"},
    {u"DocumentsPacket"},
    {u"Chart"},

    {u"FieldAdd"},
    {u"FieldDelete"},
    {u"FieldProp"},
    {u"TableProp"},
    {u"SetFields"},
    {u"Triggers"},

    {u"MoveFirst", [](MyGrid& grid, bool) { grid.MoveFirst(); }},
    {u"MovePrevious", [](MyGrid& grid, bool) { grid.MovePrevious(); }},
    {u"MoveNext", [](MyGrid& grid, bool) { grid.MoveNext(); }},
    {u"MoveLast", [](MyGrid& grid, bool) { grid.MoveLast(); }},
};

/// Nothing: the button is a user's own.
const GridCommand* FindCommand(const QAction& button) {
    const auto* found =
        std::ranges::find(gridCommands, CommandKeyOf(button.objectName()), &GridCommand::key);
    return found == std::end(gridCommands) ? nullptr : found;
}

// An empty command gets this far only for keys that begin with "UDB", because CanRunToolbarButton
// refuses the others.
void RunUserButton(MyGrid& grid, const QAction& button) {
    const QString command = GetTagValue(&button, u"Command"_s);
    if (command.isEmpty())
        Messages::Installed().ShowMessage(
            u"Для данной кнопки не определена команда! Войдите в настройки панели инструментов и "
            u"задайте команду."_s,
            Messages::Icon::Critical);
    else
        GridHost::Installed().RunCommand(command, GetTagValue(&button, u"Parameter"_s), grid);
}

}  // namespace

// Takes a bare key, not an object name. "Print" gives false because it has a function, and an
// unknown key gives false too; "Find" gives true while no window is installed for it.
bool LacksGridWindow(const QString& key) {
    const auto* command = std::ranges::find(gridCommands, key, &GridCommand::key);
    return command != std::end(gridCommands) && !command->run && !HasGridWindow(key);
}

bool CanRunToolbarButton(const QAction& button) {
    const QString key = CommandKeyOf(button.objectName());
    // Among commands with a function, ShowSQL alone needs a right, that of typing queries. The
    // others with a function can always run.
    if (const GridCommand* command = FindCommand(button))
        return command->run ? key != u"ShowSQL" || MayTypeQueries() : HasGridWindow(key);
    const QString command = GetTagValue(&button, u"Command"_s);
    // A new button of the user's tells that it has no command yet; others are of former versions.
    return command.isEmpty() ? key.startsWith(u"UDB")
                             : GridHost::Installed().CanRunCommand(command);
}

void RunToolbarButton(MyGrid& grid, QAction& button) {
    if (!button.isEnabled())
        return;
    // Focus moves before the command runs, so that a command such as ShowSql can still take it
    // elsewhere.
    SetFocusSafe(grid.ChooseMode() ? grid.findChild<QWidget*>(u"txtQuickSearch"_s)
                                   : &grid.MainGrid());
    const QString key = CommandKeyOf(button.objectName());
    // Availability is tested first, so a refused button doesn't save the pending row. Delete skips
    // the saving: a row that can't be saved must not block its own deletion.
    if (!CanRunToolbarButton(button) || (key != u"Delete" && !grid.CommitPending())) {
        // The click has changed it already.
        if (button.isCheckable())
            button.toggle();
        return;
    }
    const GridCommand* command = FindCommand(button);
    if (!command)
        RunUserButton(grid, button);
    else if (command->run)
        command->run(grid, button.isChecked());
    else
        OpenGridWindow(key, GridWindowCall::AtCurrentColumn(grid, grid.MainGrid()));
}

void RunToolbarButton(MyGrid& grid, const QString& key) {
    // The search is by the full object name, not by what CommandKeyOf makes of it.
    auto* button = grid.MainToolbar().findChild<QAction*>(key);
    if (!button || !button->isEnabled())
        return;
    // Imitates a click, which changes the state before the command runs. If the command is
    // refused, the other overload toggles the button back.
    if (button->isCheckable())
        button->toggle();
    RunToolbarButton(grid, *button);
}

void PressToolbarButton(MyGrid& grid, const QString& key) {
    const auto* button = grid.MainToolbar().findChild<QAction*>(key);
    // An unpressed ShowFilters is toggled and its command gets true; a pressed one is left alone,
    // so repeated calls never hide the filters.
    if (button && !button->isChecked())
        RunToolbarButton(grid, key);
}

// Keys.

namespace {

/// Each part on a line of its own.
QString InLines(QString sql) {
    // "SELECT a FROM t WHERE b" becomes three lines. Only capitals with a single space on both
    // sides match, and the words are also split inside subqueries and quoted text.
    for (const QString& word : {u"FROM"_s, u"WHERE"_s, u"ORDER BY"_s})
        sql.replace(u' ' + word + u' ', u"\n"_s + word + u' ');
    return sql;
}

void ShowSubTableSql(const MyGrid& grid) {
    const GridControl* rows = grid.GetCurrentSubGrid();
    if (rows && rows->DataSource())
        Messages::Installed().ShowMessage(
            InLines(rows->DataSource()->Source()), Messages::Icon::Information,
            u"SQL запрос таблицы "_s + QuoteValue(grid.GetGridCaption(*rows), u'"'));
}

void ShowSqlOfFocus(MyGrid& grid) {
    const auto* button = grid.MainToolbar().findChild<QAction*>(u"ShowSQL"_s);
    // The button's state and the right to type queries also govern the text of a sub-table,
    // although the button itself isn't pressed for it.
    if (!button || !button->isEnabled() || !CanRunToolbarButton(*button))
        return;
    const QString focused = grid.ActiveControlName();
    if (focused == u"grdSub" || focused == u"tbsSub")
        ShowSubTableSql(grid);
    else
        PressToolbarButton(grid, u"ShowSQL"_s);
}

/// False for a key that the grid has no use for.
bool RunOwnKey(MyGrid& grid, const QKeyEvent& event, const QString& name) {
    // F5 and F11 are compared without modifiers, so Ctrl+F5 refreshes as well.
    if (event.key() == Qt::Key_F5)
        RunToolbarButton(grid, u"Refresh"_s);
    else if (event.key() == Qt::Key_F11)
        ShowSqlOfFocus(grid);
    else if (name != u"Ctrl+F")
        return false;
    else if (grid.ActiveControlName() != u"grdSub")
        RunToolbarButton(grid, u"Find"_s);
    else if (GridControl* subGrid = grid.GetCurrentSubGrid())
        OpenGridWindow(u"Find"_s, GridWindowCall::AtCurrentColumn(grid, *subGrid));
    // Ctrl+F counts as used even if there is no current sub-table to search.
    return true;
}

bool RunHotKey(MyGrid& grid, const QString& name) {
    // The first match in toolbar order wins. The name is never empty here, as RunGridKey returns
    // earlier in that case.
    for (QAction* button : grid.MainToolbar().actions()) {
        if (!button->isVisible() || !button->isEnabled() ||
            GetTagValue(button, u"HotKey"_s) != name)
            continue;
        // Going by name toggles a check button before it runs. The key counts as handled even if
        // the command is then refused.
        RunToolbarButton(grid, button->objectName());
        return true;
    }
    return false;
}

}  // namespace

bool RunGridKey(MyGrid& grid, const QKeyEvent& event) {
    const QString name = HotKeyName(event);
    if (name.isEmpty())
        return false;
    // Everywhere else a button of the user's may have the same key.
    const bool isTaken = name == u"Ctrl+F" && grid.ActiveControlName() != u"grdSub";
    // Runs after `isTaken` is worked out, because the command may move the focus. The grid's own
    // use of a key comes first, and a button with the same key runs as well: F5 refreshes, then
    // runs a button whose hot key is F5. Ctrl+F outside a sub-table goes to Find alone.
    const bool isOwn = RunOwnKey(grid, event, name);
    return (!isTaken && RunHotKey(grid, name)) || isOwn;
}
