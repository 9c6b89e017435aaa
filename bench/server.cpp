// Measures recordsets on a real server, PostgreSQL, beside what its ODBC driver needs alone.

#include "data/connection.h"
#include "data/recordset.h"
#include "measuring.h"
#include "postgres/postgresdatabase.h"
#include "postgres/postgrestexts.h"

#include <QElapsedTimer>

#include <algorithm>
#include <cstdio>
#include <sqlext.h>

using namespace Qt::StringLiterals;

namespace {

struct Times {
    // So high that the first try replaces it. The two minima are kept apart and may come from
    // different tries.
    double processor = 1e9;
    double clock = 1e9;  ///< It includes the server's work.

    /// Does the work once, and keeps the times if they are the best so far.
    void Try(const std::function<void()>& work) {
        QElapsedTimer timer;
        timer.start();
        // ProcessorMilliseconds runs the work, so this one run, inside the timer, yields both
        // times.
        processor = std::min(processor, ProcessorMilliseconds(work));
        clock = std::min(clock, double(timer.nsecsElapsed()) / 1e6);
    }
};

constexpr int tries = 7;

/// The driver as any C program uses it.
class PlainDriver {
public:
    explicit PlainDriver(const PostgresDatabase& database) {
        QByteArray login = PostgresTexts()
                               .driverString({database.Server(), database.Name(), database.User(),
                                              database.Password()})
                               .toUtf8();
        SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &m_environment);
        // ODBC wants the version before a connection handle is allocated from the environment;
        // without it the next allocation fails.
        SQLSetEnvAttr(m_environment, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
        SQLAllocHandle(SQL_HANDLE_DBC, m_environment, &m_connection);
        Check(SQLDriverConnect(m_connection, nullptr, reinterpret_cast<SQLCHAR*>(login.data()),
                               SQL_NTS, nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT));
    }
    ~PlainDriver() {
        // The reverse of the order of making: ODBC refuses to free a connection handle that is
        // still connected, or an environment that still has connections.
        SQLDisconnect(m_connection);
        SQLFreeHandle(SQL_HANDLE_DBC, m_connection);
        SQLFreeHandle(SQL_HANDLE_ENV, m_environment);
    }
    Q_DISABLE_COPY_MOVE(PlainDriver)

    /// Fetches the first column in blocks and drops it.
    void ReadKeys(QByteArray sql) {
        qint64 block[1024];
        SQLHSTMT statement = nullptr;
        SQLAllocHandle(SQL_HANDLE_STMT, m_connection, &statement);
        // Each fetch fills up to 1,024 keys and the next one overwrites them, so a million rows
        // take 977 fetches. No indicator array is bound, which suits a primary key, as it cannot
        // be null.
        SQLSetStmtAttr(statement, SQL_ATTR_ROW_ARRAY_SIZE, SQLPOINTER(std::size(block)), 0);
        SQLBindCol(statement, 1, SQL_C_SBIGINT, block, sizeof(qint64), nullptr);
        Check(SQLExecDirect(statement, reinterpret_cast<SQLCHAR*>(sql.data()), SQL_NTS));
        while (SQL_SUCCEEDED(SQLFetch(statement))) {
        }
        SQLFreeHandle(SQL_HANDLE_STMT, statement);
    }

private:
    static void Check(SQLRETURN result) {
        if (!SQL_SUCCEEDED(result))
            throw std::runtime_error("The driver failed.");
    }

    SQLHENV m_environment = nullptr;
    SQLHDBC m_connection = nullptr;
};

void Fill(Connection& connection) {
    connection.Execute(u"CREATE TABLE tblDoctors (ID AutoIncrement PRIMARY KEY, Name TEXT(50))"_s);
    connection.Execute(
        u"CREATE TABLE tblVisits (ID AutoIncrement PRIMARY KEY, DoctorID INTEGER, Seen DATETIME, "
        u"Price CURRENCY, Notes LONGTEXT)"_s);
    // The left join keeps the visits without a doctor. The DoctorID n % 50 below is 0 for each
    // fiftieth visit and matches no doctor, as their IDs start at 1, so those rows come with a
    // null Name.
    connection.Execute(
        u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, Name FROM tblVisits "
        u"LEFT JOIN tblDoctors ON DoctorID = tblDoctors.ID"_s);
    // These statements are in PostgreSQL's own SQL, with quoted names because unquoted ones are
    // folded to lower case. ANALYZE gathers the statistics at once, so that the planner knows the
    // size of the tables before the first query is timed.
    connection.ExecuteAsWritten(
        uR"(
        INSERT INTO "tblDoctors" ("Name") SELECT 'Врач ' || n FROM generate_series(1, 50) AS n;
        INSERT INTO "tblVisits" ("DoctorID", "Seen", "Price", "Notes")
        SELECT n % 50, localtimestamp - n % 3000, n * 31 % 997, 'Жалоб нет, осмотр ' || n
        FROM generate_series(1, 1000000) AS n;
        ANALYZE)"_s);
}

}  // namespace

int main() {
    const PostgresDatabase database;
    Connection connection;
    database.Open(connection);
    Fill(connection);
    PlainDriver driver(database);
    Recordset rows;

    const std::pair<const char*, const char*> queries[] = {
        {"SELECT * FROM tblVisits", R"(SELECT "ID" FROM "tblVisits")"},
        {"SELECT * FROM qdfVisits", R"(SELECT "ID" FROM "qdfVisits")"},
        {"SELECT * FROM qdfVisits ORDER BY Price",
         R"(SELECT "ID" FROM "qdfVisits" ORDER BY "Price")"},
    };
    for (const auto& query : queries) {
        // In turns, so that both meet the same load and the same state of the heap.
        Times plain, own;
        for (int i = 0; i < tries; ++i) {
            // Closed outside the timed work, so that neither side pays for dropping the recordset
            // of the try before.
            rows.Close();
            plain.Try([&] { driver.ReadKeys(query.second); });
            own.Try([&] {
                rows.Open(QString::fromLatin1(query.first), connection, Recordset::Keyset,
                          Recordset::Optimistic);
            });
        }
        std::printf("%-40s processor %4.0f ms, %.2f of the driver's; clock %4.0f ms, %.2f\n",
                    query.first, own.processor, own.processor / plain.processor, own.clock,
                    own.clock / plain.clock);
    }

    Times page;
    // The recordset is still open from the last try of the sorted query. The row numbers 1,
    // 100,001 and so on to 600,001 lie far more than a page apart, so no two tries ask for the
    // same page.
    for (int i = 0; i < tries; ++i)
        page.Try([&] { rows.ValueAt(1 + i * 100'000, 0); });
    std::printf("%-40s processor %4.1f ms; clock %4.1f ms\n", "A page of 100 rows", page.processor,
                page.clock);
}
