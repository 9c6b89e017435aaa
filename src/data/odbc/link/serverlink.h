#pragma once

#include "data/odbc/servertexts.h"

#include <QDeadlineTimer>

#include <chrono>
#include <memory>
#include <optional>

/// The line to a server. It signs in, sends texts in the server's own dialect, keeps the state of
/// the transaction and throws every failure as a `DbError`.
///
/// When the line breaks, nothing is sent again. An open transaction fails until it is rolled back;
/// the first call after that signs in anew. A line that has rested is tried before it is used, so
/// that a server which was restarted over lunch fails nobody's next step.
class ServerLink {
public:
    /// The line is tried when it has not been used for the time of `rest`.
    ServerLink(ServerLogin login, const ServerTexts& texts,
               std::chrono::milliseconds rest = std::chrono::seconds(5));

    const ServerTexts& Texts() const { return m_texts; }

    OdbcResult Run(const QString& sql, const QVariantList& values = {},
                   const OdbcSession::RowSink& sink = {});
    /// Runs an INSERT, UPDATE or DELETE and returns the number of its rows.
    int Write(const QString& sql, const QVariantList& values = {});
    RowKeys ReadKeys(const QString& sql, int column);
    std::vector<ServerColumn> Describe(const QString& select);
    /// Takes back a setting of the session, also in a lost transaction. When that fails, the
    /// session is ended.
    void Restore(const QString& sql) noexcept;
    /// Throws when the server can't be reached. It sends nothing on a line that was just used.
    void RequireServer();

    /// Transactions nest. The outermost waits until no other user has one.
    void Begin();
    void Commit();
    /// Never fails.
    void Rollback();
    bool LostTransaction() const { return m_lostTransaction; }
    QString LossReason() const { return m_lossReason; }
    quint64 Outages() const { return m_outages; }

    /// Rises whenever the names and types that were read from the server may have become wrong.
    quint64 SchemaVersion() const { return m_schemaVersion; }
    /// Call this for each change of tables or views. A rollback then counts as one too.
    void NoteSchemaChange();

private:
    void SignIn();
    OdbcSession& Session();
    [[noreturn]] void Fail(OdbcFailure failure);
    /// Disconnects when the server does not answer.
    bool IsTransactionAlive();
    void Disconnect();
    void BeginWithWriteLock();
    void RunForSavepoint(const QString& text, int depth);

    ServerLogin m_login;
    const ServerTexts& m_texts;
    std::unique_ptr<OdbcSession> m_session;  ///< Null while the line is broken.
    std::optional<DbError> m_loginError;
    QDeadlineTimer m_nextLogin;
    std::chrono::milliseconds m_rest;
    QDeadlineTimer m_trustedUntil;
    int m_depth = 0;
    bool m_lostTransaction = false;
    QString m_lossReason;
    bool m_transactionChangedSchema = false;
    quint64 m_schemaVersion = 0;
    quint64 m_outages = 0;
};
