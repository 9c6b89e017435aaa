#pragma once

#include "db/queries/sort.h"

#include <QString>

/// The query behind a sub-table: the records that belong to one record of the table above. It adds
/// the user's record rules itself.
struct SubTableQuery {
    QString table;
    /// The field of the sub-table that links it to the table above, or to the link table.
    QString boundField;
    /// The link table of a many-to-many relation, and its fields for the two sides.
    struct Links {
        QString table;
        QString mainField;
        QString boundField;
    } links = {};

    /// The SQL literal that the bound field, or the link table's main field, must equal. It is
    /// empty when no record is current above, and the query then returns nothing.
    QString value = {};
    /// The condition of `SubTableDefinition`, with the values of the record above filled in.
    QString addCondition = {};
    Sort sort = {};
    QString key = {};

    QString Where() const;
    QString Sql() const;
};
