#pragma once

#include "data/dberror.h"
#include "data/jet/resultcolumn.h"
#include "data/storedcolumn.h"

#include <QList>
#include <QString>
#include <QStringList>
#include <QVariant>

#include <memory>
#include <vector>

class Backend;
class Database;
class FileBackend;
class Presence;
class Schema;
class Statement;
struct PreparedSelection;
struct ServerTexts;
namespace Jet {
class Tokens;
}

/// What is known about the result of a SELECT before it runs.
struct QueryDescription {
    std::vector<Jet::ResultColumn> columns;
    QStringList tables;
    bool updatable = false;
    /// True when each row comes from one stored row of each table, so without groups, DISTINCT and
    /// UNION.
    bool keyed = false;
};

/// Rows that are not read until they are needed. Before one of their tables changes, the connection
/// makes them read their old values.
class PendingRows {
public:
    virtual ~PendingRows() = default;
    virtual bool ComeFrom(const QString& table) const = 0;
    /// Called once. Must not throw: an error is kept for whoever uses the rows, since it is no
    /// reason to refuse the write.
    virtual void LoadNow() = 0;
};

/// The connection to one database. All statements go through it, written in Jet's SQL dialect. The
/// object lives as long as the program; it is created closed, and can be opened and closed any
/// number of times. While it is open, a `Backend` does the work that depends on the database
/// engine.
///
/// Must be used from one thread. No call runs other handlers, though `Patience` looks at the user's
/// keys during a long one. Only transactions hold a lock between calls, so that other users can
/// always write.
class Connection {
public:
    Connection();
    ~Connection();
    Q_DISABLE_COPY_MOVE(Connection)

    enum State : int { Closed = 0, IsOpen = 1 };
    int GetState() const { return m_backend ? IsOpen : Closed; }

    /// Opens the file that `Data Source` names. A text without "=", or one that starts with "/", is
    /// taken for the path itself. Throws when the file is missing, and never creates one.
    void Open(const QString& connectionString);
    /// Connects to a server. Only `Data Source` or `Server`, `Initial Catalog`, `User ID` and
    /// `Encrypt` are read from the string, which itself never reaches the driver. `texts` must
    /// outlive the connection.
    void OpenServer(const QString& connectionString, const QString& password,
                    const ServerTexts& texts);
    void Close();
    /// Returns false also while nothing is open.
    bool IsOnServer() const;
    /// Returns an empty text while nothing is open. To open another file with the same settings,
    /// replace the path in the text.
    QString ConnectionString() const { return m_connectionString; }
    /// Returns the file's path, or on a server the database's name.
    QString Path() const { return m_path; }
    /// Returns a property of the connection string, such as "Data Source" or "User ID", or an empty
    /// text when it has none of that name.
    QString Property(const QString& name) const;

    /// Runs exactly one statement and returns how many rows it changed. The result of a SELECT is
    /// ignored.
    int Execute(const QString& sql);
    /// Sends a text in the server's own dialect untranslated, and waits for all its results. Throws
    /// on a file.
    void ExecuteAsWritten(const QString& sql);
    /// Returns the first value of the first row, or Empty when there are no rows.
    QVariant QueryValue(const QString& sql);
    /// Describes the result of a SELECT without running it. Throws for any other statement.
    QueryDescription Describe(const QString& sql);
    /// Returns the stored columns that a SELECT reads anywhere: in its result, conditions and
    /// order, through views and sub-selects. Does not run it.
    std::vector<StoredColumn> ColumnsRead(const QString& sql);

    /// `Begin` takes the write lock. Transactions can be nested, and also cover changes of tables
    /// and views. When a commit fails, the transaction stays open.
    void Begin();
    void Commit();
    void Rollback();
    bool InTransaction() const { return m_depth > 0; }

    /// Returns the key that the last INSERT or new record received, as "SELECT @@IDENTITY" does. It
    /// is 0 when the table has no counter or the record could not be saved.
    qint64 Identity() const { return m_identity; }

    // These are for the recordset and the catalogue.

    /// Throws when the connection is closed, or when its transaction was lost and has not been
    /// rolled back yet.
    Backend& GetBackend() const;
    /// Must be called before every write, inside its transaction, so that pending rows can still be
    /// read as they are. An empty table name stands for all tables, as when tables or views change.
    /// `fields` are those that an UPDATE sets; without them the whole table counts as changed.
    void BeforeWrite(const QString& table, const QStringList& fields = {});
    void SetIdentity(qint64 key) { m_identity = key; }
    /// Returns a number that increases with every write, schema change and rollback of this
    /// connection.
    quint64 Changes() const { return m_changes; }
    /// Finds out which tables others have written since the last call. Rows that were read before
    /// and depend on these are no longer up to date then (see `Recordset::IsUpToDate`).
    void FindOthersWrites();
    /// Returns a number that changes whenever another connection commits.
    qint64 DataVersion();
    void Watch(PendingRows* rows) { m_pending.append(rows); }
    void Forget(PendingRows* rows) { m_pending.removeAll(rows); }

    /// Returns a pointer that expires when the connection is closed. Objects that may outlive the
    /// connection check it before they use it.
    std::weak_ptr<const void> Session() const { return m_backend; }

    // These are only for databases in files, and throw for any other.

    FileBackend& GetFileBackend() const;
    // Shortcuts for the functions of the same names in `FileBackend`.
    Database& File();
    Presence& Users();
    const Schema& CurrentSchema();
    std::shared_ptr<PreparedSelection> Prepare(const Jet::Tokens& tokens);
    void Bind(Statement& statement, const Jet::Tokens& tokens, int firstLiteral = 0);

private:
    friend class ReadLock;
    friend class ReadBatch;

    std::shared_ptr<Backend> m_backend;
    int m_depth = 0;  ///< the number of nested transactions
    QString m_connectionString;
    QString m_path;
    QList<PendingRows*> m_pending;
    qint64 m_identity = 0;
    quint64 m_changes = 0;
};

/// Locks the file for reading while the object exists, so that other users can't change schema or
/// rows between several reads. Keep it short, since other users can't commit meanwhile. Don't write
/// inside: while others wait for this lock, the write would fail at once.
class ReadLock {
public:
    explicit ReadLock(Connection& connection);
    ~ReadLock();
    Q_DISABLE_COPY_MOVE(ReadLock)

private:
    Connection& m_connection;
};

/// While the object exists, all that is read shares one lock if possible, since every lock costs
/// several trips to a file server. Unlike `ReadLock`, this promises nothing to the reader, so it
/// may surround a whole handler: the lock is given up before a write, when the program waits for
/// events, for example while a message is shown, and when it was held for long.
class ReadBatch {
public:
    explicit ReadBatch(Connection& connection);
    ~ReadBatch();
    Q_DISABLE_COPY_MOVE(ReadBatch)

private:
    /// Messages let events run, which may close the connection.
    std::weak_ptr<Backend> m_backend;
};

/// A transaction that is rolled back in the destructor unless `Commit` was called.
class Transaction {
public:
    explicit Transaction(Connection& connection) : m_connection(connection) { connection.Begin(); }
    ~Transaction();
    Q_DISABLE_COPY_MOVE(Transaction)

    void Commit();

private:
    Connection& m_connection;
    bool m_open = true;
};
