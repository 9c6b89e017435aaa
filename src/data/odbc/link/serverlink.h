#pragma once

#include "data/odbc/servertexts.h"

#include <QDeadlineTimer>

#include <chrono>
#include <memory>
#include <optional>
#include <set>
#include <utility>

/// The connection to a server. It signs in, sends statements in the server's own SQL, keeps track
/// of the transaction and throws every failure as a `DbError`.
///
/// After the connection was lost, no statement is sent a second time. An open transaction fails
/// until it is rolled back, and the next call signs in again. A connection that has not been used
/// for a while is tested first, so that a restart of the server in between causes no error.
class ServerLink {
public:
    /// The connection is tested when it has not been used for the time `rest`.
    ServerLink(ServerLogin login, const ServerTexts& texts,
               std::chrono::milliseconds rest = std::chrono::seconds(5));

    const ServerTexts& Texts() const { return m_texts; }

    OdbcResult Run(const QString& sql, const QVariantList& values = {},
                   const OdbcSession::RowSink& sink = {});
    /// Runs a statement that restores a database. The user can't stop it.
    void RunRestore(const QString& sql);
    /// Runs an INSERT, UPDATE or DELETE and returns the number of its rows.
    int Write(const QString& sql, const QVariantList& values = {});
    RowKeys ReadKeys(const QString& sql, int column);
    std::vector<ServerColumn> Describe(const QString& select);
    /// Resets a setting of the session, even in a lost transaction. Ends the session if that fails.
    void Restore(const QString& sql) noexcept;
    /// Throws when the server can't be reached. Sends nothing if the connection was used a moment
    /// ago.
    void RequireServer();

    /// Transactions can be nested. The outermost one waits until no other user has one open.
    void Begin();
    /// The outermost commit can't be stopped. When its answer gets lost, the next connection finds
    /// out what has happened: each transaction that writes ends with a random number, in a row that
    /// belongs to this running program. Throws `UnansweredCommit` while nobody can say.
    void Commit();
    // See `Backend`.
    bool WasStored(qint64 commit);
    void RefuseRepetition();
    bool TakeLateSuccess() { return std::exchange(m_unexpected, 0) != 0; }
    /// Must be called before each write.
    void NoteWrite() { m_hasWritten = true; }
    /// Never fails.
    void Rollback();
    bool LostTransaction() const { return m_lostTransaction; }
    QString LossReason() const { return m_lossReason; }
    quint64 Outages() const { return m_outages; }

    /// Increases whenever names and types that were read from the server may be out of date.
    quint64 SchemaVersion() const { return m_schemaVersion; }
    /// Must be called for each change of tables or views. If it is rolled back, the version
    /// increases again.
    void NoteSchemaChange();

private:
    void SignIn();
    OdbcSession& Session();
    [[noreturn]] void Fail(OdbcFailure failure);
    /// Disconnects when the server does not answer.
    bool IsTransactionAlive();
    void Disconnect();
    void BeginWithWriteLock();
    /// Returns 0 when the number can't be written: an administrator must open the database once.
    qint64 WriteCommitNumber();
    void CommitOutermost();
    void SendCommit();
    /// Does nothing when every commit was answered.
    void AskForLostAnswer();
    void RunForSavepoint(const QString& text, int depth);

    ServerLogin m_login;
    const ServerTexts& m_texts;
    std::unique_ptr<OdbcSession> m_session;  ///< Null while there is no connection.
    std::optional<DbError> m_loginError;
    QDeadlineTimer m_nextLogin;
    std::chrono::milliseconds m_rest;
    QDeadlineTimer m_trustedUntil;
    int m_depth = 0;
    bool m_lostTransaction = false;
    QString m_lossReason;
    bool m_transactionChangedSchema = false;
    bool m_hasWritten = false;
    const qint64 m_program;  ///< A random number that stands for this running program.
    qint64 m_unanswered = 0;
    QDeadlineTimer m_nextQuestion;
    std::set<qint64> m_foundStored;
    /// The last of these, until the one who has stored it asks.
    qint64 m_unexpected = 0;
    quint64 m_schemaVersion = 0;
    quint64 m_outages = 0;
};
