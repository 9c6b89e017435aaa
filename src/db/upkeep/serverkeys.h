#pragma once

#include <QString>
#include <QStringList>

class Connection;

// The counters of tables on a server. Everything here throws on failure.

/// Makes the counter of an empty table give 1 next. Does nothing to a table with rows or without a
/// counter.
void RestartServerCounter(Connection& connection, const QString& table);

/// Does on a server what `KeyRenumbering` does in a file, by the same steps. The caller holds a
/// transaction and rolls back when a step throws.
class ServerKeyRenumbering {
public:
    /// Locks the table against other users until the transaction ends.
    ServerKeyRenumbering(Connection& connection, const QString& table, const QString& key);

    void CopyRowsOut();
    /// Restarts the counter too.
    void EmptyTable();
    /// Throws unless the counter has given the keys 1 to N.
    void CopyRowsBack();
    /// The column must be numeric. Returns the number of values that named no row, which are
    /// negative now.
    qint64 UpdateLinks(const QString& table, const QString& column);
    void DropCopy();

private:
    Connection& m_connection;
    const QString m_table;
    /// Holds the rows with their old keys, and the new ones in a column of its own.
    const QString m_copy;
    const QString m_key;
    QStringList m_otherColumns;
};
