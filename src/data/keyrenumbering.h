#pragma once

#include <QByteArrayList>
#include <QString>
#include <QStringList>

#include <functional>

class Connection;

/// Gives the rows of a table the keys 1 to N in the order of their old keys, and updates the
/// columns that refer to them. The caller must begin a transaction, call the steps in the order in
/// which they are declared here, and roll back when one throws.
class KeyRenumbering {
public:
    /// Gets the percentage of a step that is done. Must not run the event loop.
    using Progress = std::function<void(int percent)>;

    /// The key of the table must be a counter.
    KeyRenumbering(Connection& connection, const QString& table);

    /// Copies the rows with their new keys into a temporary table.
    void CopyRowsOut(const Progress& progress);
    void EmptyTable();
    void RestartCounter();
    void CopyRowsBack(const Progress& progress);
    /// Replaces the old keys in a column of any table, even this one. Must be called once for each
    /// column. The key of a row that was deleted earlier becomes negative, since it would refer to
    /// another row now. Returns the number of such values.
    qint64 UpdateLinks(const QString& table, const QString& column, const Progress& progress);
    void DropCopy();

private:
    void Run(const QString& sql);
    /// Runs a statement over the rows of `table`, part by part. Its two parameters take the first
    /// and the last row number of a part.
    void RunInParts(const QString& sql, const QString& table, const Progress& progress);

    Connection& m_connection;
    const QString m_table;
    /// These names are in brackets.
    QString m_key;
    QStringList m_otherColumns;
    /// The statements that make the indexes again.
    QByteArrayList m_indexes;
};
