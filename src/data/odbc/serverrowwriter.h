/*
 * Declares the writer that inserts, updates and deletes single rows, the last two by key.
 */
#pragma once

#include "data/rows/rowwriter.h"

class Connection;
class ServerBackend;

/// Writes rows on a server, with their values bound.
class ServerRowWriter : public RowWriter {
public:
    ServerRowWriter(Connection& connection, ServerBackend& backend)
        : m_connection(connection), m_backend(backend) {}

    qint64 Insert(const QString& table, const Values& values) override;
    void Update(const QString& table, const QString& keyField, qint64 key,
                const Values& values) override;
    // Doesn't report a row that is already gone, whereas `Update` throws `RowGone`.
    void Delete(const QString& table, const QString& keyField, qint64 key) override;

private:
    Connection& m_connection;
    ServerBackend& m_backend;
};
