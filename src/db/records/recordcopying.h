#pragma once

#include "db/records/linkedtables.h"

#include <QVariant>

#include <vector>

/// Duplicates one record with the rows of its sub-tables. Copies that are made together name each
/// other as their originals do. A copy lacks the pictures of the original, and its unique fields
/// get their default values or stay empty.
class RecordCopying {
public:
    /// Takes the record with this value in `KeyFieldOf`, and changes nothing. Throws
    /// `ChangeDenied` unless the user may see it and add records, `RowGone` when it was deleted,
    /// and an error of the kind `ReadOnly` with the reason when the table allows no copies.
    /// The copies of a sub-table's row keep its `linkField`, also when a unique index includes it.
    RecordCopying(const QString& table, const QVariant& key, const QString& linkField = {});

    /// Returns the sub-tables that show rows of the record which the user may copy.
    std::vector<LinkedTable> LinkedTables() const;

    /// Asks the gate anew and makes all copies, with their history and triggers, in one
    /// transaction. Returns the key of the last copy. Throws on failure.
    QVariant Run(const std::vector<LinkedTable>& linked = {}, int copies = 1) const;

private:
    /// Returns the record, or throws as the constructor does.
    RowSet Original() const;
    QVariant CopyRecord(const RowSet& original) const;

    const QString m_table;
    const QString m_baseTable;
    const QVariant m_key;
    const QString m_linkField;
};
