#pragma once

#include "ui/grid/gridcontrol.h"

/// Fills a column of the current row that shows nothing: with the text or, without one, with the
/// first entry of its list, else with its default value.
void SetTextIfEmpty(GridColumn& column, const QString& text = {});

/// The same for several columns, unless the whole row is empty: the user has not begun it.
void FillEmptyColumnDefaults(GridControl& grid, const QList<GridColumn*>& columns);
