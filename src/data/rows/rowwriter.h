#pragma once

#include <QString>
#include <QVariant>

#include <utility>
#include <vector>

/// Writes single rows, found by their keys. Call it inside a transaction.
class RowWriter {
public:
    virtual ~RowWriter() = default;

    using Values = std::vector<std::pair<QString, QVariant>>;

    /// Returns the key of the new row. Fields without a value get their defaults.
    virtual qint64 Insert(const QString& table, const Values& values) = 0;
    /// Throws `RowGone` when the row has been deleted.
    virtual void Update(const QString& table, const QString& keyField, qint64 key,
                        const Values& values) = 0;
    virtual void Delete(const QString& table, const QString& keyField, qint64 key) = 0;
};
