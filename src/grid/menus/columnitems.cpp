/*
 * Builds the menu items that show and hide the columns of a grid, and a heading menu made of
 * nothing else. `AddColumnItems` notes the state of a column in its item; choosing the item runs
 * `ShowColumn`, which applies the opposite state, and then the caller's `changed`.
 */
#include "grid/menus/columnitems.h"

#include "db/settings/tablesettings.h"
#include "db/users/rights.h"
#include "grid/cells/visibilityrules.h"
#include "grid/columns/columnlookup.h"
#include "grid/columns/columnstate.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/twips.h"

#include <QScreen>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The filter bar names the table too, but its columns are not the table's fields.
bool ListsColumns(const GridControl& grid) {
    const QString table = grid.Table().name;
    return table.isEmpty() || grid.objectName() == u"grdFilters" ||
           IsOnForUser(table + u".ShowFieldsInContextMenu"_s);
}

// Looks the column up by its field when the item runs, and gives up if it is gone. An open cell
// editor has to close first; when the grid refuses that, the column stays as it was.
void ShowColumn(GridControl& grid, const QString& field, bool show) {
    GridColumn* column = FindFieldColumn(grid, field);
    if (!column || (grid.EditActive() && !grid.SetEditActive(false)))
        return;
    SetColumnVisibleByUser(*column, show);
    // Asked for after the change, so a column just hidden is no longer a candidate when the
    // current cell has to leave it.
    GridColumn& first = GetFirstVisibleColumn(grid);
    if (!show && grid.Col() == column->ColIndex())
        grid.SetCol(first.ColIndex());
    SetExtendRightColumn(grid, column == &first);
}

}  // namespace

void AddColumnItems(PopupMenu& menu, GridControl& grid, const ColumnItems& items) {
    if (!grid.HasDataColumns() || !ListsColumns(grid))
        return;
    const QList<GridColumn*> columns = grid.ColumnsInOrder();
    // Disables the item of the only visible column; the items of hidden columns don't depend on
    // it.
    const bool isOneLeft = std::ranges::count_if(columns, &GridColumn::Visible) == 1;
    for (const GridColumn* column : columns) {
        const QString field = column->DataField();
        if (field == items.without)
            continue;
        const bool isShown = column->Visible();
        // Holds copies of the field, the state and the callback, but only a reference to the grid,
        // which must outlive the menu.
        const auto toggle = [=, &grid, changed = items.changed] {
            ShowColumn(grid, field, !isShown);
            if (changed)
                changed();
        };
        menu.Add({.id = u"Column."_s + field,
                  .caption = column->Caption().simplified(),
                  .run = toggle,
                  .enabled = items.enabled && !IsGuest() && !IsColumnForbidden(*column) &&
                             !(isShown && isOneLeft),
                  .checked = isShown});
    }
}

bool HasManyColumns(const GridControl& grid) {
    const int height = grid.screen()->size().height();
    // A screen height of 900 gives a limit of 45: 45 columns still fit, 46 are too many.
    const int limit = height >= 1024 ? 50 : height >= 864 ? 45 : 40;
    return height >= 768 && grid.ColumnCount() > limit;
}

void OfferColumnMenu(GridControl& grid, const ColumnItems& items) {
    // The lambda copies `items`, so the default argument may end with the call. Each call connects
    // once more, and a second one would open a second menu.
    QObject::connect(&grid, &QWidget::customContextMenuRequested, &grid, [=, &grid](QPoint point) {
        if (grid.PointAt(point * TwipsPerPixel) != GridControl::Place::Header)
            return;
        PopupMenu menu;
        AddColumnItems(menu, grid, items);
        menu.Show(grid, grid.mapToGlobal(point));
    });
}
