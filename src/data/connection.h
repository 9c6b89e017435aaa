#pragma once

#include "data/jet/syntax.h"
#include "data/jet/tokens.h"
#include "data/jet/translator.h"
#include "data/schema.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "data/writelog.h"

#include <QList>
#include <QString>
#include <QStringList>
#include <QVariant>

#include <memory>
#include <vector>

class Presence;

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

/// A SELECT ready to run again with other literals. Shared by all statements of its shape, and good
/// only inside the `ReadLock` in which it was handed out.
struct PreparedSelection {
    Jet::Query query;
    Jet::Selection selection;
    Statement rows;
    Statement keys;  ///< prepared when first run
    Statement row;   ///< likewise
};

/// One open database and the road of every statement: Jet text in, rows or a count out. The object
/// is created closed, lives for the whole run and is opened and closed again.
///
/// One thread. No call runs the event loop, and no lock is held between calls except by a
/// transaction, so other users can always write.
class Connection {
public:
    Connection();
    ~Connection();
    Q_DISABLE_COPY_MOVE(Connection)

    enum State : int { Closed = 0, IsOpen = 1 };
    int GetState() const { return m_file ? IsOpen : Closed; }

    /// The stored names of the engines.
    static constexpr QStringView fileEngine = u"MS Access";
    static constexpr QStringView serverEngine = u"MS SQL";

    /// Of the connection string `Data Source`, `Server`, `Initial Catalog` and `User ID` count; a
    /// text without "=", or one that starts with "/", is the path itself. A missing file fails to
    /// open, none is created.
    void Open(const QString& connectionString, QStringView engine = fileEngine);
    void Close();
    /// Empty while nothing is open. With another path put into it, it opens the other file.
    QString ConnectionString() const { return m_connectionString; }
    QString Path() const { return m_path; }
    /// Properties by their names: "Data Source", "Data Source Name", "User ID". Empty: unknown.
    QString Property(const QString& name) const;

    /// Runs exactly one statement and tells how many rows it changed. The rows of a SELECT are
    /// dropped.
    int Execute(const QString& sql);
    /// The first value of the first row, Empty when there is none.
    QVariant QueryValue(const QString& sql);
    /// Prepares one SELECT and runs nothing; anything else is refused.
    QueryDescription Describe(const QString& sql);
    /// Returns the stored columns that a SELECT reads anywhere: in its result, conditions and
    /// order, through views and sub-selects. Does not run it.
    std::vector<Database::Column> ColumnsRead(const QString& sql);

    /// Begin takes the write lock. They nest, and cover changes of tables and views too. A commit
    /// that fails leaves the transaction open.
    void Begin();
    void Commit();
    void Rollback();
    bool InTransaction() const;

    /// The key given by the last INSERT or new record; 0 when that table has no counter or the
    /// save failed. "SELECT @@IDENTITY" asks the same.
    qint64 Identity() const { return m_identity; }

    // For the recordset and the catalogue.

    /// The selection of a SELECT, kept by its shape; its schema is the file's present one. Whoever
    /// runs it does so inside one `ReadLock`.
    std::shared_ptr<PreparedSelection> Prepare(const Jet::Tokens& tokens);
    /// Binds the literals of the text and the fixed parameters. `firstLiteral`: how many literals
    /// of another text, bound before, go ahead of these.
    void Bind(Statement& statement, const Jet::Tokens& tokens, int firstLiteral = 0);
    /// Called before every write, in its transaction: rows not read yet are read while they are
    /// there. An empty name means all tables, as before changes of tables and views. `fields` are
    /// those of an update; without them the write counts as a change of the whole table.
    void BeforeWrite(const QString& table, const QStringList& fields = {});
    /// What this connection wrote, and when. A change of the schema counts whoever made it.
    const WriteLog& Writes() const;
    void SetIdentity(qint64 key) { m_identity = key; }
    /// Rises with every write, schema change and rollback that this connection made.
    quint64 Changes() const { return m_changes; }
    /// Returns a number that changes whenever another connection commits.
    qint64 DataVersion();
    void Watch(PendingRows* rows) { m_pending.append(rows); }
    void Forget(PendingRows* rows) { m_pending.removeAll(rows); }

    /// Ends when the connection is closed: whoever outlives it must ask before using it.
    std::weak_ptr<const void> Session() const { return m_file; }
    Database& File();
    const Schema& CurrentSchema();
    /// Who else has the file open, and the lock that keeps them out.
    Presence& Users();

private:
    friend class ReadLock;
    struct OpenFile;
    struct CachedStatement;

    OpenFile& Opened() const;
    std::shared_ptr<CachedStatement> Find(const Jet::Tokens& tokens);
    QVariant FirstValue(const Jet::Tokens& tokens);
    int Change(CachedStatement& cached, const Jet::Tokens& tokens);

    std::shared_ptr<OpenFile> m_file;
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
