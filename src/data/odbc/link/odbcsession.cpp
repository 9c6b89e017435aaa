/*
 * Runs SQL through ODBC in a thread of its own for each call, while the calling thread polls for
 * the answer and may cancel. A statement is created and its values are bound in the calling
 * thread; Await then hands it to InOwnThread, which executes it and reads its results, and Answer
 * waits for the future. The connection's handles are shared between the session and its
 * statements, so a thread that is left behind keeps them alive until the driver returns. Errors
 * travel back as OdbcFailure, and one that reports a lost connection marks the session for good.
 */
#include "data/odbc/link/odbcsession.h"

#include "data/patience.h"
#include "data/rows/rowkeys.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <QDeadlineTimer>
#include <QScopeGuard>

#include <algorithm>
#include <array>
#include <deque>
#include <future>
#include <mutex>
#include <sqlext.h>
#include <thread>

using namespace std::chrono_literals;

namespace {

// Wide and FromWide reinterpret pointers between the two types, which works only while both have
// the same size.
static_assert(sizeof(SQLWCHAR) == sizeof(char16_t));

constexpr quintptr loginSeconds = 10;
/// How long a server may take to stop a statement.
constexpr auto longestStop = 3s;

// ODBC takes input texts through pointers that are not const. The result points into `text`, which
// must outlive the call and stay unchanged.
SQLWCHAR* Wide(const QString& text) {
    return const_cast<SQLWCHAR*>(text.utf16());
}

// Reads up to the first zero, so the array must contain one.
template <size_t capacity>
QString FromWide(const std::array<SQLWCHAR, capacity>& text) {
    return QString::fromUtf16(reinterpret_cast<const char16_t*>(text.data()));
}

// ODBC passes whole-number attributes in the argument meant for a pointer.
SQLPOINTER AsAttribute(quintptr number) {
    return reinterpret_cast<SQLPOINTER>(number);
}

// Owns one ODBC handle and frees it. A handle must be freed before its parent, so owners declare
// the parent first.
class OdbcHandle {
public:
    OdbcHandle(SQLSMALLINT type, SQLHANDLE parent) : m_type(type) {
        if (!SQL_SUCCEEDED(SQLAllocHandle(type, parent, &m_handle)))
            throw OdbcFailure{.isConnectionLost = true};
        // The version must be set before a connection handle can be allocated from this
        // environment.
        if (type == SQL_HANDLE_ENV)
            SQLSetEnvAttr(m_handle, SQL_ATTR_ODBC_VERSION, AsAttribute(SQL_OV_ODBC3), 0);
    }
    ~OdbcHandle() { SQLFreeHandle(m_type, m_handle); }
    Q_DISABLE_COPY_MOVE(OdbcHandle)

    operator SQLHANDLE() const { return m_handle; }

    /// Returns what the last call on this handle has reported.
    OdbcFailure Failure() const {
        OdbcFailure failure;
        // Records are numbered from 1, and the loop ends at the first number that has none. A
        // message longer than the buffer still counts as success and is kept cut off.
        for (SQLSMALLINT i = 1;; ++i) {
            std::array<SQLWCHAR, 6> state{};
            std::array<SQLWCHAR, 2048> text{};
            SQLINTEGER number = 0;
            SQLSMALLINT length = 0;
            if (!SQL_SUCCEEDED(SQLGetDiagRecW(m_type, m_handle, i, state.data(), &number,
                                              text.data(), SQLSMALLINT(text.size() - 1), &length)))
                return failure;
            failure.records.push_back({FromWide(state), number, FromWide(text)});
            // SQLSTATE class 08 stands for connection errors. One such record, for example 08S01,
            // is enough, whatever the others say.
            failure.isConnectionLost |= failure.records.back().state.startsWith(u"08");
        }
    }

private:
    SQLSMALLINT m_type;
    SQLHANDLE m_handle = SQL_NULL_HANDLE;
};

class OdbcStatement {
public:
    /// Keeps `session`, to which the connection belongs.
    OdbcStatement(std::shared_ptr<const void> session, SQLHDBC connection)
        : m_session(std::move(session)),
          m_connection(connection),
          m_handle(SQL_HANDLE_STMT, connection) {}

    // Binds the value to the next "?", so the calls must follow the order of the marks.
    void Bind(const QVariant& value);
    void Execute(const QString& sql) {
        Check(SQLExecDirectW(m_handle, Wide(sql), SQLINTEGER(sql.size())));
    }
    /// The only function that may be called while another thread is inside any other.
    void Cancel() { SQLCancel(m_handle); }
    bool NextResult() { return Check(SQLMoreResults(m_handle)); }
    bool Fetch() { return Check(SQLFetch(m_handle)); }

    /// Returns none for a statement that gives no rows.
    std::vector<OdbcColumn> Columns();
    /// Returns a negative number when the statement counts no rows.
    SQLLEN RowCount();
    // Counts columns from 1. ReadResults asks for them from left to right and once each, as
    // SQLGetData may require.
    QVariant Value(SQLUSMALLINT column, int sqlType);
    RowKeys FetchKeys(SQLUSMALLINT column);

private:
    // The driver reads both members only when the statement is executed, so they must stay where
    // they are until then.
    struct Parameter {
        QByteArray bytes;
        SQLLEN length = 0;
    };

    /// Throws on an error, and returns false for "no data".
    bool Check(SQLRETURN result);
    void Bind(SQLSMALLINT cType, SQLSMALLINT sqlType, SQLULEN size, QByteArray bytes);
    template <class Fixed>
    std::optional<Fixed> Read(SQLUSMALLINT column, SQLSMALLINT cType);
    std::optional<QByteArray> ReadLong(SQLUSMALLINT column, SQLSMALLINT cType);

    // Keeps the connection open as long as the statement exists, even after the session is gone.
    // Members are destroyed in reverse order, so the statement handle goes first, then the
    // parameters it points to, and the session last.
    std::shared_ptr<const void> m_session;
    SQLHDBC m_connection;
    std::deque<Parameter> m_parameters;  ///< The driver keeps their addresses.
    OdbcHandle m_handle;
};

bool OdbcStatement::Check(SQLRETURN result) {
    if (SQL_SUCCEEDED(result) || result == SQL_NO_DATA)
        return result != SQL_NO_DATA;
    // The records must be taken before SQLMoreResults, which would replace them. The loop then
    // discards the results that are still pending, except on a lost connection.
    OdbcFailure failure = m_handle.Failure();
    while (!failure.isConnectionLost && SQL_SUCCEEDED(SQLMoreResults(m_handle))) {
    }
    // The driver may know that the connection is dead although no record says so. If it doesn't
    // support the question, the value stays false.
    SQLULEN isDead = SQL_CD_FALSE;
    SQLGetConnectAttrW(m_connection, SQL_ATTR_CONNECTION_DEAD, &isDead, 0, nullptr);
    failure.isConnectionLost |= isDead == SQL_CD_TRUE;
    throw failure;
}

template <class Fixed>
QByteArray BytesOf(const Fixed& value) {
    // Copies the bytes of the value, so a temporary may be passed.
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

void OdbcStatement::Bind(const QVariant& value) {
    constexpr qsizetype longestShortText = 4000;
    switch (value.typeId()) {
        case QMetaType::Bool:
        case QMetaType::Int:
            return Bind(SQL_C_SLONG, SQL_INTEGER, 10, BytesOf(SQLINTEGER(value.toInt())));
        case QMetaType::LongLong:
            return Bind(SQL_C_SBIGINT, SQL_BIGINT, 19, BytesOf(value.toLongLong()));
        case QMetaType::Double:
            return Bind(SQL_C_DOUBLE, SQL_DOUBLE, 15, BytesOf(value.toDouble()));
        case QMetaType::QDateTime: {
            const QDate day = value.toDateTime().date();
            const QTime time = value.toDateTime().time();
            // The fraction is 0, so milliseconds are dropped.
            const SQL_TIMESTAMP_STRUCT moment{SQLSMALLINT(day.year()),
                                              SQLUSMALLINT(day.month()),
                                              SQLUSMALLINT(day.day()),
                                              SQLUSMALLINT(time.hour()),
                                              SQLUSMALLINT(time.minute()),
                                              SQLUSMALLINT(time.second()),
                                              0};
            return Bind(SQL_C_TYPE_TIMESTAMP, SQL_TYPE_TIMESTAMP, 19, BytesOf(moment));
        }
        case QMetaType::QByteArray: {
            const QByteArray bytes = value.toByteArray();
            // An empty array is declared with size 1, since a driver may refuse a size of 0; its
            // actual length remains 0.
            return Bind(SQL_C_BINARY, SQL_LONGVARBINARY, std::max<SQLULEN>(bytes.size(), 1), bytes);
        }
        default: {
            const QString text = value.toString();
            // The size counts UTF-16 units and the data counts bytes. A text of 2 units is
            // declared with 4000 and has 4 bytes, while one of 4001 units becomes a long text
            // declared with 4001.
            return Bind(SQL_C_WCHAR,
                        text.size() > longestShortText ? SQL_WLONGVARCHAR : SQL_WVARCHAR,
                        std::max(text.size(), longestShortText),
                        {reinterpret_cast<const char*>(text.utf16()), text.size() * 2});
        }
    }
}

void OdbcStatement::Bind(SQLSMALLINT cType, SQLSMALLINT sqlType, SQLULEN size, QByteArray bytes) {
    const SQLLEN length = bytes.size();
    // A deque doesn't move its elements when it grows at the end, so the addresses given to the
    // driver earlier remain valid. The new size is also the parameter's number, counted from 1.
    Parameter& kept = m_parameters.emplace_back(Parameter{std::move(bytes), length});
    Check(SQLBindParameter(m_handle, SQLUSMALLINT(m_parameters.size()), SQL_PARAM_INPUT, cType,
                           sqlType, size, 0, const_cast<char*>(kept.bytes.constData()), length,
                           &kept.length));
}

std::vector<OdbcColumn> OdbcStatement::Columns() {
    SQLSMALLINT count = 0;
    Check(SQLNumResultCols(m_handle, &count));
    std::vector<OdbcColumn> columns;
    for (SQLUSMALLINT i = 1; i <= count; ++i) {
        std::array<SQLWCHAR, 256> name{};
        SQLSMALLINT length = 0, type = 0, scale = 0, nullable = 0;
        SQLULEN size = 0;
        Check(SQLDescribeColW(m_handle, i, name.data(), SQLSMALLINT(name.size() - 1), &length,
                              &type, &size, &scale, &nullable));
        columns.push_back({FromWide(name), type, int(size)});
    }
    return columns;
}

// A failed call and a driver that knows no count both give -1.
SQLLEN OdbcStatement::RowCount() {
    SQLLEN count = -1;
    return SQL_SUCCEEDED(SQLRowCount(m_handle, &count)) ? count : -1;
}

// `Fixed` must be the C type that `cType` stands for, since the driver writes straight into it.
// The length only serves to recognise Null.
template <class Fixed>
std::optional<Fixed> OdbcStatement::Read(SQLUSMALLINT column, SQLSMALLINT cType) {
    Fixed value{};
    SQLLEN length = 0;
    Check(SQLGetData(m_handle, column, cType, &value, sizeof value, &length));
    return length == SQL_NULL_DATA ? std::nullopt : std::optional(value);
}

// Reads a value of unknown length in pieces. `left` is what remained before the call: for 3000
// bytes the first call reports 3000 and fills 1024, so the second gets room for 1976 and ends the
// loop. Null gives no value, while an empty value gives an empty array.
std::optional<QByteArray> OdbcStatement::ReadLong(SQLUSMALLINT column, SQLSMALLINT cType) {
    // The driver ends each piece of a text with a zero.
    const SQLLEN ending = cType == SQL_C_WCHAR ? sizeof(SQLWCHAR) : 0;
    QByteArray bytes;
    for (SQLLEN room = 1024;;) {
        const qsizetype read = bytes.size();
        bytes.resize(read + room + ending);
        SQLLEN left = 0;
        Check(SQLGetData(m_handle, column, cType, bytes.data() + read, room + ending, &left));
        if (left == SQL_NULL_DATA)
            return {};
        const bool isLast = left != SQL_NO_TOTAL && left <= room;
        // Cuts off the unused room and the ending zero, so that the next piece joins directly.
        bytes.resize(read + (isLast ? left : room));
        if (isLast)
            return bytes;
        // A driver that can't tell the total gets twice the room each time.
        room = left == SQL_NO_TOTAL ? room * 2 : left - room;
    }
}

QVariant OdbcStatement::Value(SQLUSMALLINT column, int sqlType) {
    const auto orNull = [](const auto& read, const auto& convert) {
        return read ? QVariant(convert(*read)) : Values::Null();
    };
    switch (sqlType) {
        case SQL_BIT:
            return orNull(Read<SQLCHAR>(column, SQL_C_BIT), [](SQLCHAR bit) { return bit != 0; });
        case SQL_TINYINT:
        case SQL_SMALLINT:
        case SQL_INTEGER:
        case SQL_BIGINT:
            // Whole numbers of each size are read as 64 bits and become an int when they fit: 5
            // gives an int, 3000000000 a qint64.
            return orNull(Read<qint64>(column, SQL_C_SBIGINT), [](qint64 number) {
                return number == int(number) ? QVariant(int(number)) : QVariant(number);
            });
        case SQL_REAL:
        case SQL_FLOAT:
        case SQL_DOUBLE:
        case SQL_DECIMAL:
        case SQL_NUMERIC:
            return orNull(Read<double>(column, SQL_C_DOUBLE), std::identity());
        case SQL_TYPE_DATE:
        case SQL_TYPE_TIMESTAMP:
            return orNull(Read<SQL_TIMESTAMP_STRUCT>(column, SQL_C_TYPE_TIMESTAMP),
                          [](const SQL_TIMESTAMP_STRUCT& at) {
                              return Values::MakeDate(at.year, at.month, at.day, at.hour, at.minute,
                                                      at.second);
                          });
        case SQL_BINARY:
        case SQL_VARBINARY:
        case SQL_LONGVARBINARY:
            return orNull(ReadLong(column, SQL_C_BINARY), std::identity());
        default:
            // Types not listed above are converted to text by the driver. The length is in bytes,
            // hence the division by 2.
            return orNull(ReadLong(column, SQL_C_WCHAR), [](const QByteArray& text) {
                return QString(reinterpret_cast<const QChar*>(text.constData()), text.size() / 2);
            });
    }
}

// Binds arrays to one column, so that each fetch fills up to 1024 rows: 2500 rows take fetches of
// 1024, 1024 and 452. The driver writes into local variables, so nothing may be fetched from this
// statement after the return.
RowKeys OdbcStatement::FetchKeys(SQLUSMALLINT column) {
    constexpr size_t blockRows = 1024;
    std::array<qint64, blockRows> block;
    std::array<SQLLEN, blockRows> lengths;
    SQLULEN fetched = 0;
    Check(SQLSetStmtAttrW(m_handle, SQL_ATTR_ROW_ARRAY_SIZE, AsAttribute(blockRows), 0));
    Check(SQLSetStmtAttrW(m_handle, SQL_ATTR_ROWS_FETCHED_PTR, &fetched, 0));
    Check(
        SQLBindCol(m_handle, column, SQL_C_SBIGINT, block.data(), sizeof(qint64), lengths.data()));

    RowKeys keys(1);
    std::vector<qint64> key(1);
    for (SQLRETURN result; Check(result = SQLFetch(m_handle));) {
        // An error in the middle of a block is reported as a mere warning.
        if (result == SQL_SUCCESS_WITH_INFO) {
            const OdbcFailure failure = m_handle.Failure();
            // Class 01 contains the mere warnings; a record of another class means that a row
            // could not be read.
            if (std::ranges::any_of(failure.records, [](const OdbcFailure::Record& record) {
                    return !record.state.startsWith(u"01");
                }))
                throw failure;
        }
        // Only the first `fetched` entries are valid; the rest are left over from earlier blocks
        // or were never set.
        for (SQLULEN i = 0; i < fetched; ++i) {
            key[0] = lengths[i] == SQL_NULL_DATA ? RowKeys::none : block[i];
            keys.Append(key);
        }
    }
    // Goes through the remaining results, so that an error after the keys is thrown too.
    while (NextResult()) {
    }
    return keys;
}

/// Gives rows to whoever has asked for them, until he has left the driver's thread behind.
class RowGate {
public:
    explicit RowGate(const OdbcSession::RowSink& sink) : m_sink(sink) {}

    // Runs the sink under the lock, so Close waits for a row that is being handed over. Afterwards
    // the sink is not touched again, and the reader is told to stop.
    bool Pass(OdbcRow& row) {
        const std::lock_guard lock(m_mutex);
        return !m_isClosed && m_sink(row);
    }
    void Close() {
        const std::lock_guard lock(m_mutex);
        m_isClosed = true;
    }

private:
    std::mutex m_mutex;
    const OdbcSession::RowSink& m_sink;
    bool m_isClosed = false;
};

// Reads every result of the statement. Results without columns only set the count, so an INSERT
// followed by a SELECT gives both the number of changed rows and the rows. With a gate the rows go
// there, and `result.rows` stays empty.
OdbcResult ReadResults(OdbcStatement& statement, const QString& sql, RowGate* gate) {
    statement.Execute(sql);
    OdbcResult result;
    do {
        std::vector<OdbcColumn> columns = statement.Columns();
        if (columns.empty()) {
            if (const SQLLEN count = statement.RowCount(); count >= 0)
                result.changed = int(count);
            // In a do loop this goes on to the condition, so the next result is still asked for.
            continue;
        }
        result.columns = std::move(columns);
        result.rows.clear();
        while (statement.Fetch()) {
            OdbcRow row;
            row.reserve(result.columns.size());
            for (const OdbcColumn& column : result.columns)
                row.push_back(statement.Value(SQLUSMALLINT(row.size() + 1), column.sqlType));
            if (!gate)
                result.rows.push_back(std::move(row));
            else if (!gate->Pass(row))
                break;
        }
    } while (statement.NextResult());
    return result;
}

/// Runs `work` in a thread that nobody has to wait for.
template <class Work>
auto InOwnThread(Work work) {
    // The task stores either the result or the exception for the future. `work` sits in an
    // optional so that it can be destroyed before the future becomes ready.
    std::packaged_task<std::invoke_result_t<Work&>()> task(
        [held = std::optional(std::move(work))]() mutable {
            // Handles must be free when the result arrives, since the caller may close them then.
            const auto release = qScopeGuard([&] { held.reset(); });
            return (*held)();
        });
    auto result = task.get_future();
    // Unlike the future of std::async, this one doesn't wait for the thread when it is destroyed.
    std::thread(std::move(task)).detach();
    return result;
}

/// Waits for the driver. `cancel` asks it to stop, and returns false when that is impossible.
/// Throws when there is no answer in time.
template <class Result, class Cancel>
Result Answer(std::future<Result> result, std::optional<OdbcSession::Unstoppable> unstoppable,
              const Cancel& cancel) {
    StatementTime time;
    const auto end = qScopeGuard([&] { time.End(); });
    std::optional<QDeadlineTimer> stop;
    // Looks every 20 ms whether the driver is done, and otherwise whether the waiting should end.
    while (result.wait_for(20ms) != std::future_status::ready) {
        if (unstoppable) {
            // Commit and Restore have separate limits, and neither is ever cancelled. Past its
            // limit the connection counts as lost.
            const bool isCommit = unstoppable == OdbcSession::Unstoppable::Commit;
            if (isCommit ? time.IsLost() : time.IsRestoreLost())
                throw OdbcFailure{.isConnectionLost = true};
        } else if (time.IsOver()) {
            // Again and again, since the first one may come before the driver has begun.
            const bool mayAnswer = cancel();
            // The time to stop runs from the first attempt and is not extended by later ones. When
            // cancelling is impossible it is 0, and the wait ends in this same round.
            if (!stop)
                stop.emplace(mayAnswer ? longestStop : 0s);
        }
        if (stop && stop->hasExpired())
            throw OdbcFailure{.isConnectionLost = true, .isStopped = true};
    }
    try {
        return result.get();
    } catch (OdbcFailure& failure) {
        // After a request to stop, an error is taken as its consequence. A statement that succeeds
        // nevertheless returns its result as usual.
        failure.isStopped = stop.has_value();
        throw;
    }
}

}  // namespace

struct OdbcSession::Handles {
    Handles() = default;
    // Runs before the members free their handles, since a connection must be disconnected first.
    // After a failed login these calls fail too, and that is ignored.
    ~Handles() {
        // A driver may refuse to disconnect while a transaction is open.
        if (!SQL_SUCCEEDED(SQLDisconnect(connection))) {
            SQLEndTran(SQL_HANDLE_DBC, connection, SQL_ROLLBACK);
            SQLDisconnect(connection);
        }
    }
    Q_DISABLE_COPY_MOVE(Handles)

    OdbcHandle environment{SQL_HANDLE_ENV, SQL_NULL_HANDLE};
    // Declared after the environment, which is its parent and must be freed after it.
    OdbcHandle connection{SQL_HANDLE_DBC, environment};
};

std::shared_ptr<OdbcSession::Handles> OdbcSession::Connect(const QString& driverString) {
    auto handles = std::make_shared<Handles>();
    const OdbcHandle& connection = handles->connection;
    // The limit only takes effect when it is set before connecting.
    SQLSetConnectAttrW(connection, SQL_ATTR_LOGIN_TIMEOUT, AsAttribute(loginSeconds), 0);
    // Without a prompt, an incomplete driver string is an error instead of opening a dialog.
    if (!SQL_SUCCEEDED(SQLDriverConnectW(connection, nullptr, Wide(driverString), SQL_NTS, nullptr,
                                         0, nullptr, SQL_DRIVER_NOPROMPT)))
        throw connection.Failure();
    return handles;
}

// The thread gets its own copy of the string, since it may outlive this call. A login can't be
// cancelled here, so when the time is over the constructor throws at once and the thread closes
// whatever it still opens.
OdbcSession::OdbcSession(const QString& driverString)
    : m_handles(Answer(InOwnThread([driverString] { return Connect(driverString); }), {},
                       [] { return false; })) {}

// A working connection is closed in this thread when the member is destroyed. A lost one is moved
// to a thread of its own first.
OdbcSession::~OdbcSession() {
    // Taking leave of a server that does not answer can take minutes.
    if (m_isLost)
        std::thread([handles = std::move(m_handles)]() mutable { handles.reset(); }).detach();
}

template <class Statement, class Work>
auto OdbcSession::Await(const std::shared_ptr<Statement>& statement, const Work& work,
                        std::optional<Unstoppable> unstoppable) {
    try {
        // The first lambda copies the pointer to the statement and the work, so that a thread left
        // behind owns what it uses. The second one runs in the calling thread and may refer to
        // local variables.
        return Answer(InOwnThread([=] { return work(*statement); }), unstoppable, [&] {
            statement->Cancel();
            return true;
        });
    } catch (const OdbcFailure& failure) {
        // Once set, the mark is never cleared, even when a later call succeeds.
        m_isLost |= failure.isConnectionLost;
        throw;
    }
}

OdbcResult OdbcSession::Run(const QString& sql, const QVariantList& values, const RowSink& sink) {
    // The values are bound here, before the driver's thread starts, so the statement is not yet
    // shared.
    const auto statement = std::make_shared<OdbcStatement>(m_handles, m_handles->connection);
    for (const QVariant& value : values)
        statement->Bind(value);
    const auto gate = sink ? std::make_shared<RowGate>(sink) : nullptr;
    // Closes the gate on every way out, exceptions included. The caller's sink may be gone after
    // the return, while the driver's thread may still be reading rows.
    const auto close = qScopeGuard([&] {
        if (gate)
            gate->Close();
    });
    return Await(statement,
                 [=](OdbcStatement& running) { return ReadResults(running, sql, gate.get()); });
}

OdbcResult OdbcSession::RunToTheEnd(const QString& sql, Unstoppable work) {
    return Await(
        std::make_shared<OdbcStatement>(m_handles, m_handles->connection),
        [sql](OdbcStatement& running) { return ReadResults(running, sql, nullptr); }, work);
}

// Callers count columns from 0 and ODBC from 1, hence the added 1.
RowKeys OdbcSession::ReadKeys(const QString& sql, int column) {
    return Await(std::make_shared<OdbcStatement>(m_handles, m_handles->connection),
                 [=](OdbcStatement& running) {
                     running.Execute(sql);
                     return running.FetchKeys(SQLUSMALLINT(column + 1));
                 });
}
