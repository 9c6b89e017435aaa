/*
 * Opens a file or a server from a connection string and passes statements on to the backend made
 * for it. They get it through `GetBackend`, which refuses them while the connection is closed, its
 * transaction is lost or the user is being asked about a wait. The connection itself counts nested
 * transactions and changes, and lets pending rows read their old values before a write. The guard
 * classes at the end pair up the begin and end of locks, batches and transactions.
 */
#include "data/connection.h"

#include "data/backend.h"
#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/file/filebackend.h"
#include "data/odbc/serverbackend.h"
#include "data/patience.h"

using namespace Qt::StringLiterals;

namespace {

QString ValueOf(const QString& connectionString, const QString& key) {
    // The key ends at the first "=", so a value may contain more of them, but no ";". In "Data
    // Source=a=b; UID=x", the key "data source" gives "a=b". The first match wins, and parts
    // without a key are skipped.
    for (const QStringView part : QStringView(connectionString).split(u';')) {
        const qsizetype sign = part.indexOf(u'=');
        if (sign > 0 && part.first(sign).trimmed().compare(key, Qt::CaseInsensitive) == 0)
            return part.sliced(sign + 1).trimmed().toString();
    }
    return {};
}

ServerLogin ReadLogin(const QString& connectionString, const QString& password) {
    const auto either = [&](const QString& key, const QString& otherKey) {
        const QString value = ValueOf(connectionString, key);
        return value.isEmpty() ? ValueOf(connectionString, otherKey) : value;
    };
    // Only "no", in any letter case, turns encryption off; a string without the key demands it.
    const QString encrypt = ValueOf(connectionString, u"Encrypt"_s);
    return {.server = either(u"Data Source"_s, u"Server"_s),
            .database = either(u"Initial Catalog"_s, u"Database"_s),
            .user = either(u"User ID"_s, u"UID"_s),
            .password = password,
            .requiresEncryption = encrypt.compare(u"no", Qt::CaseInsensitive) != 0};
}

/// Adds the caller's SQL to errors.
template <class Work>
auto WithSql(const QString& sql, const Work& work) {
    try {
        return work();
    } catch (DbError& error) {
        error.SetSql(sql);
        throw;
    }
}

Backend::Level LevelAt(int depth) {
    return depth > 1 ? Backend::Level::Nested : Backend::Level::Outermost;
}

DbError NotOpen() {
    return {DbError::Kind::Other, u"База данных не открыта."_s};
}

}  // namespace

Connection::Connection() = default;

Connection::~Connection() {
    Close();
}

void Connection::Open(const QString& connectionString) {
    Close();
    // The test for "/" is needed for paths that contain "=", such as "/data/a=b.mdb".
    const bool isPath = !connectionString.contains(u'=') || connectionString.startsWith(u'/');
    const QString path = isPath ? connectionString : ValueOf(connectionString, u"Data Source"_s);
    DbFile::RequireOurs(path);
    // The members are set last: if the check or the backend's constructor throws, the connection
    // stays closed.
    m_backend = std::make_shared<FileBackend>(*this, path);
    m_connectionString = connectionString;
    m_path = path;
}

void Connection::OpenServer(const QString& connectionString, const QString& password,
                            const ServerTexts& texts) {
    Close();
    const ServerLogin login = ReadLogin(connectionString, password);
    m_backend = std::make_shared<ServerBackend>(*this, login, texts);
    m_connectionString = connectionString;
    m_path = login.database;
}

bool Connection::IsOnServer() const {
    return m_backend && !m_backend->AsFile();
}

void Connection::Close() {
    // Pending rows are dropped without being loaded. A `Transaction` that is still alive finds no
    // backend afterwards, and its destructor ignores that error.
    m_pending.clear();
    m_backend.reset();
    m_depth = 0;
    m_connectionString.clear();
    m_path.clear();
    m_identity = 0;
}

QString Connection::Property(const QString& name) const {
    if (name != u"Data Source")
        return ValueOf(m_connectionString, name);
    return IsOnServer() ? ReadLogin(m_connectionString, {}).server : m_path;
}

Backend& Connection::GetBackend() const {
    if (!m_backend)
        throw NotOpen();
    // After a failure such as a full disk, the engine rolls back by itself. The next statements of
    // the transaction would then be saved one by one, without the earlier ones.
    if (InTransaction() && m_backend->LostTransaction())
        throw m_backend->LossError();
    // Qt may deliver something that wants to read, while the user is asked whether he waits on.
    if (StatementTime::IsAsking())
        throw DbError(DbError::Kind::Reentrance, u"База данных ещё выполняет другую команду."_s);
    return *m_backend;
}

int Connection::Execute(const QString& sql) {
    return WithSql(sql, [&] { return GetBackend().Execute(sql); });
}

void Connection::ExecuteAsWritten(const QString& sql) {
    WithSql(sql, [&] { GetBackend().ExecuteAsWritten(sql); });
}

QVariant Connection::QueryValue(const QString& sql) {
    return WithSql(sql, [&] { return GetBackend().QueryValue(sql); });
}

QueryDescription Connection::Describe(const QString& sql) {
    return WithSql(sql, [&] { return GetBackend().Describe(sql); });
}

std::vector<StoredColumn> Connection::ColumnsRead(const QString& sql) {
    return WithSql(sql, [&] { return GetBackend().ColumnsRead(sql); });
}

void Connection::FindOthersWrites() {
    Backend& backend = GetBackend();
    const FileBackend* file = backend.AsFile();
    // Comparing marks of the write log shows whether the call found any writes, so `m_changes`
    // stays the same when there were none.
    const WriteLog::Mark before = file ? file->Writes().Now() : 0;
    backend.FindOthersWrites();
    // Rows whose keys are still the same may show a field of another table.
    if (file && file->Writes().Now() != before)
        ++m_changes;
}

qint64 Connection::DataVersion() {
    return GetBackend().DataVersion();
}

void Connection::BeforeWrite(const QString& table, const QStringList& fields) {
    ++m_changes;
    GetBackend().NoteWrite(table, fields);
    // Loading some rows can remove others from the list.
    const QList<PendingRows*> pending = m_pending;
    for (PendingRows* rows : pending) {
        // The copy may contain rows that have left `m_pending` since, so each is looked up again
        // before it is touched.
        if (m_pending.contains(rows) && (table.isEmpty() || rows->ComeFrom(table))) {
            Forget(rows);
            rows->LoadNow();
        }
    }
}

void Connection::Begin() {
    // The level is that of the new transaction: the first has depth 1 and is outermost, the second
    // has depth 2 and is nested. The count rises only after the backend has succeeded.
    GetBackend().Begin(LevelAt(m_depth + 1));
    ++m_depth;
}

void Connection::Commit() {
    // If this throws, the count stays as it is and the transaction remains open for a rollback.
    GetBackend().Commit(LevelAt(m_depth));
    --m_depth;
}

void Connection::Rollback() {
    // A lost transaction is allowed here, since only a rollback ends it.
    if (!m_backend)
        throw NotOpen();
    m_backend->Rollback(LevelAt(m_depth));
    --m_depth;
    // Rows that were read inside the transaction may show values that no longer exist.
    ++m_changes;
}

FileBackend& Connection::GetFileBackend() const {
    FileBackend* file = GetBackend().AsFile();
    if (!file)
        throw DbError(DbError::Kind::Other,
                      u"Это действие возможно только с файлом базы данных."_s);
    return *file;
}

Database& Connection::File() {
    return GetFileBackend().File();
}

Presence& Connection::Users() {
    return GetFileBackend().Users();
}

const Schema& Connection::CurrentSchema() {
    return GetFileBackend().CurrentSchema();
}

std::shared_ptr<PreparedSelection> Connection::Prepare(const Jet::Tokens& tokens) {
    return GetFileBackend().Prepare(tokens);
}

void Connection::Bind(Statement& statement, const Jet::Tokens& tokens, int firstLiteral) {
    GetFileBackend().Bind(statement, tokens, firstLiteral);
}

ReadLock::ReadLock(Connection& connection) : m_connection(connection) {
    connection.GetBackend().BeginReading();
}

ReadLock::~ReadLock() {
    // Doesn't use `GetBackend`, which throws after a lost transaction, as a destructor mustn't.
    // The connection has to stay open as long as the lock exists.
    m_connection.m_backend->EndReading();
}

ReadBatch::ReadBatch(Connection& connection) : m_backend(connection.m_backend) {
    if (const auto backend = m_backend.lock())
        backend->BeginBatch();
}

ReadBatch::~ReadBatch() {
    // Null when the connection was closed meanwhile, even if it was opened again: the new backend
    // never began this batch.
    if (const auto backend = m_backend.lock())
        backend->EndBatch();
}

Transaction::~Transaction() {
    if (!m_open)
        return;
    try {
        m_connection.Rollback();
    } catch (const DbError&) {
        // The connection was closed in the meantime, so there is nothing to roll back.
    }
}

void Transaction::Commit() {
    // Only a successful commit clears `m_open`; after a failed one the destructor rolls back.
    m_connection.Commit();
    m_open = false;
}
