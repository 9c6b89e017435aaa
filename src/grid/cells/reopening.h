#pragma once

#include <QString>

class GridControl;

// These replace or reload the rows of a grid. A pending row is saved first; if it is refused, they
// show why, leave it in edit and return false.

/// Shows the rows of a query. `keepPlace` keeps the current record, screen line and column. If the
/// query also fails without its sort, the grid is closed and the reason is in
/// `CurrentError::Last()`.
bool ReopenRecordset(GridControl& grid, const QString& sql, bool keepPlace = false);

/// Reloads the rows after a statement has changed them, keeping the current record. If that is
/// gone, the record now in its place becomes current.
bool RequeryGrid(GridControl& grid, const QString& statusText = {});
