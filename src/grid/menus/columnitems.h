#pragma once

#include "ui/menus/popupmenu.h"

class GridControl;

/// Describes the items with which the user shows and hides the columns of a grid.
struct ColumnItems {
    /// A field whose column gets no item.
    QString without = {};
    bool enabled = true;
    /// Stores the layout after a column was shown or hidden.
    std::function<void()> changed = {};
};

/// Adds a check item for each column in their order on screen. Its id is "Column." and the field.
/// The last visible column can't be hidden. Adds nothing when the user has switched off the
/// setting "ShowFieldsInContextMenu" of the grid's table.
void AddColumnItems(PopupMenu& menu, GridControl& grid, const ColumnItems& items);
/// Returns whether the column items would push the commands of a menu off the screen.
bool HasManyColumns(const GridControl& grid);

/// Shows a menu of nothing but the column items when a heading of the grid is right-clicked. The
/// lists of dialogs call it once.
void OfferColumnMenu(GridControl& grid, const ColumnItems& items = {});
