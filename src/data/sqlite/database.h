#pragma once

#include "data/dberror.h"
#include "data/storedcolumn.h"

#include <QByteArray>
#include <QDeadlineTimer>
#include <QString>

#include <memory>
#include <optional>
#include <vector>

struct sqlite3;

/// An open database file: SQLite's handle with our text order, functions and settings. Knows
/// nothing of the dialect.
class Database {
public:
    enum class Access { ReadWrite, ReadOnly, Create };

    /// Opens the file; the caller has looked at its kind before. `Create` expects no file there.
    explicit Database(const QString& path, Access access = Access::ReadWrite);
    Q_DISABLE_COPY_MOVE(Database)

    sqlite3* Handle() const { return m_handle.get(); }
    QString Path() const;
    /// Returns a number that changes with every change of tables, indexes and views.
    qint64 SchemaVersion();

    /// A read-only replica refuses all writes of this connection in this way.
    void SetQueryOnly(bool on) noexcept;
    bool IsQueryOnly() const { return m_isQueryOnly; }

    /// Runs statements of SQLite's own that give no rows.
    void Run(const QByteArray& sql);
    /// Returns the stored columns that a statement of SQLite's own reads. Does not run it.
    std::vector<StoredColumn> ColumnsRead(const QByteArray& sql);

    /// The last failure as an error that callers can steer by: `code` is SQLite's result code.
    DbError Error(int code);

private:
    struct Closer {
        void operator()(sqlite3* database) const;
    };

    /// SQLite calls this while another user holds the file, and tries again when it returns true.
    bool WaitForLock(int tries);

    QDeadlineTimer m_waitEnds;
    /// Runs for a moment after a wait was in vain. The small reads that make up one action of the
    /// user then fail at once, and not after a wait each.
    QDeadlineTimer m_nextWait;
    std::unique_ptr<sqlite3, Closer> m_handle;
    std::optional<DbError> m_failure;
    bool m_isQueryOnly = false;
};
