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

/// What a SELECT will give, told without running it.
struct QueryDescription {
    std::vector<Jet::ResultColumn> columns;
    QStringList tables;
    bool updatable = false;
    /// Each row comes from one stored row of each table: there are no groups, DISTINCT or UNION.
    bool keyed = false;
};

/// Rows that are read from the file only when someone looks at them. Before a table that they
/// come from changes, they are told to read themselves.
class PendingRows {
public:
    virtual ~PendingRows() = default;
    virtual bool ComeFrom(const QString& table) const = 0;
    /// Called once. Keeps its errors for whoever looks at the rows: they are no reason to refuse
    /// the write.
    virtual void LoadNow() = 0;
};

/// One open database and the road of every statement: Jet text in, rows or a count out. The object
/// is created closed, lives for the whole run and is opened and closed again. While it is
/// open, a `Backend` does the work that depends on the engine.
///
/// One thread. No call runs the event loop, and no lock is held between calls except by a
/// transaction, so other users can always write.
class Connection {
public:
    Connection();
    ~Connection();
    Q_DISABLE_COPY_MOVE(Connection)

    enum State : int { Closed = 0, IsOpen = 1 };
    int GetState() const { return m_backend ? IsOpen : Closed; }

    /// Opens the file that `Data Source` names; a text without "=", or one that starts with "/", is
    /// the path itself. A missing file fails to open, none is created.
    void Open(const QString& connectionString);
    /// Connects to a server. Only `Data Source` or `Server`, `Initial Catalog`, `User ID` and
    /// `Encrypt` are read from the string, which itself never reaches the driver. `texts` must
    /// outlive the connection.
    void OpenServer(const QString& connectionString, const QString& password,
                    const ServerTexts& texts);
    void Close();
    /// Returns false also while nothing is open.
    bool IsOnServer() const;
    /// Empty while nothing is open. With another path put into it, it opens the other file.
    QString ConnectionString() const { return m_connectionString; }
    /// Returns the file's path, or on a server the database's name.
    QString Path() const { return m_path; }
    /// Properties by their names: "Data Source", "Data Source Name", "User ID". Empty: unknown.
    QString Property(const QString& name) const;

    /// Runs exactly one statement and tells how many rows it changed. The rows of a SELECT are
    /// dropped.
    int Execute(const QString& sql);
    /// Sends a text in the server's own dialect untranslated, and waits for all its results. Throws
    /// on a file.
    void ExecuteAsWritten(const QString& sql);
    /// The first value of the first row, Empty when there is none.
    QVariant QueryValue(const QString& sql);
    /// Prepares one SELECT and runs nothing; anything else is refused.
    QueryDescription Describe(const QString& sql);
    /// Returns the stored columns that a SELECT reads anywhere: in its result, conditions and
    /// order, through views and sub-selects. Does not run it.
    std::vector<StoredColumn> ColumnsRead(const QString& sql);

    /// Begin takes the write lock. They nest, and cover changes of tables and views too. A commit
    /// that fails leaves the transaction open.
    void Begin();
    void Commit();
    void Rollback();
    bool InTransaction() const { return m_depth > 0; }

    /// The key given by the last INSERT or new record; 0 when that table has no counter or the
    /// save failed. "SELECT @@IDENTITY" asks the same.
    qint64 Identity() const { return m_identity; }

    // For the recordset and the catalogue.

    /// Throws when the connection is closed, or when its transaction was lost and has not been
    /// rolled back yet.
    Backend& GetBackend() const;
    /// Called before every write, in its transaction: rows not read yet are read while they are
    /// there. An empty name means all tables, as before changes of tables and views. `fields` are
    /// those of an update; without them the write counts as a change of the whole table.
    void BeforeWrite(const QString& table, const QStringList& fields = {});
    void SetIdentity(qint64 key) { m_identity = key; }
    /// Rises with every write, schema change and rollback that this connection made.
    quint64 Changes() const { return m_changes; }
    /// Returns a number that changes whenever another connection commits.
    qint64 DataVersion();
    void Watch(PendingRows* rows) { m_pending.append(rows); }
    void Forget(PendingRows* rows) { m_pending.removeAll(rows); }

    /// Ends when the connection is closed: whoever outlives it must ask before using it.
    std::weak_ptr<const void> Session() const { return m_backend; }

    // For work that only a database in a file allows. These throw on any other engine.

    FileBackend& GetFileBackend() const;
    // Short for the calls of the same names there.
    Database& File();
    Presence& Users();
    const Schema& CurrentSchema();
    std::shared_ptr<PreparedSelection> Prepare(const Jet::Tokens& tokens);
    void Bind(Statement& statement, const Jet::Tokens& tokens, int firstLiteral = 0);

private:
    friend class ReadLock;

    std::shared_ptr<Backend> m_backend;
    int m_depth = 0;  ///< of transactions
    QString m_connectionString;
    QString m_path;
    QList<PendingRows*> m_pending;
    qint64 m_identity = 0;
    quint64 m_changes = 0;
};

/// Holds the file's read lock while it lives, so that names, translations and rows belong together
/// whatever other users do. Keep it short, since they wait with their commits, and begin no write
/// inside: it would fail where it should wait for theirs.
class ReadLock {
public:
    explicit ReadLock(Connection& connection);
    ~ReadLock();
    Q_DISABLE_COPY_MOVE(ReadLock)

private:
    Connection& m_connection;
};

/// A transaction that is rolled back unless it was committed.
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
