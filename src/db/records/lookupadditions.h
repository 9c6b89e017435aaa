#pragma once

#include "db/records/recordchange.h"
#include "db/settings/tablesettings.h"

/// Adds what was typed into a record to the lists of its fields, where an administrator wants them
/// to grow. To be called in the transaction that writes the record. True when a list of a field's
/// own has changed, which is a setting.
bool AddIntoLookupList(const RecordChange& change, const TableSettings& settings);
