#pragma once

#include "db/recordview.h"
#include "db/settings/tablesettings.h"

class GridControl;

/// Recalculates, before a row is written, the numbers whose default is a formula over other fields.
/// An empty field gets the result; for one that holds another number the user is asked. Returns
/// false when the user cancels. Throws when the database is locked.
bool ApplyDefaultValues(GridControl& grid, const TableSettings& settings, const RecordView& view);
