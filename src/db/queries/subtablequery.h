#pragma once

#include "db/queries/sort.h"

#include <QString>
#include <QVariant>

#include <optional>

struct SubTableDefinition;

/// The query behind a sub-table: the records that belong to one record of the table above. It adds
/// the user's record rules itself.
struct SubTableQuery {
    /// Returns the query of a definition, still without a main record. `table` is the one that the
    /// definition names. Returns nothing when that table or its bound field does not exist.
    static std::optional<SubTableQuery> For(const QString& mainTable, const QString& table,
                                            const SubTableDefinition& definition);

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
    /// The ADO type of the field that `value` is compared with. It is 0 for a many-to-many relation
    /// that has no link table yet.
    int valueType = 0;

    /// Sets `value` from the main record's field. No row is linked to an empty one.
    void SetMainValue(const QVariant& mainValue);
    QString Where() const;
    QString Sql() const;
};
