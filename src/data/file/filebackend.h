#pragma once

#include "data/backend.h"
#include "data/file/filecatalogue.h"
#include "data/jet/translator.h"
#include "data/presence.h"
#include "data/replica/member/newkeys.h"
#include "data/schema.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "data/writelog.h"

#include <QCache>

/// A SELECT ready to run again with other literals. Shared by all statements of its shape, and good
/// only inside the `ReadLock` in which it was handed out.
struct PreparedSelection {
    Jet::Query query;
    Jet::Selection selection;
    Statement rows;
    Statement keys;  ///< prepared when first run
    Statement row;   ///< likewise
};

/// A database in a file: translates statements for SQLite, keeps them by their shape and runs them.
class FileBackend final : public Backend {
public:
    /// Opens the file; the caller has looked at its kind before.
    FileBackend(Connection& connection, const QString& path);

    int Execute(const QString& sql) override;
    void ExecuteAsWritten(const QString& sql) override;
    QVariant QueryValue(const QString& sql) override;
    QueryDescription Describe(const QString& sql) override;
    std::vector<StoredColumn> ColumnsRead(const QString& sql) override;

    void Begin(Level level) override;
    void Commit(Level level) override;
    void Rollback(Level level) override;
    bool LostTransaction() const override;

    void BeginReading() override;
    void EndReading() noexcept override;

    void NoteWrite(const QString& table, const QStringList& fields) override;
    qint64 DataVersion() override;
    bool IsFirstHere() override { return Users().FirstHere(); }

    std::unique_ptr<QueryReader> NewReader(const QString& source) override;
    std::unique_ptr<RowWriter> NewWriter() override;
    CatalogueBackend& GetCatalogue() override { return m_catalogue; }
    FileBackend* AsFile() override { return this; }

    /// The selection of a SELECT, kept by its shape; its schema is the file's present one. Whoever
    /// runs it does so inside one `ReadLock`.
    std::shared_ptr<PreparedSelection> Prepare(const Jet::Tokens& tokens);
    /// Binds the literals of the text and the fixed parameters. `firstLiteral`: how many literals
    /// of another text, bound before, go ahead of these.
    void Bind(Statement& statement, const Jet::Tokens& tokens, int firstLiteral = 0);

    Database& File() { return m_database; }
    const Schema& CurrentSchema();
    /// Who else has the file open, and the lock that keeps them out.
    Presence& Users() { return m_presence; }
    /// What this connection wrote, and when. A change of the schema counts whoever made it.
    const WriteLog& Writes() const { return m_writes; }

private:
    struct CachedStatement;

    void CheckSchema();
    std::shared_ptr<CachedStatement> Find(const Jet::Tokens& tokens);
    void Translate(CachedStatement& cached, int literals);
    QVariant FirstValue(const Jet::Tokens& tokens);
    int Change(CachedStatement& cached, const Jet::Tokens& tokens);

    Connection& m_connection;
    Presence m_presence;
    Database m_database;
    Schema m_schema;
    FileCatalogue m_catalogue;
    WriteLog m_writes;
    Replica::NewKeys m_newKeys;
    /// While it stands on its row, it holds the file's read lock.
    Statement m_version;
    qint64 m_schemaVersion = -1;
    quint64 m_generation = 0;  ///< rises when the schema is another one
    quint64 m_generationAtBegin = 0;
    int m_readings = 0;
    /// Some hundreds of statements: as many as their shapes have room in so many characters.
    QCache<QString, std::shared_ptr<CachedStatement>> m_statements{50'000};
};
