#pragma once

#include "data/sqlite/statement.h"

#include <QString>
#include <QVariant>

#include <map>
#include <utility>
#include <vector>

class Connection;

/// Writes single rows of tables by their keys. To be called in a transaction.
class RowWriter {
public:
    explicit RowWriter(Connection& connection) : m_connection(connection) {}

    using Values = std::vector<std::pair<QString, QVariant>>;

    /// The key of the new row; fields that aren't named take their defaults.
    qint64 Insert(const QString& table, const Values& values);
    /// Raises `RowGone` when the row isn't there any more.
    void Update(const QString& table, const QString& keyField, qint64 key, const Values& values);
    void Delete(const QString& table, const QString& keyField, qint64 key);

private:
    /// Runs a statement whose first parameters are the values, followed by the key, and tells how
    /// many rows it changed.
    int Run(const QString& sql, const Values& values, qint64 key = 0);

    Connection& m_connection;
    std::map<QString, Statement> m_statements;
};
