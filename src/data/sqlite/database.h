#pragma once

#include "data/dberror.h"
#include "data/patience.h"
#include "data/storedcolumn.h"

#include <QByteArray>
#include <QDeadlineTimer>
#include <QString>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

struct sqlite3;

/// An open database file: SQLite's handle with this program's text order, functions and settings.
/// It runs SQLite's own SQL and not Jet's dialect.
class Database {
public:
    enum class Access { ReadWrite, ReadOnly, Create };

    /// Opens the file, whose kind the caller must have checked. For `Create` the file must not
    /// exist.
    explicit Database(const QString& path, Access access = Access::ReadWrite);
    Q_DISABLE_COPY_MOVE(Database)

    sqlite3* Handle() const { return m_handle.get(); }
    QString Path() const;
    /// Returns a number that changes with every change of tables, indexes and views.
    qint64 SchemaVersion();

    /// On a network share, `check` is called when the file is used again after a pause in which the
    /// server may have lost this computer, before anything is read. What it throws ends the
    /// statement.
    void CheckAfterPause(const std::function<void()>& check);

    /// Makes SQLite refuse all writes of this connection, as in a read-only replica.
    void SetQueryOnly(bool on) noexcept;
    bool IsQueryOnly() const { return m_isQueryOnly; }

    /// Runs statements in SQLite's own SQL that return no rows.
    void Run(const QByteArray& sql);
    /// Returns the stored columns that a statement in SQLite's own SQL reads. Does not run it.
    std::vector<StoredColumn> ColumnsRead(const QByteArray& sql);

    /// Stops each statement after so many thousands of SQLite's steps. 0 removes the limit.
    void LimitSteps(int thousands);
    bool HasReachedLimit() const { return m_hasReachedLimit; }
    /// Returns whether the user has stopped a statement since `ForgetStop` was called.
    bool WasStopped() const { return m_wasStopped; }
    void ForgetStop() { m_wasStopped = false; }
    /// Must be called when a statement has ended, however it did.
    void StatementEnded() { m_time.End(); }

    /// Returns the last failure as a `DbError` of the kind that fits. `code` is SQLite's result
    /// code.
    DbError Error(int code);

private:
    struct Closer {
        void operator()(sqlite3* database) const;
    };

    /// SQLite calls this while another user has locked the file, and tries again when it returns
    /// true.
    bool WaitForLock(int tries);
    /// SQLite calls this after each thousand steps, and stops the statement when it returns true.
    bool MustStop();

    QDeadlineTimer m_waitEnds;
    /// Runs for a moment after a wait without success. If one action of the user reads several
    /// times, the later reads then fail at once.
    QDeadlineTimer m_nextWait;
    std::unique_ptr<sqlite3, Closer> m_handle;
    std::optional<DbError> m_failure;
    bool m_isQueryOnly = false;
    StatementTime m_time;
    int m_stepsLeft = 0;  ///< In thousands. 0 without a limit.
    bool m_hasReachedLimit = false;
    bool m_wasStopped = false;
};
