#pragma once

#include <QString>

class GridControl;
class MyGrid;

// What the buttons of a grid do with its records.

/// In the grid or, where the table's records are edited in a form, there.
void AddRow(MyGrid& grid);
void EditRow(MyGrid& grid);
/// The current record, and the rows in tables below that the user chooses.
void DuplicateRow(MyGrid& grid, int copies = 1);
/// The marked records or else the current one, with what belongs to them in tables below.
void DeleteRows(MyGrid& grid);
/// All that are shown.
void DeleteAllRows(MyGrid& grid);

// The same for any grid whose rows are edited in place.

/// Opens a new row for typing. False when there can be none.
bool StartNewRow(GridControl& grid);
void StartEditing(GridControl& grid);
/// The marked rows of a sub-table or else the current one. True when they are gone: the grid shows
/// them until it is read anew.
bool DeleteRowsBelow(GridControl& grid);
/// What the user is asked before the marked rows or the current one go. `onlyLink`: its record
/// stays, and `caption` names the table of the links.
QString BuildDeleteConfirmation(const GridControl& grid, bool onlyLink = false,
                                const QString& caption = {});
/// Only the current row is copied, whatever is marked.
QString BuildDuplicateConfirmation(const GridControl& grid);
