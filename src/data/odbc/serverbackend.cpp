/*
 * Carries out Jet SQL on a server. `Execute` sorts a statement by its first words: a SELECT is
 * only run, while an INSERT goes through `Insert` to learn the new key, and schema changes go to
 * the catalogue or to `ExecuteAsWritten`. Translation comes before `BeforeWrite`, so a refused
 * statement announces no write. The connection keeps the last key, which replaces @@IDENTITY in
 * later statements. `Select` analyses queries for the readers and caches the result by shape until
 * the schema version changes.
 */
#include "data/odbc/serverbackend.h"

#include "data/jet/parser.h"
#include "data/odbc/queries/serverqueryreader.h"
#include "data/odbc/serverrowwriter.h"

#include <QScopeGuard>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

DbError SecondStatement() {
    return DbError::Syntax(u"за один раз выполняется только одна команда."_s);
}

/// Returns the SQL without its final ";" and with the last key instead of @@IDENTITY, since the
/// server would return keys that its triggers have created. Throws when there is a second
/// statement.
QString OneStatement(const QString& sql, qint64 identity) {
    if (!sql.contains(u';') && !sql.contains(u'@'))
        return sql;
    const Jet::Tokens tokens(sql);
    QString text = sql;
    // Goes backwards, so that a replacement doesn't shift the positions of tokens still to come.
    // The last token only marks the end. A ";" just before it is cut off, so "DELETE FROM t;"
    // passes, and any earlier ";" throws.
    for (size_t i = tokens.Size() - 1; i-- > 0;) {
        const Jet::Token& token = tokens[i];
        if (tokens.IsWord(token, u"@@IDENTITY"))
            text.replace(token.start, token.length, u"(%1)"_s.arg(identity));
        else if (tokens.IsSymbol(token, u";") && i + 2 == tokens.Size())
            text.truncate(token.start);
        else if (tokens.IsSymbol(token, u";"))
            throw SecondStatement();
    }
    return text;
}

/// Returns the table or view whose columns the statement may change, or an empty text.
QString ReshapedBy(const QString& sql) {
    const Jet::Tokens tokens(sql);
    const auto begins = [&](QStringView verb, QStringView object) {
        return tokens.Size() > 3 && tokens.IsWord(tokens[0], verb) &&
               tokens.IsWord(tokens[1], object);
    };
    return begins(u"ALTER", u"TABLE") || begins(u"CREATE", u"VIEW") ? tokens.Value(tokens[2])
                                                                    : QString();
}

// Also returns null for a statement that parses but is no query. `ServerSelection::From` accepts
// null and then relies on the server's description alone.
std::shared_ptr<const Jet::Query> ParseOrNull(const QString& sql) {
    try {
        Jet::Statement parsed = Jet::Parse(Jet::Tokens(sql));
        if (auto* query = std::get_if<Jet::Query>(&parsed))
            return std::make_shared<const Jet::Query>(std::move(*query));
    } catch (const DbError&) {
        // The server has accepted it, so it is in the server's own dialect.
    }
    return nullptr;
}

}  // namespace

// `m_catalogue` receives a reference to `m_link`, so the link must stay declared before it in the
// class.
ServerBackend::ServerBackend(Connection& connection, ServerLogin login, const ServerTexts& texts)
    : m_connection(connection), m_link(std::move(login), texts), m_catalogue(connection, m_link) {}

QString ServerBackend::Translate(const QString& sql) {
    const auto typeOf = [this](const QString& table, const QString& field) {
        const SchemaTable* found = m_catalogue.FindTableOrView(table);
        const SchemaColumn* column = found ? found->Find(field) : nullptr;
        return column ? column->type : 0;
    };
    // @@IDENTITY is replaced before the translation, which therefore sees a plain number in its
    // place.
    return m_link.Texts().translate(OneStatement(sql, m_connection.Identity()), typeOf);
}

QString ServerBackend::TranslateSelect(const QString& sql) {
    const QString statement = Translate(sql);
    if (!m_link.Texts().isSingleSelect(statement))
        throw DbError::Syntax(u"здесь нужен запрос SELECT."_s);
    return statement;
}

QString ServerBackend::TranslateWrite(const QString& sql) {
    const QString statement = Translate(sql);
    if (!m_link.Texts().isSingleWrite(statement))
        throw SecondStatement();
    return statement;
}

// Views and unknown names give an empty text, which `BeforeWrite` takes as a write to any table.
QString ServerBackend::StoredTableName(const QString& name) const {
    const SchemaTable* table = m_catalogue.FindTable(name);
    return table ? table->name : QString();
}

int ServerBackend::Execute(const QString& sql) {
    const Jet::Tokens tokens(sql);
    const auto isWord = [&](size_t index, QStringView word) {
        // The bound leaves room for one more token before the end mark, so a matched word is never
        // the last of the statement.
        return index + 2 < tokens.Size() && tokens.IsWord(tokens[index], word);
    };
    if (isWord(0, u"SELECT") || tokens.IsSymbol(tokens[0], u"(")) {
        QueryValue(sql);
        return 0;
    }
    if (isWord(0, u"INSERT") && isWord(1, u"INTO"))
        return InsertByText(tokens);
    // "ALTER TABLE t DROP COLUMN c" has six tokens and the end mark, hence 7. Longer forms, such
    // as a list of columns, are run as written instead.
    if (isWord(0, u"ALTER") && isWord(3, u"DROP") && isWord(4, u"COLUMN") && tokens.Size() == 7) {
        m_catalogue.DropColumn(tokens.Value(tokens[2]), tokens.Value(tokens[5]));
        return 0;
    }

    const bool updates = isWord(0, u"UPDATE");
    if (!updates && !isWord(0, u"DELETE")) {
        ExecuteAsWritten(Translate(sql));
        return 0;
    }
    const QString statement = TranslateWrite(sql);
    // "DELETE t.* FROM" may name an alias, so it counts as a write to any table.
    const bool namesTable = updates || isWord(1, u"FROM");
    // The table's name is token 1 in "UPDATE t SET" and token 2 in "DELETE FROM t".
    m_connection.BeforeWrite(namesTable ? StoredTableName(tokens.Value(tokens[updates ? 1 : 2]))
                                        : QString());
    return m_link.Write(statement);
}

void ServerBackend::ExecuteAsWritten(const QString& sql) {
    m_connection.BeforeWrite({});
    const QString reshaped = ReshapedBy(sql);
    // Other statements, such as BACKUP, can't run in a transaction.
    std::optional<Transaction> transaction;
    // The new shape and the refreshed views must be stored together, so `Commit` comes only after
    // `RefreshViewsOver`.
    if (!reshaped.isEmpty())
        transaction.emplace(m_connection);
    // Noted before the statement runs, so that it is noted even if the statement throws.
    m_link.NoteSchemaChange();
    const QString& restore = m_link.Texts().restore;
    // Every text starts with an empty one, so without the first test a server that has no
    // `restore` would run everything as a restore.
    if (!restore.isEmpty() && sql.startsWith(restore))
        m_link.RunRestore(sql);
    else
        m_link.Run(sql);
    if (transaction) {
        m_catalogue.RefreshViewsOver(reshaped);
        transaction->Commit();
    }
}

int ServerBackend::InsertByText(const Jet::Tokens& tokens) {
    // Clears the last key if anything below throws. It can't be cleared right here, since
    // `TranslateWrite` may still need it for @@IDENTITY in this very INSERT.
    auto forgetKey = qScopeGuard([this] { m_connection.SetIdentity(0); });
    const QString statement = TranslateWrite(tokens.Text());
    QStringList fields;
    // From "INSERT INTO t (ID, Name)" this collects ID and Name, by which `Insert` sees whether
    // the statement supplies the counter itself. Without a list, `fields` stays empty.
    if (tokens.IsSymbol(tokens[3], u"(")) {
        for (size_t i = 4; i < tokens.Size() && !tokens.IsSymbol(tokens[i], u")"); ++i) {
            if (tokens[i].IsName())
                fields += tokens.Value(tokens[i]);
        }
    }
    QString table = tokens.Value(tokens[2]);
    // The key belongs to a table, so a view is replaced by the first table that its description
    // lists. `value(0)` gives an empty text if there is none.
    if (m_catalogue.FindView(table))
        table = Select(u"SELECT * FROM [%1]"_s.arg(table))->description.tables.value(0);
    const int rows = Insert(statement, {}, table, fields);
    forgetKey.dismiss();
    return rows;
}

int ServerBackend::Insert(const QString& statement, const QVariantList& values,
                          const QString& table, const QStringList& fields) {
    const ServerTexts& texts = m_link.Texts();
    const SchemaTable* found = m_catalogue.FindTable(table);
    const QString name = found ? found->name : QString();
    const QString key = found ? found->key : QString();
    m_connection.BeforeWrite(name);
    m_connection.SetIdentity(0);
    // Without a counter there is no key to ask for, and the identity stays 0.
    if (key.isEmpty())
        return m_link.Write(statement, values);

    const auto run = [&] {
        const OdbcResult result = m_link.Run(statement + u"; "_s + texts.identity, values);
        // The answer (17, 1) means key 17 and one row. With (17) alone, the driver's count is
        // used. If no row was added, the identity becomes 0 whatever key was returned.
        const bool isCounted = !result.rows.empty() && result.columns.size() > 1;
        const int rows = isCounted ? result.rows[0][1].toInt() : result.changed;
        m_connection.SetIdentity(rows > 0 ? result.FirstValue().toLongLong() : 0);
        return rows;
    };
    if (!fields.contains(key, Qt::CaseInsensitive))
        return run();
    // Stands before the guard, so nothing is switched back if this statement itself fails.
    m_link.Run(texts.allowOwnKeys.arg(StandardName(name)));
    // The setting outlives a rollback, and would make every ordinary INSERT fail.
    const auto forbid =
        qScopeGuard([&] { m_link.Restore(texts.forbidOwnKeys.arg(StandardName(name))); });
    return run();
}

void ServerBackend::BeginReading() {
    // Must come first: if it throws, the catalogue isn't held yet.
    m_link.RequireServer();
    m_catalogue.Hold();
}

QVariant ServerBackend::QueryValue(const QString& sql) {
    QVariant value;
    // Takes the first column of the first row and returns false to ask for no more. Without rows,
    // the value stays invalid.
    m_link.Run(TranslateSelect(sql), {}, [&](OdbcRow& row) {
        value = row.front();
        return false;
    });
    return value;
}

std::shared_ptr<const ServerSelection> ServerBackend::Select(const QString& sql) {
    // Stores the current version and compares it with the previous one in a single step. Kept
    // selections may describe columns that have changed since.
    if (std::exchange(m_selectionsVersion, m_link.SchemaVersion()) != m_link.SchemaVersion())
        m_selections.clear();
    const QString shape = Jet::Tokens(sql).Shape();
    if (const auto* kept = m_selections.object(shape))
        return *kept;

    // Held until the selection is built, because `ServerSelection::From` works with pointers into
    // the catalogue.
    const ReadLock lock(m_connection);
    const ServerTexts& texts = m_link.Texts();
    const std::vector<ServerColumn> described = m_link.Describe(TranslateSelect(sql));
    const auto selection = std::make_shared<const ServerSelection>(
        ServerSelection::From(described, ParseOrNull(texts.outline(sql)), m_catalogue));
    // The cost is the shape's length, so about 2,500 shapes of 200 characters fit into the limit
    // of 500,000. The cache owns only a shared pointer, so a selection that it drops stays valid
    // for its users.
    if (!shape.isEmpty())
        m_selections.insert(shape, new std::shared_ptr(selection), shape.size());
    return selection;
}

bool ServerBackend::IsFirstHere() {
    return m_link.Run(m_link.Texts().isOnlySession).FirstValue().toInt() == 1;
}

QueryDescription ServerBackend::Describe(const QString& sql) {
    return Select(sql)->description;
}

std::vector<StoredColumn> ServerBackend::ColumnsRead(const QString& sql) {
    const ReadLock lock(m_connection);
    // Rights depend on the result, so it must not come from a view that has changed since.
    const std::vector<CatalogueTable> tables = m_catalogue.Tables();
    if (const auto selection = Select(sql); selection->reads)
        return selection->reads->columns;
    // Without an analysis, the query might read anything, so every column of every table counts as
    // read.
    std::vector<StoredColumn> all;
    for (const CatalogueTable& listed : tables) {
        if (const SchemaTable* table = m_catalogue.FindTable(listed.name)) {
            for (const SchemaColumn& column : table->columns)
                all.push_back({table->name, column.name});
        }
    }
    return all;
}

std::unique_ptr<QueryReader> ServerBackend::NewReader(const QString& source) {
    // The reader keeps a reference to this backend and must not outlive it.
    return std::make_unique<ServerQueryReader>(m_connection, *this, source);
}

std::unique_ptr<RowWriter> ServerBackend::NewWriter() {
    return std::make_unique<ServerRowWriter>(m_connection, *this);
}
