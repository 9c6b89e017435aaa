#pragma once

#include "data/rows/rowwriter.h"
#include "data/sqlite/statement.h"

#include <map>

class Connection;

/// Writes rows into a database in a file. Keeps its prepared statements for the next rows.
class FileRowWriter final : public RowWriter {
public:
    explicit FileRowWriter(Connection& connection) : m_connection(connection) {}

    qint64 Insert(const QString& table, const Values& values) override;
    void Update(const QString& table, const QString& keyField, qint64 key,
                const Values& values) override;
    void Delete(const QString& table, const QString& keyField, qint64 key) override;

private:
    /// Converts the values for the fields as they are now. Another user may have changed a field's
    /// type after the rows were read, and SQLite would store a text in a field for numbers.
    Values Converted(const QString& table, Values values) const;

    /// Runs a statement whose first parameters are the values, followed by the key. Returns how
    /// many rows it changed.
    int Run(const QString& sql, const Values& values, qint64 key = 0);

    Connection& m_connection;
    std::map<QString, Statement> m_statements;
};
