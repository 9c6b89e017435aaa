#pragma once

#include "db/records/recordchange.h"
#include "db/records/triggers.h"

class TableSettings;

/// What followed the write of one record inside its transaction, and what is left to do after the
/// commit. Drop it when the transaction fails.
struct FollowUp {
    TriggerRun triggers;
    /// A value was added to a field's own list, so the table's settings must be read again.
    bool listsChanged = false;
};

/// Writes the history, adds typed values to their lists and runs the triggers. Call it inside the
/// transaction, when the record is written and `change` has its key.
FollowUp RunFollowUp(const RecordChange& change, const TableSettings& settings);

/// Renames and opens files and shows what failed. Call it after the commit. Returns true when
/// triggers have run, so that rows on screen may be out of date.
bool FinishFollowUp(const FollowUp& followUp);
