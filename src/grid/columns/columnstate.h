#pragma once

#include <QString>

#include <optional>

class GridColumn;
class GridControl;

/// Shows or hides a column. One that the user may not see stays hidden.
void SetColumnVisible(GridColumn& column, bool visible);
/// Returns whether `SetColumnPermission` has found that the user may not see the column.
bool IsColumnForbidden(const GridColumn& column);
/// Applies the signed-in user's permission to a field's column: "NO" hides it regardless of
/// `visible`, and "RO" locks it.
void SetColumnPermission(GridControl& grid, const QString& field, bool visible);

// A rule of the table may hide a column for the current record, or show one. The user's own choice
// is kept meanwhile.

/// Returns whether the user wants to see the column.
bool IsShownByUser(const GridColumn& column);
/// Returns whether a rule hides a column that the user wants to see.
bool IsHiddenByRule(const GridColumn& column);
/// Keeps what the user has chosen while a rule decides. Without a value, no rule does.
void KeepUsersChoice(GridColumn& column, std::optional<bool> shown);

/// Makes a grid without rows show one blank column across its whole width.
void PrepareUnboundGrid(GridControl& grid);
/// Stretches the last visible column to the right edge if it holds free text. With
/// `showFirstColumn` the grid also scrolls back to its first column.
void SetExtendRightColumn(GridControl& grid, bool showFirstColumn);
