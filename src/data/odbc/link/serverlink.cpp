#include "data/odbc/link/serverlink.h"

#include "data/odbc/link/servererrors.h"
#include "data/patience.h"
#include "data/rows/rowkeys.h"
#include "data/unansweredcommit.h"

#include <QElapsedTimer>
#include <QRandomGenerator>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

qint64 RandomNumber() {
    return qint64(QRandomGenerator::system()->generate64() >> 1) | 1;
}

/// A login can take ten seconds, and painting a grid reads many rows. So for this time after a
/// failed attempt, calls fail at once.
qint64 PauseAfter(const QElapsedTimer& attempt) {
    return std::min<qint64>(attempt.elapsed(), 3000);
}

}  // namespace

ServerLink::ServerLink(ServerLogin login, const ServerTexts& texts, std::chrono::milliseconds rest)
    : m_login(std::move(login)),
      m_texts(texts),
      m_rest(rest),
      m_trustedUntil(rest),
      m_program(RandomNumber()) {
    SignIn();
    for (const QString& provision : texts.provisions) {
        try {
            Run(provision);
        } catch (const DbError&) {
            // Only statements that need this object will fail.
        }
    }
}

void ServerLink::SignIn() {
    QElapsedTimer time;
    time.start();
    try {
        auto session = std::make_unique<OdbcSession>(m_texts.driverString(m_login));
        for (const QString& setting : m_texts.opening)
            session->Run(setting);
        m_session = std::move(session);
    } catch (const OdbcFailure& failure) {
        m_nextLogin.setRemainingTime(PauseAfter(time));
        throw m_loginError.emplace(LoginError(failure, m_login, m_texts));
    }
}

OdbcSession& ServerLink::Session() {
    // A grid may want to read its rows while the user is asked whether he waits on. The driver
    // crashes when a second statement comes then.
    if (StatementTime::IsAsking())
        throw DbError(DbError::Kind::Reentrance, u"База данных ещё выполняет другую команду."_s);
    auto countOutage = qScopeGuard([this] { ++m_outages; });
    if (m_lostTransaction)
        throw DbError::TransactionLost();
    if (m_session && m_depth == 0 && m_trustedUntil.hasExpired())
        IsTransactionAlive();
    if (!m_session) {
        if (!m_nextLogin.hasExpired())
            throw *m_loginError;
        SignIn();
    }
    countOutage.dismiss();
    m_trustedUntil.setRemainingTime(m_rest);
    return *m_session;
}

void ServerLink::RequireServer() {
    // What is read now would otherwise lack a change that is stored a moment later.
    if (m_depth == 0)
        AskForLostAnswer();
    if (m_depth == 0 && (!m_session || m_trustedUntil.hasExpired()))
        Session();
}

OdbcResult ServerLink::Run(const QString& sql, const QVariantList& values,
                           const OdbcSession::RowSink& sink) {
    try {
        return Session().Run(sql, values, sink);
    } catch (const OdbcFailure& failure) {
        Fail(failure);
    }
}

void ServerLink::RunRestore(const QString& sql) {
    try {
        Session().RunToTheEnd(sql, OdbcSession::Unstoppable::Restore);
    } catch (const OdbcFailure& failure) {
        Fail(failure);
    }
}

int ServerLink::Write(const QString& sql, const QVariantList& values) {
    if (m_texts.changedRows.isEmpty())
        return Run(sql, values).changed;
    return Run(sql + u"; "_s + m_texts.changedRows, values).FirstValue().toInt();
}

std::vector<ServerColumn> ServerLink::Describe(const QString& select) {
    try {
        return m_texts.readDescription(Session().Run(m_texts.describe(select)));
    } catch (const OdbcFailure& failure) {
        Fail(failure);
    }
}

RowKeys ServerLink::ReadKeys(const QString& sql, int column) {
    try {
        return Session().ReadKeys(sql, column);
    } catch (const OdbcFailure& failure) {
        Fail(failure);
    }
}

void ServerLink::Restore(const QString& sql) noexcept {
    try {
        if (m_session)
            m_session->Run(sql);
    } catch (const OdbcFailure&) {
        Disconnect();
    }
}

void ServerLink::Fail(OdbcFailure failure) {
    // After a deadlock or a failed conversion the server rolls back by itself. This test also finds
    // a broken connection that the driver has reported as an ordinary error.
    if (failure.isConnectionLost)
        Disconnect();
    else if (!IsTransactionAlive() || failure.isStopped)
        m_lostTransaction = m_depth > 0;
    failure.isConnectionLost = !m_session;

    const DbError error = StatementError(failure, m_texts);
    if (error.kind() == DbError::Kind::NoTable || error.kind() == DbError::Kind::NoField)
        ++m_schemaVersion;
    // Only the first line is used, since the server's own messages may contain values.
    if (m_lostTransaction)
        m_lossReason = error.Text().section(u'\n', 0, 0);
    m_outages +=
        failure.isConnectionLost || failure.isStopped || error.kind() == DbError::Kind::Locked;
    throw error;
}

bool ServerLink::IsTransactionAlive() {
    try {
        return m_session->Run(m_texts.transactionIsAlive).FirstValue().toBool();
    } catch (const OdbcFailure&) {
        Disconnect();
        return false;
    }
}

void ServerLink::Disconnect() {
    m_session.reset();
    m_lostTransaction = m_depth > 0;
    ++m_schemaVersion;
}

void ServerLink::RunForSavepoint(const QString& text, int depth) {
    if (!text.isEmpty())
        Run(text.arg(u"level%1"_s.arg(depth)));
}

void ServerLink::BeginWithWriteLock() {
    // The transaction is open on the server even when the lock was refused.
    auto rollBack = qScopeGuard([this] { Restore(m_texts.rollback); });
    if (Run(m_texts.begin).FirstValue().toInt() != 1) {
        ++m_outages;
        throw DbError::Locked({});
    }
    rollBack.dismiss();
}

void ServerLink::Begin() {
    if (m_depth == 0) {
        AskForLostAnswer();
        BeginWithWriteLock();
        m_transactionChangedSchema = false;
        m_hasWritten = false;
    } else {
        RunForSavepoint(m_texts.savepoint, m_depth + 1);
    }
    ++m_depth;
}

void ServerLink::Commit() {
    if (m_depth == 1)
        CommitOutermost();
    else
        RunForSavepoint(m_texts.releaseSavepoint, m_depth);
    --m_depth;
}

qint64 ServerLink::WriteCommitNumber() {
    if (!m_hasWritten)
        return 0;
    const qint64 number = RandomNumber();
    try {
        Run(m_texts.writeCommit.arg(m_program).arg(number));
        return number;
    } catch (const DbError&) {
        if (!m_session || m_lostTransaction)
            throw;
        return 0;
    }
}

void ServerLink::SendCommit() {
    try {
        m_session->RunToTheEnd(m_texts.commit, OdbcSession::Unstoppable::Commit);
    } catch (const OdbcFailure& failure) {
        Fail(failure);
    }
}

void ServerLink::CommitOutermost() {
    const qint64 number = WriteCommitNumber();
    // Throws when the transaction was lost before.
    Session();
    try {
        return SendCommit();
    } catch (const DbError&) {
        // The server has refused.
        if (m_session)
            throw;
    }
    if (!m_hasWritten) {
        m_lostTransaction = false;
        return;
    }
    if (number == 0)
        throw UnansweredCommit(0);
    m_unanswered = number;
    m_nextQuestion = QDeadlineTimer();
    // The question needs a transaction of its own. After a failure, the caller rolls this one back.
    auto restore = qScopeGuard([this] {
        m_depth = 1;
        m_lostTransaction = true;
    });
    m_depth = 0;
    m_lostTransaction = false;
    if (!WasStored(number))
        throw DbError(DbError::Kind::Disconnected,
                      u"Связь с сервером потеряна. Изменения не сохранены."_s);
    restore.dismiss();
    m_depth = 1;
}

bool ServerLink::WasStored(qint64 commit) {
    if (commit != 0 && commit == m_unanswered)
        AskForLostAnswer();
    if (commit == m_unexpected)
        m_unexpected = 0;
    return m_foundStored.contains(commit);
}

void ServerLink::RefuseRepetition() {
    if (m_depth > 0)
        return;
    AskForLostAnswer();
    if (TakeLateSuccess())
        throw PossibleRepetition();
}

void ServerLink::AskForLostAnswer() {
    if (m_unanswered == 0)
        return;
    const UnansweredCommit unknown(m_unanswered);
    auto countOutage = qScopeGuard([this] { ++m_outages; });
    if (!m_nextQuestion.hasExpired())
        throw unknown;
    QElapsedTimer time;
    time.start();
    try {
        // The lost transaction holds the write lock until it has ended.
        BeginWithWriteLock();
        const auto rollBack = qScopeGuard([this] { Restore(m_texts.rollback); });
        if (Run(m_texts.findCommit.arg(m_program).arg(m_unanswered)).FirstValue().toInt() == 1)
            m_foundStored.insert(m_unexpected = m_unanswered);
        m_unanswered = 0;
        countOutage.dismiss();
    } catch (const DbError&) {
        m_nextQuestion.setRemainingTime(PauseAfter(time));
        throw unknown;
    }
}

void ServerLink::Rollback() {
    try {
        if (m_depth == 1) {
            m_lostTransaction = false;
            if (m_session)
                Run(m_texts.rollback);
        } else if (!m_lostTransaction) {
            RunForSavepoint(m_texts.rollbackToSavepoint, m_depth);
        }
    } catch (const DbError&) {
        // The server rolls back the work of a connection that ends.
        Disconnect();
    }
    if (--m_depth == 0) {
        m_lostTransaction = false;
        m_lossReason.clear();
    }
    if (m_transactionChangedSchema)
        ++m_schemaVersion;
}

void ServerLink::NoteSchemaChange() {
    ++m_schemaVersion;
    m_transactionChangedSchema = true;
}
