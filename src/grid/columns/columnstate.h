#pragma once

#include <QString>

class GridColumn;
class GridControl;

/// Shows or hides a column for the user. What he may not see stays hidden.
void SetColumnVisible(GridColumn& column, bool visible);
/// What the user may not see, as `SetColumnPermission` has found.
bool IsColumnForbidden(const GridColumn& column);
/// Applies the signed-in user's permission: "NO" hides the column whatever is wanted, "RO" locks
/// it.
void SetColumnPermission(GridControl& grid, const QString& field, bool visible);

/// A grid that has no columns yet shows one blank column across its whole width.
void PrepareUnboundGrid(GridControl& grid);
/// A text at the right edge takes what room there is; numbers, dates and lists don't.
/// `showFirstColumn`: scrolls back to it.
void SetExtendRightColumn(GridControl& grid, bool showFirstColumn);
