#pragma once

class GridControl;
class TableSettings;

/// As it is set for the table, and the lines of its headings.
void LoadGridFont(GridControl& grid, const TableSettings& settings);

/// Gives the columns of an open grid the looks and rules of their fields, and lays them out as the
/// user has left them. What he may not see is hidden. The grid's table must be set. Nothing is
/// written.
///
/// What else editors need of a field stands in the column's tags: "Required", "Confidential",
/// "MultipleCheck", "WrapText" ("1" or "0"), "DefaultValue", "Format", "EditMask", "Description",
/// "LinkButton", and of a calculated field "Formula".
void LoadGridSettings(GridControl& grid, const TableSettings& settings);
