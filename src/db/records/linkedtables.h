#pragma once

#include "db/records/rowset.h"

#include <QString>

#include <vector>

/// A sub-table whose rows belong to one record each, so that they can be deleted or copied with it.
struct LinkedTable {
    QString caption;
    /// The table or view of the tab. For a many-to-many tab this is the link table.
    QString table;
    /// Holds the value that the record above has in `mainField`.
    QString field;
    QString mainField;
    /// The tab's additional condition, without its "AND". It may name fields of the record above.
    QString condition = {};
    bool isLinkTable = false;

    /// Returns the rows that the tab shows under these records and that are linked to them. A
    /// record whose link value is empty has none.
    RowSet RowsOf(const RowSet& records) const;
};

/// Returns the user's sub-tables of a table in the order of their tabs, whether they are on screen
/// or not. Leaves out read-only tabs, and tabs linked by a value that several records can have,
/// whose rows belong to those others too.
std::vector<LinkedTable> GetLinkedTables(const QString& table);
/// Returns the same for the sub-tables of all users together. What belongs to a record does so also
/// when this user has no tab for it.
std::vector<LinkedTable> GetLinkedTablesOfAllUsers(const QString& table);
