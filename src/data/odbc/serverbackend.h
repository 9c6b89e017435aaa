#pragma once

#include "data/backend.h"
#include "data/odbc/catalogue/servercatalogue.h"
#include "data/odbc/link/serverlink.h"
#include "data/odbc/queries/serverselection.h"

#include <QCache>

/// A database on a server. Translates all statements from Jet's SQL and sends them through ODBC.
class ServerBackend : public Backend {
public:
    ServerBackend(Connection& connection, ServerLogin login, const ServerTexts& texts);

    int Execute(const QString& sql) override;
    void ExecuteAsWritten(const QString& sql) override;
    QVariant QueryValue(const QString& sql) override;
    QueryDescription Describe(const QString& sql) override;
    /// Returns all columns of the database for a query that can't be analysed.
    std::vector<StoredColumn> ColumnsRead(const QString& sql) override;

    void Begin(Level) override { m_link.Begin(); }
    void Commit(Level) override { m_link.Commit(); }
    bool WasStored(qint64 commit) override { return m_link.WasStored(commit); }
    void RefuseRepetition() override { m_link.RefuseRepetition(); }
    bool TakeLateSuccess() override { return m_link.TakeLateSuccess(); }
    void Rollback(Level) override { m_link.Rollback(); }
    bool LostTransaction() const override { return m_link.LostTransaction(); }
    DbError LossError() const override { return DbError::TransactionLost(m_link.LossReason()); }

    /// Sets no lock on the server. Throws while the server can't be reached, as it does for a
    /// locked file, and keeps pointers from the catalogue valid.
    void BeginReading() override;
    void EndReading() noexcept override { m_catalogue.Release(); }

    void NoteWrite(const QString&, const QStringList&) override { m_link.NoteWrite(); }

    quint64 Outages() const override { return m_link.Outages(); }
    /// The server does not report the writes of others, so each call returns a new number.
    qint64 DataVersion() override { return ++m_dataVersion; }
    /// Returns the state at the time of the call, which need not be right after opening.
    bool IsFirstHere() override;

    std::unique_ptr<QueryReader> NewReader(const QString& source) override;
    std::unique_ptr<RowWriter> NewWriter() override;
    CatalogueBackend& GetCatalogue() override { return m_catalogue; }

    // For the reader and the writer.

    ServerLink& Link() { return m_link; }
    /// Throws unless the text is one SELECT.
    QString TranslateSelect(const QString& sql);
    std::shared_ptr<const ServerSelection> Select(const QString& sql);
    /// Runs an INSERT that is in the server's dialect already, and sets the connection's identity.
    /// `fields` are those that it names. Returns the number of new rows.
    int Insert(const QString& statement, const QVariantList& values, const QString& table,
               const QStringList& fields);

private:
    QString Translate(const QString& sql);
    /// Throws unless the text is one INSERT, UPDATE or DELETE.
    QString TranslateWrite(const QString& sql);
    int InsertByText(const Jet::Tokens& tokens);
    /// Returns the stored name of the table, or an empty text for anything else.
    QString StoredTableName(const QString& name) const;

    Connection& m_connection;
    ServerLink m_link;
    ServerCatalogue m_catalogue;
    /// Found by the shapes of their SQL. The limit is the total length of these shapes.
    QCache<QString, std::shared_ptr<const ServerSelection>> m_selections{500'000};
    quint64 m_selectionsVersion = 0;
    qint64 m_dataVersion = 0;
};
