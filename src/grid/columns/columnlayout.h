#pragma once

#include "db/settings/columnlists.h"

class GridControl;

/// Returns the fields of the columns in the order of the query, which older layouts refer to.
QStringList FieldsByIndex(const GridControl& grid);

/// Moves the grid's columns. An unlisted column goes to the end, except the key, which goes first.
void ApplyColumnOrder(GridControl& grid, const ColumnOrder& order);
