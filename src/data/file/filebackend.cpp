#include "data/file/filebackend.h"

#include "data/dberror.h"
#include "data/duecopy.h"
#include "data/file/filequeryreader.h"
#include "data/file/filerowwriter.h"
#include "data/jet/parser.h"
#include "data/replica/member/membership.h"
#include "data/replica/member/recordedchange.h"
#include "data/sqlite/fieldrule.h"
#include "util/values/clock.h"
#include "util/values/value.h"

#include <QAbstractEventDispatcher>
#include <QScopeGuard>

#include <optional>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// A batch keeps its lock for at most so many milliseconds, or others could wait long to save.
constexpr int longestKept = 100;

/// Binds the parameters such as the present time, which follow the literals. Most statements use
/// none.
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

/// Binds a literal. A text without quotes inside, as most are, needs no copy.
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

/// Returns whether a field can store the literal without conversion. May return false for some that
/// it could.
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

/// A translated statement, which is found by its shape (see `Jet::Tokens`). The parsed syntax stays
/// valid; the translation must be renewed when the schema changes.
struct FileBackend::CachedStatement {
    Jet::Statement syntax;
    quint64 generation = 0;
    std::shared_ptr<PreparedSelection> selection;
    Jet::Change change;
    Statement statement;
};

FileBackend::FileBackend(Connection& connection, const QString& path)
    : m_connection(connection),
      m_presence(path),
      m_database(path),
      m_schema(m_database),
      m_catalogue(connection),
      m_counters(m_database),
      m_newKeys(m_database),
      m_version(m_database, "PRAGMA schema_version") {
    const std::optional<Replica::Membership> membership = Replica::Membership::Read(m_database);
    m_database.SetQueryOnly(membership && membership->readOnly);
    m_database.CheckAfterPause([this] { m_presence.Renew(); });
}

void FileBackend::CheckSchema() {
    m_version.Reset();
    m_version.Step();
    if (m_version.Int64(0) != m_schemaVersion) {
        m_schemaVersion = m_version.Int64(0);
        m_schema.Clear();
        m_writes.Note();
        ++m_generation;
    }
    // Inside a transaction the file is locked anyway, and an unfinished statement would prevent
    // tables from being dropped.
    if (m_connection.InTransaction())
        m_version.Reset();
}

void FileBackend::Translate(CachedStatement& cached, int literals) {
    if (cached.generation == m_generation)
        return;
    const Jet::Translator translator(m_schema, literals);
    const auto translate = [&](const auto& statement) {
        if constexpr (std::is_same_v<decltype(statement), const Jet::Query&>) {
            auto prepared = std::make_shared<PreparedSelection>();
            prepared->query = statement;
            prepared->selection = translator.Translate(statement);
            prepared->rows = Statement(m_database, prepared->selection.rows);
            cached.selection = std::move(prepared);
        } else if constexpr (requires { translator.Translate(statement); }) {
            cached.change = translator.Translate(statement);
            cached.statement = Statement(m_database, cached.change.sql);
        }
    };
    std::visit(translate, cached.syntax);
    cached.generation = m_generation;
}

std::shared_ptr<FileBackend::CachedStatement> FileBackend::Find(const Jet::Tokens& tokens) {
    if (const auto* cached = m_statements.object(tokens.Shape()))
        return *cached;
    auto cached = std::make_shared<CachedStatement>();
    cached->syntax = Jet::Parse(tokens);
    m_statements.insert(tokens.Shape(), new std::shared_ptr(cached), tokens.Shape().size());
    return cached;
}

int FileBackend::Execute(const QString& sql) {
    const Jet::Tokens tokens(sql);
    const std::shared_ptr<CachedStatement> cached = Find(tokens);
    const auto run = [&](const auto& statement) {
        if constexpr (std::is_same_v<decltype(statement), const Jet::Query&>) {
            FirstValue(tokens);
            return 0;
        } else if constexpr (requires(FileCatalogue catalogue) { catalogue.Run(statement); }) {
            Replica::RecordedChange change(m_connection);
            m_connection.BeforeWrite({});
            m_catalogue.Run(statement);
            change.Commit();
            return 0;
        } else {
            return Change(*cached, tokens);
        }
    };
    return std::visit(run, cached->syntax);
}

void FileBackend::ExecuteAsWritten(const QString&) {
    throw DbError(DbError::Kind::Other, u"Это действие возможно только на SQL Server."_s);
}

int FileBackend::Change(CachedStatement& cached, const Jet::Tokens& tokens) {
    qint64 key = 0;
    const auto tellKey = qScopeGuard([&] {
        if (std::holds_alternative<Jet::Insert>(cached.syntax))
            m_connection.SetIdentity(key);
    });
    std::optional<Transaction> transaction;
    if (!m_connection.InTransaction())
        transaction.emplace(m_connection);
    CheckSchema();
    Translate(cached, int(tokens.Literals().size()));
    m_connection.BeforeWrite(cached.change.table, cached.change.fields);

    Bind(cached.statement, tokens);
    for (const Jet::StoredLiteral& literal : cached.change.literals) {
        const Jet::Token& token = tokens[tokens.Literals()[literal.literal]];
        const FieldRule field = {literal.field, literal.type, literal.size, literal.nullable};
        if (!Fits(token, field))
            cached.statement.Bind(literal.literal + 1,
                                  ConvertFor(field, tokens.LiteralValue(token)));
    }
    cached.statement.Step();

    const int rows = sqlite3_changes(m_database.Handle());
    if (transaction)
        transaction->Commit();
    if (cached.change.counter && rows > 0)
        key = sqlite3_last_insert_rowid(m_database.Handle());
    return rows;
}

QVariant FileBackend::QueryValue(const QString& sql) {
    return FirstValue(Jet::Tokens(sql));
}

QVariant FileBackend::FirstValue(const Jet::Tokens& tokens) {
    const ReadLock lock(m_connection);
    const std::shared_ptr<PreparedSelection> prepared = Prepare(tokens);
    Bind(prepared->rows, tokens);
    const StatementReset reset(prepared->rows);
    if (!prepared->rows.Step())
        return {};
    return prepared->rows.Value(0, prepared->selection.columns.front().type);
}

QueryDescription FileBackend::Describe(const QString& sql) {
    const std::shared_ptr<PreparedSelection> prepared = Prepare(Jet::Tokens(sql));
    const Jet::Selection& selection = prepared->selection;
    return {selection.columns, selection.tables, selection.updatable, selection.keyed};
}

std::vector<StoredColumn> FileBackend::ColumnsRead(const QString& sql) {
    return m_database.ColumnsRead(Prepare(Jet::Tokens(sql))->selection.rows);
}

std::shared_ptr<PreparedSelection> FileBackend::Prepare(const Jet::Tokens& tokens) {
    const ReadLock lock(m_connection);
    const std::shared_ptr<CachedStatement> cached = Find(tokens);
    if (!std::holds_alternative<Jet::Query>(cached->syntax))
        throw DbError::Syntax(u"здесь нужен запрос SELECT."_s);
    Translate(*cached, int(tokens.Literals().size()));
    return cached->selection;
}

void FileBackend::Bind(Statement& statement, const Jet::Tokens& tokens, int firstLiteral) {
    int parameter = firstLiteral;
    for (const quint32 index : tokens.Literals())
        BindLiteral(statement, ++parameter, tokens, tokens[index]);
    BindFixed(statement, parameter, m_connection.Identity());
}

void FileBackend::Begin(Level level) {
    EndKeptReading();
    m_database.Run(level == Level::Nested ? "SAVEPOINT nested" : "BEGIN IMMEDIATE");
    m_counters.Begin();
    if (level == Level::Outermost) {
        m_generationAtBegin = m_generation;
        m_makesCopyDue = false;
        m_database.ForgetStop();
    }
}

void FileBackend::Commit(Level level) {
    if (level == Level::Outermost) {
        if (m_makesCopyDue)
            DueCopy::Note(m_database);
        m_counters.Raise();
    }
    m_database.Run(level == Level::Nested ? "RELEASE nested" : "COMMIT");
    m_counters.Committed();
}

void FileBackend::Rollback(Level level) {
    if (!sqlite3_get_autocommit(m_database.Handle()))
        m_database.Run(level == Level::Nested ? "ROLLBACK TO nested; RELEASE nested" : "ROLLBACK");
    if (level == Level::Outermost)
        m_database.ForgetStop();
    m_counters.RolledBack();
    m_writes.Note();
    // After the rollback, the next schema change will get the same version number, so it could go
    // unnoticed.
    if (m_generation != m_generationAtBegin)
        m_schemaVersion = -1;
}

bool FileBackend::LostTransaction() const {
    // Whoever stops one statement does not want half of the operation, even if its code would go on
    // without what the statement reads.
    return m_connection.InTransaction() &&
           (sqlite3_get_autocommit(m_database.Handle()) || m_database.WasStopped());
}

DbError FileBackend::LossError() const {
    return m_database.WasStopped() ? DbError::Stopped(true) : Backend::LossError();
}

void FileBackend::BeginReading() {
    // While a batch keeps the lock, nobody can have changed the schema.
    if (m_readings == 0 && !m_kept.isValid())
        CheckSchema();
    ++m_readings;
}

void FileBackend::EndReading() noexcept {
    if (--m_readings > 0)
        return;
    if (m_batches == 0 || m_connection.InTransaction())
        m_version.Reset();
    else if (!m_kept.isValid())
        m_kept.start();
    else if (m_kept.hasExpired(longestKept))
        EndKeptReading();
}

void FileBackend::BeginBatch() {
    if (++m_batches > 1)
        return;
    m_loop = std::make_unique<QObject>();
    // Whoever asks the user something runs events, and others must be able to write meanwhile.
    if (const auto* events = QAbstractEventDispatcher::instance()) {
        for (const auto signal :
             {&QAbstractEventDispatcher::aboutToBlock, &QAbstractEventDispatcher::awake})
            QObject::connect(events, signal, m_loop.get(), [this] { EndKeptReading(); });
    }
}

void FileBackend::EndBatch() noexcept {
    if (--m_batches > 0)
        return;
    m_loop.reset();
    EndKeptReading();
}

void FileBackend::EndKeptReading() noexcept {
    // Nothing may touch the file while SQLite waits for an answer in the middle of a statement.
    if (m_readings > 0 || !m_kept.isValid() || StatementTime::IsAsking())
        return;
    m_kept.invalidate();
    m_version.Reset();
}

void FileBackend::NoteWrite(const QString& table, const QStringList& fields) {
    m_writes.Note(table, fields);
    m_counters.Note(table);
    m_newKeys.BeginStatement();
    m_makesCopyDue |= !m_writesNotes;
}

void FileBackend::FindOthersWrites() {
    const ReadLock lock(m_connection);
    m_counters.FindOthersWrites(m_writes);
}

qint64 FileBackend::DataVersion() {
    const ReadLock lock(m_connection);
    Statement version(m_database, "PRAGMA data_version");
    version.Step();
    return version.Int64(0);
}

std::unique_ptr<QueryReader> FileBackend::NewReader(const QString& source) {
    return std::make_unique<FileQueryReader>(m_connection, source);
}

std::unique_ptr<RowWriter> FileBackend::NewWriter() {
    return std::make_unique<FileRowWriter>(m_connection);
}

const Schema& FileBackend::CurrentSchema() {
    const ReadLock lock(m_connection);
    return m_schema;
}
