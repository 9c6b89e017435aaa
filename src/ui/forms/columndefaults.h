#pragma once

#include "ui/grid/gridcontrol.h"

/// Fills an empty column in the current row with the text. Without a text it uses the first entry
/// of the column's list, or else the column's default value.
void SetTextIfEmpty(GridColumn& column, const QString& text = {});

/// Does the same for several columns. Does nothing if the whole row is empty, since the user has
/// not begun it.
void FillEmptyColumnDefaults(GridControl& grid, const QList<GridColumn*>& columns);
