#pragma once

#include <QString>

// These describe where the values of a grid come from. The code that opens the grid sets them, and
// its commands and editors read them.

/// The table whose rows a grid shows. All members are empty when the rows belong to no table.
struct GridTable {
    /// The table or view that is shown.
    QString name = {};
    /// The table that stores its records.
    QString baseTable = {};
    QString caption = {};
    /// Set for a sub-table: the table whose current record its rows belong to.
    QString mainTable = {};
    /// A row of the sub-table may belong to several records of the main table.
    bool isManyToMany = false;
};

/// The source of a column that shows a field of another table's record.
struct ColumnJoin {
    QString table = {};
    QString field = {};
    /// The field of the other table that the foreign key refers to.
    QString key = {};
    /// The field of the grid's own rows that names the other record.
    QString foreignKey = {};
};

/// What the signed-in user's rights let him do with a column.
enum class ColumnAccess { Full, ReadOnly, Hidden };
