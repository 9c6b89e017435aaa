#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <map>

/// Remembers when each table and field was last written, so that a query whose answer these writes
/// can't have changed need not be run again.
class WriteLog {
public:
    /// A point in time, as the number of writes before it.
    using Mark = quint64;
    Mark Now() const { return m_writes; }

    /// Notes an update of `fields`. Without fields, rows were added or deleted. Without a table,
    /// anything may have changed.
    void Note(const QString& table = {}, const QStringList& fields = {});

    /// Returns whether anything that `sql` names was written after `since`. `sql` is a text of the
    /// translator. A field counts when the text names both it and its table, even if it means
    /// another table's field of that name, so the answer may be a needless yes but never a wrong
    /// no.
    bool Touches(const QByteArray& sql, Mark since) const;

private:
    struct Table {
        Mark rows = 0;
        std::map<QString, Mark> fields;
    };

    Mark m_writes = 0;
    Mark m_everything = 0;
    std::map<QString, Table> m_tables;
};
