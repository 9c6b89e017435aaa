#pragma once

#include "db/recordview.h"
#include "db/settings/tablesettings.h"

class GridControl;

/// Before a row is written: numbers whose default is a formula over other fields. An empty one gets
/// it; where another one stands, the user chooses. False when he cancels, and the row stays in
/// edit.
bool ApplyDefaultValues(GridControl& grid, const TableSettings& settings, const RecordView& view);
