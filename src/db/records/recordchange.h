#pragma once

#include "db/recordview.h"

#include <QString>
#include <QVariant>

#include <vector>

/// What one save does to one record. The history, the lookup lists and the triggers work from it.
struct RecordChange {
    struct FieldChange {
        QString field;
        QVariant oldValue;
        QVariant newValue;
    };

    QString table;      ///< The table or view that the user works with.
    QString baseTable;  ///< The table that stores the record.
    QString keyField;   ///< See `KeyFieldOf`; empty when the rows do not show the key.
    QVariant key = {};
    bool isNew = false;
    std::vector<FieldChange> fields = {};  ///< Only those whose value changes.
    /// The row as it was written. Triggers read it when the key does not single out the record.
    std::vector<ViewField> written = {};

    /// Adds the field unless its value stays the same. Null counts as an empty text and as No. Of a
    /// password only the fact of the change is kept.
    void Add(const QString& field, const QVariant& oldValue, const QVariant& newValue);
    /// Returns null when the field does not change.
    const FieldChange* Find(const QString& field) const;
};
