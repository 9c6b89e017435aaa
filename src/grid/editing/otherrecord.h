#pragma once

#include "db/queries/lookupsource.h"

class GridColumn;

// A joined column shows a field of another table's record: the one whose key the row holds in a
// column of its own. Choosing there means another record, and so another key.

/// The column with the key; nothing when the row does not show it, so that nothing can be chosen.
GridColumn* KeyColumnOf(const GridColumn& joined);

/// Returns what the column's cells are chosen from: for a joined column, the joined table.
LookupSource LookupSourceOf(const GridColumn& column, const TableSettings& settings);

/// After a key or a joined column was changed: the joined columns show the record that the key
/// means, before the row is written.
void ShowOtherRecord(const GridColumn& changed);
