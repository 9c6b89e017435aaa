#pragma once

#include "db/queries/sort.h"

#include <QString>

/// The query behind a sub-table: the records that belong to one record above them, and of those
/// only what the user may see.
struct SubTableQuery {
    QString table;
    /// Of the sub-table.
    QString boundField;
    /// Holds the pairs where many belong to many, and which of its fields stand for the two.
    struct Links {
        QString table;
        QString mainField;
        QString boundField;
    } links = {};

    /// What the bound field, or the main field of the links, must be, as SQL. Empty: there is no
    /// record above, so none belongs to it.
    QString value = {};
    /// See `SubTableDefinition`, with values in place of names of fields above.
    QString addCondition = {};
    QString recordRules = {};  ///< see `GetRecordsPermissionWhere`
    Sort sort = {};
    QString key = {};

    QString Where() const;
    QString Sql() const;
};
