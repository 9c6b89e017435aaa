#pragma once

#include "db/records/recordchange.h"
#include "db/settings/tablesettings.h"

struct ListAdditions {
    /// True when a field's own list has grown, which is stored in the table's settings.
    bool settingsChanged = false;
    /// One sentence for the user about each field whose value could not be added.
    QStringList failures;
};

/// Adds the new values of a record to the lists of the fields that have `AddIntoList` on. A row is
/// added to a lookup table only if the user may add records there. Call it inside the transaction
/// that writes the record.
ListAdditions AddIntoLookupList(const RecordChange& change, const TableSettings& settings);
