#pragma once

#include <QString>

class GridControl;
class MyGrid;

// What the pop-up menus do with the files that a column names. `grid` is the main grid of `owner`
// or one of its sub-tables. Each asks its own questions and reports what was done and left out.

enum class FileScope {
    AllShown,
    Marked,
    Current,
    /// The current record names a folder, which can be copied and deleted, but not moved.
    CurrentFolder,
};

void CopyFieldFiles(MyGrid& owner, GridControl& grid, const QString& field, FileScope scope);
/// The references follow the files.
void MoveFieldFiles(MyGrid& owner, GridControl& grid, const QString& field, FileScope scope);
/// Also empties the references.
void DeleteFieldFiles(MyGrid& owner, GridControl& grid, const QString& field, FileScope scope);
/// Looks at all shown records and stops to ask at each missing file.
void CheckFilesExistence(const GridControl& grid, const QString& field);
