#pragma once

#include "db/queries/lookupsource.h"

class GridColumn;

// A joined column shows a field of the record in another table that the row's foreign key points
// to. Choosing a value there picks another record, and so changes the foreign key.

/// Returns the column of the foreign key, or null when the row does not show it.
GridColumn* KeyColumnOf(const GridColumn& joined);

/// Returns what the column's cells are chosen from: for a joined column, the joined table. A
/// confidential list is not offered.
LookupSource LookupSourceOf(const GridColumn& column, const TableSettings& settings);

/// Makes the joined columns show the record that the foreign key now points to, before the row is
/// written. `changed` is the key's column or one of its joined columns.
void ShowOtherRecord(const GridColumn& changed);
