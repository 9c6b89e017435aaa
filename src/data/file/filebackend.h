#pragma once

#include "data/backend.h"
#include "data/file/filecatalogue.h"
#include "data/file/writecounters.h"
#include "data/jet/translator.h"
#include "data/presence.h"
#include "data/replica/member/newkeys.h"
#include "data/schema.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "data/writelog.h"

#include <QCache>
#include <QElapsedTimer>

#include <utility>

/// A prepared SELECT, which can be run again with other literals. All statements of the same shape
/// share it, so it may be used only inside the `ReadLock` in which it was returned.
struct PreparedSelection {
    Jet::Query query;
    Jet::Selection selection;
    Statement rows;
    Statement keys;  ///< prepared at first use
    Statement row;   ///< prepared at first use
};

/// A database in a file. Translates statements for SQLite, runs them and keeps the translations.
class FileBackend final : public Backend {
public:
    /// Opens the file. The caller must have checked its kind.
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
    DbError LossError() const override;

    void BeginReading() override;
    void EndReading() noexcept override;
    void BeginBatch() override;
    void EndBatch() noexcept override;

    void NoteWrite(const QString& table, const QStringList& fields) override;
    void FindOthersWrites() override;
    qint64 DataVersion() override;
    bool IsFirstHere() override { return Users().FirstHere(); }

    std::unique_ptr<QueryReader> NewReader(const QString& source) override;
    std::unique_ptr<RowWriter> NewWriter() override;
    CatalogueBackend& GetCatalogue() override { return m_catalogue; }
    FileBackend* AsFile() override { return this; }

    /// Returns the translated SELECT for the present schema. Keep it and run it inside one
    /// `ReadLock`.
    std::shared_ptr<PreparedSelection> Prepare(const Jet::Tokens& tokens);
    /// Binds the literals of the text and parameters such as the present time. `firstLiteral` is
    /// the number of literals that another text has bound before.
    void Bind(Statement& statement, const Jet::Tokens& tokens, int firstLiteral = 0);

    Database& File() { return m_database; }
    const Schema& CurrentSchema();
    /// Knows whether other programs have the file open, and can lock it for this one.
    Presence& Users() { return m_presence; }
    /// Sets whether the next writes are only notes of the program, and returns what was set before.
    /// See `ProgramNotes`.
    bool SetWritesNotes(bool on) { return std::exchange(m_writesNotes, on); }
    /// Records what this connection has written, the schema changes of other users, and their
    /// writes as of the last `FindOthersWrites`.
    const WriteLog& Writes() const { return m_writes; }

private:
    struct CachedStatement;

    void CheckSchema();
    /// Gives up the lock that a batch has kept, unless somebody is reading.
    void EndKeptReading() noexcept;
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
    WriteCounters m_counters;
    Replica::NewKeys m_newKeys;
    /// While this statement is on its row, it holds SQLite's read lock on the file.
    Statement m_version;
    qint64 m_schemaVersion = -1;
    quint64 m_generation = 0;  ///< increases when the schema changes
    quint64 m_generationAtBegin = 0;
    int m_readings = 0;
    int m_batches = 0;
    /// Runs while the lock is held for the next reader of a batch.
    QElapsedTimer m_kept;
    bool m_writesNotes = false;
    /// The open transaction has written something that belongs into the next copy.
    bool m_makesCopyDue = false;
    /// Exists during a batch and follows the event loop.
    std::unique_ptr<QObject> m_loop;
    /// The limit is the total length of their shapes, enough for some hundreds of statements.
    QCache<QString, std::shared_ptr<CachedStatement>> m_statements{50'000};
};
