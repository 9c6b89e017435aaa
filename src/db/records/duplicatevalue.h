#pragma once

#include "db/recordview.h"

/// A value, or a combination of values, that a unique index would refuse.
struct DuplicateValue {
    QString field;
    /// The key of the record that holds it already. Null when that record is hidden from the user.
    QVariant key;
    /// Explains the conflict to the user.
    QString message;
};

/// Looks for another record with the same values in a unique index that one of `fields` belongs to.
/// `key` is that of the record itself, or null for a new one. Empty values never conflict. Throws
/// when the database can't be read.
std::optional<DuplicateValue> FindDuplicateValue(const RecordView& record,
                                                 const QStringList& fields, const QVariant& key);
