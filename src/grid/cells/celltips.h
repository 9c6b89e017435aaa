#pragma once

#include "ui/grid/gridcontrol.h"

/// Implements `GridEvents::FetchCellTips`. A heading gets its field's description and a total its
/// formula; cells keep their text. `place` is the part under the pointer.
void SetGridCellTip(const GridColumn& column, GridControl::Place place, QString& text);
