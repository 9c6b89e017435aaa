#pragma once

#include <QString>
#include <QVariant>

#include <memory>

class GridColumn;
class GridControl;
class GridDropDown;
class Recordset;

// Operations on a grid whose rows are a list in memory: the filter bar and the lists of dialogs.

/// Gives the grid the look of a plain list: whole rows are chosen, and the user may size the
/// columns. `captions` are separated by "|" in the order of the fields; without any the columns
/// keep theirs.
void SetupListGrid(GridControl& grid, const QString& captions = {});

/// Starts a new last row and opens its column "Table" or "Field", or else its first editable
/// column.
void AddGridRow(GridControl& grid);
/// Deletes the marked rows, or the current one when none is marked. Asks no question.
void DeleteGridRecords(GridControl& grid);
void ClearListGrid(GridControl& grid);
/// The current row stays. Does nothing when a pending row can't be saved.
void SetColumnInAllRows(GridControl& grid, const QString& field, const QVariant& value);

/// Offers the rows of `list` under the column's cells. The chosen row's first field goes into the
/// cell, and no other value is accepted. The user may find a row by typing its second field.
void BindDropDownToRecordset(GridColumn& column, GridDropDown& dropDown,
                             std::shared_ptr<Recordset> list);
