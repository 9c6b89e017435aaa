#pragma once

#include "db/recordview.h"

/// A table on screen. `Rows` are those that are shown, and that is all who shows them or follows
/// the current record needs. They may include records that were just saved and no longer match the
/// filters. So whoever counts, adds up, prints, exports, changes or deletes asks for `MatchingSql`.
class TableView : public RecordView {
public:
    /// Returns the query for the rows that match the filters whenever it is run. Returns an empty
    /// text while the table is closed.
    virtual QString MatchingSql() const = 0;
};
