#pragma once

#include "ui/menus/popupmenu.h"

class GridColumn;
class GridControl;
class MyGrid;

// The pop-up menus of a table on screen. `grid` is the main grid of `owner` or one of its
// sub-tables. An item that opens a `GridWindow` is left out until that window is installed; these
// are "FieldAdd", "FieldDelete", "FieldProp", "MakeSequential", "SetFields", "TableProp" and
// "CopyUserSettings".

/// Returns the menu of a column's heading.
PopupMenu MakeHeadingMenu(MyGrid& owner, GridColumn& column);
/// Returns the menu of the current cell. It is empty while the row holds unsaved changes.
PopupMenu MakeRecordMenu(MyGrid& owner, GridControl& grid);
PopupMenu MakeTotalsMenu(MyGrid& owner, GridControl& grid);
PopupMenu MakeFilterBarMenu(MyGrid& owner);
PopupMenu MakeTreeMenu(MyGrid& owner);
PopupMenu MakeSubTablesMenu(MyGrid& owner);
/// Returns the menu of the picture tabs, which is about the field of the selected one.
PopupMenu MakePictureTabsMenu(MyGrid& owner);

/// Makes the right mouse button and the menu key show these menus. The grid calls it once.
void ConnectGridMenus(MyGrid& owner);
