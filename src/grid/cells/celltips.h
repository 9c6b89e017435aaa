#pragma once

#include "ui/grid/gridcontrol.h"

/// For `GridEvents::FetchCellTips`: over a heading what its field is for, over a total how it is
/// worked out. `place`: what the pointer is over. Cells keep their text as their tip.
void SetGridCellTip(const GridColumn& column, GridControl::Place place, QString& text);
