#pragma once

class GridControl;
class TableSettings;

/// Applies the table's font and its number of heading lines.
void LoadGridFont(GridControl& grid, const TableSettings& settings);

/// Sets up the columns of an open grid from the properties of their fields and the user's stored
/// layout and permissions. The grid's table must be set. Writes nothing to the database. Editors
/// find further properties in a column's tags: "EditMask", "Description", "LinkButton" and
/// "Formula".
void LoadGridSettings(GridControl& grid, const TableSettings& settings);
