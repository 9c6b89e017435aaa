#pragma once

class MyGrid;

// What the buttons of a table do with its records. They ask the questions and show the outcome;
// the writing is done in `db/records`.

/// Adds or edits a record in the grid, or in the record form when the table is set to use it.
void AddRow(MyGrid& grid);
void EditRow(MyGrid& grid);
/// Duplicates the current record with the rows of the sub-tables that the user ticks.
void DuplicateRow(MyGrid& grid, int copies = 1);
/// Deletes the selected records, or else the current one, with the rows of their sub-tables.
void DeleteRows(MyGrid& grid);
/// Deletes all records that the grid shows and its filters still match.
void DeleteAllRows(MyGrid& grid);
