#pragma once

#include <QString>
#include <QVariant>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class RowKeys;

/// A failed call, as the driver reports it.
struct OdbcFailure {
    struct Record {
        QString state;   ///< The SQLSTATE.
        int number = 0;  ///< The server's or the driver's own number.
        QString text;
    };
    std::vector<Record> records;
    bool isConnectionLost = false;
    bool isStopped = false;  ///< The user did not want to wait any longer.
};

struct OdbcColumn {
    QString name;
    int sqlType = 0;  ///< One of ODBC's `SQL_…` type codes.
    int size = 0;
};

using OdbcRow = std::vector<QVariant>;

struct OdbcResult {
    /// Columns and rows are those of the last result set.
    std::vector<OdbcColumn> columns;
    std::vector<OdbcRow> rows;
    /// The rows that the last INSERT, UPDATE or DELETE changed.
    int changed = 0;

    /// Returns Empty when there is no row.
    QVariant FirstValue() const { return rows.empty() ? QVariant() : rows.front().front(); }
};

/// One connection through the ODBC driver manager. Every call reads all its results and leaves no
/// statement open. Failures are thrown as `OdbcFailure`. The driver works in a second thread, so
/// that this one can ask `Patience` meanwhile; the two never use anything at the same time.
///
/// When a server does not answer, the thread is left behind with the connection, which then counts
/// as lost. It closes the connection as soon as the driver returns.
class OdbcSession {
public:
    explicit OdbcSession(const QString& driverString);
    ~OdbcSession();
    Q_DISABLE_COPY_MOVE(OdbcSession)

    /// Takes a row, and returns whether it wants more.
    using RowSink = std::function<bool(OdbcRow&)>;

    /// Binds `values`, none of which may be Null, to the "?" of the text. With a `sink`, the rows
    /// go there instead of into the result.
    OdbcResult Run(const QString& sql, const QVariantList& values = {}, const RowSink& sink = {});
    /// Runs what the user can't stop. Only the wait for a commit ends without an answer.
    enum class Unstoppable { Commit, Restore };
    OdbcResult RunToTheEnd(const QString& sql, Unstoppable work);
    /// Returns one column of whole numbers, counted from 0, and Null as `RowKeys::none`. The rows
    /// are fetched in blocks.
    RowKeys ReadKeys(const QString& sql, int column);

private:
    struct Handles;
    static std::shared_ptr<Handles> Connect(const QString& driverString);
    /// Runs `work` with the statement in the driver's thread. When the connection gets lost, the
    /// destructor won't wait for it.
    template <class Statement, class Work>
    auto Await(const std::shared_ptr<Statement>& statement, const Work& work,
               std::optional<Unstoppable> unstoppable = {});

    std::shared_ptr<Handles> m_handles;
    bool m_isLost = false;
};
