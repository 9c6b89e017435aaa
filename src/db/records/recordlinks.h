#pragma once

#include <QString>
#include <QVariant>

/// The links of one record to the records of a many-to-many sub-table. They count as a part of that
/// record, so only a user who may change it may change them.
struct RecordLinks {
    QString table;
    /// The field whose value stands for the record in the link table, and that value.
    QString mainField;
    QVariant mainValue;
    QString subTable;
    /// The field whose values stand for the records of the sub-table.
    QString boundField;

    // The writes ask the gate and run in one transaction. They throw when one of the records is
    // gone or hidden from the user, and when the write fails.

    /// Stores one link for each value of the bound field. The first link creates the link table.
    /// A link that exists is not stored again, unless links have fields of their own: whoever
    /// deletes the second one would lose both.
    void Add(const QVariantList& boundValues) const;
    /// Returns how many links `Remove` would delete.
    int Count(const QVariantList& boundValues) const;
    /// Deletes every link to these values. The records of the sub-table stay.
    void Remove(const QVariantList& boundValues) const;
};
