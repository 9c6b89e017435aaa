#pragma once

#include "grid/gridwindow.h"
#include "ui/menus/popupmenu.h"

// Items that several menus of a table share. Each saves a pending row before it opens its window,
// and none is added while the window is not installed.

/// Adds an item that opens the grid window whose key is the item's id.
void AddWindowItem(PopupMenu& menu, PopupItem item, const GridWindowCall& call);
/// Adds an item that opens the properties of the table that `call.grid` shows. A sub-table is
/// opened in a window of its own first, because the dialog works on a main grid.
void AddTablePropertiesItem(PopupMenu& menu, PopupItem item, const GridWindowCall& call);
/// Adds "FieldDelete" and "FieldProp" for `call.field`.
void AddFieldItems(PopupMenu& menu, const GridWindowCall& call, const QString& caption);
