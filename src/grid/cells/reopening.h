#pragma once

#include <QString>

class GridControl;

// Other rows for a grid, or the same ones anew. A pending row is written first: when that is
// refused the reason was shown, the row stays in edit, nothing else happens and the result is
// `false`.

/// Shows the rows of a query. `keepPlace`: the same record, line and column stay the current ones.
/// When the query fails without its sort too, the grid is closed, and the reason is in
/// `CurrentError::Last()`.
bool ReopenRecordset(GridControl& grid, const QString& sql, bool keepPlace = false);

/// Shows a stored list, its fields divided by "|". A text that doesn't fit the columns gives none
/// of its rows.
bool ReopenList(GridControl& grid, const QString& text,
                const QString& rowSeparator = QStringLiteral("\r"));

/// Reads the rows anew after they were changed by a statement. The user keeps his place; when his
/// record is gone, the one that is there now is current.
bool RequeryGrid(GridControl& grid, const QString& statusText = {});
