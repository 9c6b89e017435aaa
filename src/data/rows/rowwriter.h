#pragma once

#include <QString>
#include <QVariant>

#include <utility>
#include <vector>

/// Writes single rows of tables by their keys. To be called in a transaction.
class RowWriter {
public:
    virtual ~RowWriter() = default;

    using Values = std::vector<std::pair<QString, QVariant>>;

    /// The key of the new row; fields that aren't named take their defaults.
    virtual qint64 Insert(const QString& table, const Values& values) = 0;
    /// Raises `RowGone` when the row isn't there any more.
    virtual void Update(const QString& table, const QString& keyField, qint64 key,
                        const Values& values) = 0;
    virtual void Delete(const QString& table, const QString& keyField, qint64 key) = 0;
};
