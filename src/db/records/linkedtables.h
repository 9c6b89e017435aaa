#pragma once

#include "db/cdb.h"
#include "db/settings/tablesettings.h"

#include <QString>

#include <vector>

/// A table below the records of a grid whose rows belong to one of them each: they are deleted with
/// it, and can be copied with it.
struct LinkedTable {
    QString caption;
    /// Of the rows or, where many belong to many, of the pairs.
    QString table;
    /// Has the value that the record above has in its `mainField`.
    QString field;
    QString mainField;
    bool holdsPairs = false;
};

/// In the order of their tabs. Left out are tables that may only be read there, and those linked by
/// a value that several records above can have: their rows belong to the others too.
std::vector<LinkedTable> GetLinkedTables(const TableSettings& settings);

/// The rows there that belong to records above with one of these values, as far as the user may see
/// and change them. Raises.
CDb::ChosenRecords GetLinkedRows(const LinkedTable& linked, const QString& literals);
/// Whether there are such rows. Yes when they can't be read: who works with them then is told why.
bool HasLinkedRows(const LinkedTable& linked, const QString& literals);
