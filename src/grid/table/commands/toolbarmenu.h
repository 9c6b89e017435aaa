#pragma once

#include "ui/menus/popupmenu.h"

class MyGrid;

/// Returns the menu of the grid's toolbar: a check item for each button, whose id is the button's
/// key, then "AddButton" and "ToolbarSetting", which open the grid windows of these names. It is
/// empty while the grid is closed.
PopupMenu MakeToolbarMenu(MyGrid& grid);

/// Applies the stored toolbars to all open grids.
void RebuildAllToolbars();
