#pragma once

#include "db/queries/rowsource.h"

#include <optional>

class GridControl;
class MyGrid;

/// Returns the rows that match the filters of a table, with the sort, column order and visibility,
/// current record and sub-tables that the user has on screen. What he is typing is saved first.
/// Returns nothing when that is refused, and when the table has no rows open. Throws when the
/// database can't be read. The grid does not move, and the source does not follow it afterwards.
std::optional<RowSource> RowSourceOf(MyGrid& table);
/// The same for the main grid or one of the sub-tables of `owner`.
std::optional<RowSource> RowSourceOf(MyGrid& owner, const GridControl& grid);
