#include "data/connection.h"

#include "data/catalogue.h"
#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/jet/parser.h"
#include "data/presence.h"
#include "data/sqlite/fieldrule.h"
#include "util/values/clock.h"
#include "util/values/value.h"

#include <QCache>
#include <QScopeGuard>

#include <algorithm>
#include <optional>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

QString ValueOf(const QString& connectionString, const QString& key) {
    for (const QStringView part : QStringView(connectionString).split(u';')) {
        const qsizetype sign = part.indexOf(u'=');
        if (sign > 0 && part.first(sign).trimmed().compare(key, Qt::CaseInsensitive) == 0)
            return part.sliced(sign + 1).trimmed().toString();
    }
    return {};
}

/// Errors carry the text that the caller wrote.
template <class Work>
auto WithSql(const QString& sql, const Work& work) {
    try {
        return work();
    } catch (DbError& error) {
        error.SetSql(sql);
        throw;
    }
}

/// The fixed parameters stand behind the literals; most statements use none of them.
void BindFixed(Statement& statement, int literals, qint64 identity) {
    if (sqlite3_bind_parameter_count(statement.Handle()) <= literals)
        return;
    using Jet::Parameters;
    const QDateTime now = Values::Now();
    const QDateTime today(now.date(), QTime(0, 0), Qt::UTC);
    const QDateTime time(QDate(1899, 12, 30), now.time(), Qt::UTC);
    statement.Bind(Parameters::Of(Parameters::Now, literals), QVariant(now));
    statement.Bind(Parameters::Of(Parameters::Today, literals), QVariant(today));
    statement.Bind(Parameters::Of(Parameters::TimeOfDay, literals), QVariant(time));
    statement.Bind(Parameters::Of(Parameters::Identity, literals), identity);
}

/// Most texts hold no quote, and need no copy to be read.
void BindLiteral(Statement& statement, int parameter, const Jet::Tokens& tokens,
                 const Jet::Token& token) {
    if (token.kind == Jet::Token::Kind::Text) {
        const QStringView written = tokens.Written(token);
        const QStringView text = written.sliced(1).chopped(1);
        if (!text.contains(written.front())) {
            statement.BindText(parameter, text);
            return;
        }
    }
    statement.Bind(parameter, tokens.LiteralValue(token));
}

/// Whether a field keeps the literal as it is. May say no to one that does.
bool Fits(const Jet::Token& token, const FieldRule& field) {
    switch (token.kind) {
        case Jet::Token::Kind::Text:
            return Ado::IsText(field.type) && token.length - 2 <= field.size;
        case Jet::Token::Kind::Whole:
            return field.type == Ado::Integer || field.type == Ado::Double;
        case Jet::Token::Kind::Fraction:
            return field.type == Ado::Double;
        case Jet::Token::Kind::Date:
            return field.type == Ado::Date;
        default:
            return false;
    }
}

}  // namespace

/// A statement under its shape. What was parsed holds for ever, the translation until the file's
/// schema changes.
struct Connection::CachedStatement {
    Jet::Statement syntax;
    quint64 generation = 0;
    std::shared_ptr<PreparedSelection> selection;
    Jet::Change change;
    Statement statement;
};

struct Connection::OpenFile {
    explicit OpenFile(const QString& path)
        : presence(path),
          database(path),
          schema(database),
          version(database, "PRAGMA schema_version") {}

    bool LostTransaction() const { return depth > 0 && sqlite3_get_autocommit(database.Handle()); }
    void CheckSchema();
    void Translate(CachedStatement& cached, int literals);

    Presence presence;
    Database database;
    Schema schema;
    WriteLog writes;
    /// While it stands on its row, it holds the file's read lock.
    Statement version;
    qint64 schemaVersion = -1;
    quint64 generation = 0;  ///< rises when the schema is another one
    quint64 generationAtBegin = 0;
    int readings = 0;
    int depth = 0;  ///< of transactions
    /// Some hundreds of statements: as many as their shapes have room in so many characters.
    QCache<QString, std::shared_ptr<CachedStatement>> statements{50'000};
};

void Connection::OpenFile::CheckSchema() {
    version.Reset();
    version.Step();
    if (version.Int64(0) != schemaVersion) {
        schemaVersion = version.Int64(0);
        schema.Clear();
        writes.Note();
        ++generation;
    }
    // A transaction holds the lock itself, and no table can be dropped while a statement runs.
    if (depth > 0)
        version.Reset();
}

void Connection::OpenFile::Translate(CachedStatement& cached, int literals) {
    if (cached.generation == generation)
        return;
    const Jet::Translator translator(schema, literals);
    const auto translate = [&](const auto& statement) {
        if constexpr (std::is_same_v<decltype(statement), const Jet::Query&>) {
            auto prepared = std::make_shared<PreparedSelection>();
            prepared->query = statement;
            prepared->selection = translator.Translate(statement);
            prepared->rows = Statement(database, prepared->selection.rows);
            cached.selection = std::move(prepared);
        } else if constexpr (requires { translator.Translate(statement); }) {
            cached.change = translator.Translate(statement);
            cached.statement = Statement(database, cached.change.sql);
        }
    };
    std::visit(translate, cached.syntax);
    cached.generation = generation;
}

Connection::Connection() = default;

Connection::~Connection() {
    Close();
}

void Connection::Open(const QString& connectionString, QStringView engine) {
    Close();
    if (engine == serverEngine)
        throw DbError(DbError::Kind::Other, u"Работа с SQL Server пока не поддерживается."_s);

    const bool isPath = !connectionString.contains(u'=') || connectionString.startsWith(u'/');
    const QString path = isPath ? connectionString : ValueOf(connectionString, u"Data Source"_s);
    DbFile::RequireOurs(path);
    m_file = std::make_shared<OpenFile>(path);
    m_connectionString = connectionString;
    m_path = path;
}

void Connection::Close() {
    m_pending.clear();
    m_file.reset();
    m_connectionString.clear();
    m_path.clear();
    m_identity = 0;
}

QString Connection::Property(const QString& name) const {
    return name == u"Data Source" ? m_path : ValueOf(m_connectionString, name);
}

Connection::OpenFile& Connection::Opened() const {
    if (!m_file)
        throw DbError(DbError::Kind::Other, u"База данных не открыта."_s);
    // After a full disk or a broken network SQLite rolls back by itself. Statements that follow
    // would be saved one by one, without those before them.
    if (m_file->LostTransaction())
        throw DbError(DbError::Kind::Other,
                      u"Из-за сбоя при записи все изменения этой операции отменены."_s);
    return *m_file;
}

std::shared_ptr<Connection::CachedStatement> Connection::Find(const Jet::Tokens& tokens) {
    auto& all = Opened().statements;
    if (const auto* cached = all.object(tokens.Shape()))
        return *cached;
    auto cached = std::make_shared<CachedStatement>();
    cached->syntax = Jet::Parse(tokens);
    all.insert(tokens.Shape(), new std::shared_ptr(cached), tokens.Shape().size());
    return cached;
}

int Connection::Execute(const QString& sql) {
    return WithSql(sql, [&] {
        const Jet::Tokens tokens(sql);
        const std::shared_ptr<CachedStatement> cached = Find(tokens);
        const auto run = [&](const auto& statement) {
            if constexpr (std::is_same_v<decltype(statement), const Jet::Query&>) {
                FirstValue(tokens);
                return 0;
            } else if constexpr (requires { Catalogue(*this).Run(statement); }) {
                Transaction transaction(*this);
                BeforeWrite({});
                Catalogue(*this).Run(statement);
                transaction.Commit();
                return 0;
            } else {
                return Change(*cached, tokens);
            }
        };
        return std::visit(run, cached->syntax);
    });
}

int Connection::Change(CachedStatement& cached, const Jet::Tokens& tokens) {
    OpenFile& file = Opened();
    qint64 key = 0;
    const auto tellKey = qScopeGuard([&] {
        if (std::holds_alternative<Jet::Insert>(cached.syntax))
            m_identity = key;
    });
    std::optional<Transaction> transaction;
    if (file.depth == 0)
        transaction.emplace(*this);
    file.CheckSchema();
    file.Translate(cached, int(tokens.Literals().size()));
    BeforeWrite(cached.change.table, cached.change.fields);

    Bind(cached.statement, tokens);
    for (const Jet::StoredLiteral& literal : cached.change.literals) {
        const Jet::Token& token = tokens[tokens.Literals()[literal.literal]];
        const FieldRule field = {literal.field, literal.type, literal.size, literal.nullable};
        if (!Fits(token, field))
            cached.statement.Bind(literal.literal + 1,
                                  ConvertFor(field, tokens.LiteralValue(token)));
    }
    cached.statement.Step();

    const int rows = sqlite3_changes(file.database.Handle());
    if (transaction)
        transaction->Commit();
    if (cached.change.counter && rows > 0)
        key = sqlite3_last_insert_rowid(file.database.Handle());
    return rows;
}

QVariant Connection::QueryValue(const QString& sql) {
    return WithSql(sql, [&] { return FirstValue(Jet::Tokens(sql)); });
}

QVariant Connection::FirstValue(const Jet::Tokens& tokens) {
    const ReadLock lock(*this);
    const std::shared_ptr<PreparedSelection> prepared = Prepare(tokens);
    Bind(prepared->rows, tokens);
    const StatementReset reset(prepared->rows);
    if (!prepared->rows.Step())
        return {};
    return prepared->rows.Value(0, prepared->selection.columns.front().type);
}

QueryDescription Connection::Describe(const QString& sql) {
    return WithSql(sql, [&]() -> QueryDescription {
        const std::shared_ptr<PreparedSelection> prepared = Prepare(Jet::Tokens(sql));
        const Jet::Selection& selection = prepared->selection;
        return {selection.columns, selection.tables, selection.updatable, selection.keyed};
    });
}

std::vector<Database::Column> Connection::ColumnsRead(const QString& sql) {
    return WithSql(sql,
                   [&] { return File().ColumnsRead(Prepare(Jet::Tokens(sql))->selection.rows); });
}

std::shared_ptr<PreparedSelection> Connection::Prepare(const Jet::Tokens& tokens) {
    const ReadLock lock(*this);
    const std::shared_ptr<CachedStatement> cached = Find(tokens);
    if (!std::holds_alternative<Jet::Query>(cached->syntax))
        throw DbError::Syntax(u"здесь нужен запрос SELECT."_s);
    Opened().Translate(*cached, int(tokens.Literals().size()));
    return cached->selection;
}

void Connection::Bind(Statement& statement, const Jet::Tokens& tokens, int firstLiteral) {
    int parameter = firstLiteral;
    for (const quint32 index : tokens.Literals())
        BindLiteral(statement, ++parameter, tokens, tokens[index]);
    BindFixed(statement, parameter, m_identity);
}

const WriteLog& Connection::Writes() const {
    return Opened().writes;
}

qint64 Connection::DataVersion() {
    Statement version(File(), "PRAGMA data_version");
    version.Step();
    return version.Int64(0);
}

void Connection::BeforeWrite(const QString& table, const QStringList& fields) {
    ++m_changes;
    Opened().writes.Note(table, fields);
    // Rows that load may let go of others.
    const QList<PendingRows*> pending = m_pending;
    for (PendingRows* rows : pending) {
        if (m_pending.contains(rows) && (table.isEmpty() || rows->ComeFrom(table))) {
            Forget(rows);
            rows->LoadNow();
        }
    }
}

void Connection::Begin() {
    OpenFile& file = Opened();
    file.database.Run(file.depth == 0 ? "BEGIN IMMEDIATE" : "SAVEPOINT nested");
    if (file.depth++ == 0)
        file.generationAtBegin = file.generation;
}

void Connection::Commit() {
    OpenFile& file = Opened();
    file.database.Run(file.depth > 1 ? "RELEASE nested" : "COMMIT");
    --file.depth;
}

void Connection::Rollback() {
    if (!m_file || !m_file->LostTransaction())
        Opened().database.Run(m_file->depth > 1 ? "ROLLBACK TO nested; RELEASE nested"
                                                : "ROLLBACK");
    --m_file->depth;
    ++m_changes;
    m_file->writes.Note();
    // The next change of tables, here or elsewhere, will use the same version number again.
    if (m_file->generation != m_file->generationAtBegin)
        m_file->schemaVersion = -1;
}

bool Connection::InTransaction() const {
    return m_file && m_file->depth > 0;
}

Database& Connection::File() {
    return Opened().database;
}

const Schema& Connection::CurrentSchema() {
    const ReadLock lock(*this);
    return Opened().schema;
}

Presence& Connection::Users() {
    return Opened().presence;
}

ReadLock::ReadLock(Connection& connection) : m_connection(connection) {
    Connection::OpenFile& file = connection.Opened();
    if (file.readings == 0)
        file.CheckSchema();
    ++file.readings;
}

ReadLock::~ReadLock() {
    Connection::OpenFile& file = *m_connection.m_file;
    if (--file.readings == 0)
        file.version.Reset();
}

Transaction::~Transaction() {
    if (!m_open)
        return;
    try {
        m_connection.Rollback();
    } catch (const DbError&) {
        // Closed meanwhile: nothing is left to roll back.
    }
}

void Transaction::Commit() {
    m_connection.Commit();
    m_open = false;
}
