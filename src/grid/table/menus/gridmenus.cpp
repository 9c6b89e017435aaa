/*
 * Builds the pop-up menus around a table and binds them to the widgets that ask for them. Grids go
 * through ShowMenuAt, which picks the menu by the place under the pointer, while the filter bar,
 * the tree and the two tab strips each have one fixed menu, made by the function given to
 * ConnectMenu. A menu is built anew for each request, so its items reflect the state at that
 * moment. Items hold references to the owner or the grid, which must still exist when an item
 * runs.
 */
#include "grid/table/menus/gridmenus.h"

#include "db/users/rights.h"
#include "grid/columns/layoutstore.h"
#include "grid/filters/filterbar.h"
#include "grid/menus/columnitems.h"
#include "grid/menus/quickload.h"
#include "grid/panes/picturespane.h"
#include "grid/table/commands/treeconfig.h"
#include "grid/table/menus/menuitems.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablespane.h"
#include "grid/toolbar/gridtoolbar.h"
#include "grid/tree/treepane.h"
#include "ui/controls/tabstrip.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/twips.h"

using namespace Qt::StringLiterals;

namespace {

/// Makes the row under the pointer current, which a click on its selector has not done yet.
bool GoToRowAt(GridControl& grid, QPoint twips) {
    // A negative row means that the pointer is not on one. A row that is current already is not
    // set again. When SetRow fails, the caller shows no menu, since its items would act on another
    // record.
    const int row = grid.RowAt(twips.y());
    return row >= 0 && (row == grid.Row() || grid.SetRow(row));
}

PopupMenu MakeMenuAt(MyGrid& owner, GridControl& grid, QPoint twips) {
    // The columns of a typed query are not the table's, and their layout is not stored.
    const bool isOfTable = &grid != &owner.MainGrid() || owner.ShowsOwnColumns();
    switch (grid.PointAt(twips)) {
        case GridControl::Place::Header:
            return isOfTable ? MakeHeadingMenu(owner, grid.Columns(grid.ColAt(twips.x())))
                             : PopupMenu();
        case GridControl::Place::Footer:
            return MakeTotalsMenu(owner, grid);
        default:
            // The record menu reads the current row while it is built, so the row has to change
            // first.
            return GoToRowAt(grid, twips) ? MakeRecordMenu(owner, grid) : PopupMenu();
    }
}

void ShowMenuAt(MyGrid& owner, GridControl& grid, QPoint point) {
    if (owner.IsClosed() || !grid.DataSource())
        return;
    SetFocusSafe(&grid);
    // The hit tests of the grid take twips, whereas the event and the position of the menu are in
    // pixels.
    MakeMenuAt(owner, grid, point * TwipsPerPixel).Show(grid, grid.mapToGlobal(point));
}

void ConnectMenu(MyGrid& owner, QWidget& control, PopupMenu (*make)(MyGrid&)) {
    // The captured references outlast this call: the owner is the context of the connection and
    // the control its sender, so destroying either of them ends the connection.
    const auto show = [&, make](QPoint point) {
        if (!owner.IsClosed())
            make(owner).Show(owner, control.mapToGlobal(point));
    };
    // Qt emits this signal only for a widget whose context menu policy is Qt::CustomContextMenu.
    QObject::connect(&control, &QWidget::customContextMenuRequested, &owner, show);
}

}  // namespace

PopupMenu MakeTotalsMenu(MyGrid& owner, GridControl& grid) {
    PopupMenu menu;
    AddTablePropertiesItem(menu, {.id = u"Totals"_s, .caption = u"Настройка итогов полей..."_s},
                           {.owner = owner, .grid = grid, .page = u"grdTotals"_s});
    return menu;
}

PopupMenu MakeFilterBarMenu(MyGrid& owner) {
    GridControl& grid = owner.Filters().Grid();
    PopupMenu menu;
    AddColumnItems(menu, grid,
                   {.without = u"ID"_s, .changed = [&grid] { SaveGridColVisible(grid); }});
    // These work while their toolbar buttons are hidden too, unless those are switched off.
    const auto add = [&](const QString& key, const QString& caption, void (*command)(FilterBar&)) {
        // A pending row is saved first; when that fails, the filters stay as they are.
        const auto run = [&owner, command] {
            if (owner.CommitPending())
                command(owner.Filters());
        };
        // Only the text "0" disables the item; an empty answer leaves it usable.
        menu.Add(
            {key, caption, run, GetToolbarButtonEnabled(owner.ToolbarFullString(), key) != u"0"});
    };
    menu.AddSeparator();
    // The helper takes a plain function pointer, so these lambdas cannot capture anything and get
    // the bar as their argument.
    add(u"FiltersCheck"_s, u"Включить все фильтры"_s, [](FilterBar& bar) { bar.SwitchAll(true); });
    add(u"FiltersUncheck"_s, u"Выключить все фильтры"_s,
        [](FilterBar& bar) { bar.SwitchAll(false); });
    menu.AddSeparator();
    add(u"FiltersLoad"_s, u"Загрузить фильтры из файла..."_s,
        [](FilterBar& bar) { bar.LoadFromFile(); });
    add(u"FiltersSave"_s, u"Сохранить фильтры в файле..."_s,
        [](FilterBar& bar) { bar.SaveToFile(); });
    return menu;
}

PopupMenu MakeTreeMenu(MyGrid& owner) {
    PopupMenu menu;
    AddTablePropertiesItem(menu, {.id = u"Tree"_s, .caption = u"Настройка дерева..."_s},
                           {.owner = owner, .grid = owner.MainGrid(), .page = u"grdTree"_s});
    menu.Add({.id = u"LoadTreeConfig"_s,
              .caption = u"Загрузить настройку дерева..."_s,
              .run = [&owner] { LoadTreeConfig(owner); },
              .enabled = !IsGuest()});
    // The key starts with the name of the table, so different tables do not share a list.
    AddQuickLoadItems(menu, owner.DbTable() + u".LastTreeConfigs"_s,
                      [&owner](const QString& path) { LoadTreeConfig(owner, path); });
    return menu;
}

PopupMenu MakeSubTablesMenu(MyGrid& owner) {
    PopupMenu menu;
    AddTablePropertiesItem(menu,
                           {.id = u"SubTables"_s, .caption = u"Настройка подчиненных таблиц..."_s},
                           {.owner = owner, .grid = owner.MainGrid(), .page = u"grdSubTables"_s});
    return menu;
}

PopupMenu MakePictureTabsMenu(MyGrid& owner) {
    PopupMenu menu;
    // The object name of a tab serves as the name of its field. Without a selected tab the menu
    // stays empty.
    if (const StripTab* tab = owner.Pictures().Tabs().Selected())
        AddFieldItems(menu, {owner, owner.MainGrid(), tab->objectName()}, tab->Caption());
    return menu;
}

void ConnectGridMenus(MyGrid& owner) {
    QObject::connect(&owner.MainGrid(), &QWidget::customContextMenuRequested, &owner,
                     [&owner](QPoint point) { ShowMenuAt(owner, owner.MainGrid(), point); });
    QObject::connect(&owner.SubTablesBelow(), &SubTablesPane::MenuWanted, &owner,
                     [&owner](GridControl& grid, QPoint point) { ShowMenuAt(owner, grid, point); });
    ConnectMenu(owner, owner.Filters().Grid(), MakeFilterBarMenu);
    ConnectMenu(owner, owner.Tree(), MakeTreeMenu);
    ConnectMenu(owner, owner.SubTablesBelow().Tabs(), MakeSubTablesMenu);
    ConnectMenu(owner, owner.Pictures().Tabs(), MakePictureTabsMenu);
}
