#pragma once

#include <QString>

class GridColumn;
class GridControl;

/// Shows or hides a column. One that the user may not see stays hidden.
void SetColumnVisible(GridColumn& column, bool visible);
/// Returns whether `SetColumnPermission` has found that the user may not see the column.
bool IsColumnForbidden(const GridColumn& column);
/// Applies the signed-in user's permission to a field's column: "NO" hides it regardless of
/// `visible`, and "RO" locks it.
void SetColumnPermission(GridControl& grid, const QString& field, bool visible);

/// Makes a grid without rows show one blank column across its whole width.
void PrepareUnboundGrid(GridControl& grid);
/// Stretches the last visible column to the right edge if it holds free text. With
/// `showFirstColumn` the grid also scrolls back to its first column.
void SetExtendRightColumn(GridControl& grid, bool showFirstColumn);
