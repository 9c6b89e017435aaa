#pragma once

#include "db/recordview.h"

#include <QString>
#include <QVariant>

#include <vector>

/// What one save does to one record. Grids and record forms collect it before they write, since the
/// written row also shows what other users changed; inside the transaction of the write, when a new
/// record has its key, `WriteUpdateHistory` and `RunTriggers` carry it out. Drop it when the write
/// fails.
struct RecordChange {
    struct FieldChange {
        QString field;
        QVariant oldValue;
        QVariant newValue;
    };

    QString table;      ///< the table or view that was shown
    QString baseTable;  ///< the one that holds the record
    QString keyField;
    qint64 key = 0;
    bool isNew = false;
    std::vector<FieldChange> fields = {};  ///< only those that change, in their order

    /// Takes a field in unless its value stays or it holds pictures or calculated values. Null
    /// counts as an empty text, and as No. Of a password only that it changed.
    void Add(const QString& field, const QVariant& oldValue, const QVariant& newValue);
    /// Nothing when the field stays.
    const FieldChange* Find(const QString& field) const;
};

/// The pending row of a grid.
RecordChange GetRecordChange(const RecordView& grid);
/// The current row's key; 0 unless the first field is one.
qint64 GetRecordKey(Recordset& rows);
