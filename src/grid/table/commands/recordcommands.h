#pragma once

#include <QString>

class GridControl;
class MyGrid;

// What the pop-up menus do with the records of `grid`, which is the main grid of `owner` or one of
// its sub-tables. Each saves a pending row first, asks its own questions, reports a refusal or a
// failure, and shows the rows as they are afterwards.

/// Ticks or unticks a column in all shown records, or in none when a write fails.
void SetFieldForAllRecords(MyGrid& owner, GridControl& grid, const QString& field, bool value);

/// Empties the cells of the current row as if the user had done it: Esc brings them back, and
/// leaving the row saves it.
void ClearCurrentRow(MyGrid& owner, GridControl& grid);

/// Returns whether records can be pasted or duplicated here. A many-to-many sub-table takes none.
bool TakesCopies(const MyGrid& owner, const GridControl& grid);
void DuplicateRecord(MyGrid& owner, GridControl& grid, int copies = 1);
/// Asks for the number of copies first.
void DuplicateRecordManyTimes(MyGrid& owner, GridControl& grid);

bool ClipboardHoldsRecord();
/// Adds the record that `CopyRecordToClipboard` has copied. In a sub-table it belongs to the record
/// that is current above.
void PasteRecordFromClipboard(MyGrid& owner, GridControl& grid);
