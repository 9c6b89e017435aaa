// How the data layer stands against SQLite's plain C interface doing the same work with its own
// functions, on a million invented patients. Both run in turn, and the least processor time of nine
// rounds counts.
//
//     build/release/bin/bench-data [ROWS]

#include "data/connection.h"
#include "data/dbfile.h"
#include "data/recordset.h"
#include "measuring.h"

#include <QTemporaryDir>

#include <sqlite3.h>

#include <algorithm>
#include <cstdio>
#include <functional>
#include <malloc.h>
#include <random>
#include <stdexcept>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

// Other work on the machine can only add to a time, so the smallest of the rounds is the closest
// to the true cost.
constexpr int rounds = 9;
// Also the least size of tblMain: the short SELECTs ask for the IDs from 1 to this number, so main
// raises a smaller ROWS to it.
constexpr int statements = 100'000;

// One comparison. The limit is the largest allowed ratio of our time to SQLite's: with 0.9, 900 ms
// against 1,000 ms still passes and 901 ms misses.
struct Line {
    const char* name;
    double limit;
    std::function<void()> ours;
    std::function<void()> sqlites;
};

// The lists allow 20 * 5 * 8 * 6 = 4,800 different names, so a million rows hold many duplicates,
// which the sort by name has to cope with.
QString FullName(std::mt19937& random) {
    static const QStringList surnames = {u"Иванов"_s,   u"Смирнов"_s,  u"Ёлкин"_s,   u"Кузнецов"_s,
                                         u"Попов"_s,    u"Васильев"_s, u"Петров"_s,  u"Соколов"_s,
                                         u"Михайлов"_s, u"Новиков"_s,  u"Фёдоров"_s, u"Морозов"_s,
                                         u"Волков"_s,   u"Алексеев"_s, u"Лебедев"_s, u"Семёнов"_s,
                                         u"Егоров"_s,   u"Павлов"_s,   u"Козлов"_s,  u"Степанов"_s};
    static const QStringList endings = {u""_s, u"ский"_s, u"ёнок"_s, u"ич"_s, u"чук"_s};
    static const QStringList names = {u"Иван"_s,  u"Пётр"_s,  u"Алексей"_s,  u"Николай"_s,
                                      u"Семён"_s, u"Павел"_s, u"Григорий"_s, u"Яков"_s};
    static const QStringList fathers = {u"Иванович"_s,   u"Петрович"_s,  u"Алексеевич"_s,
                                        u"Николаевич"_s, u"Семёнович"_s, u"Павлович"_s};
    const auto pick = [&](const QStringList& list) { return list[random() % list.size()]; };
    return pick(surnames) + pick(endings) + u' ' + pick(names) + u' ' + pick(fathers);
}

void MakePatients(Connection& connection, int rows) {
    connection.Execute(
        u"CREATE TABLE tblMain (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        u"[FullName] TEXT(255) WITH COMP NOT NULL DEFAULT \"\", [City] TEXT(50) NOT NULL "
        u"DEFAULT \"\", [Born] DATETIME, [Phone] TEXT(50) NOT NULL DEFAULT \"\")"_s);
    connection.Execute(
        u"CREATE TABLE tblNew (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        u"[FullName] TEXT(255) WITH COMP NOT NULL DEFAULT \"\", [City] TEXT(50) NOT "
        u"NULL DEFAULT \"\", [Visits] INTEGER, [Price] DOUBLE)"_s);
    // The fixed seed gives the same names in every run of the program, so results of different
    // runs can be compared.
    std::mt19937 random(1);
    Transaction transaction(connection);
    // The years run from 1930 to 2019 and then start again. The phone's last part, 1000000 + i,
    // keeps seven digits up to nine million rows.
    for (int i = 0; i < rows; ++i) {
        connection.Execute(
            u"INSERT INTO tblMain (FullName, City, Born, Phone) VALUES ('%1', "
            u"'Ржев', #%2-03-05#, '+7 900 %3')"_s.arg(FullName(random))
                .arg(1930 + i % 90)
                .arg(1000000 + i));
    }
    transaction.Commit();
}

// Counting the rows belongs to the measured work, and so does closing the recordset, which happens
// on return. An empty result throws, so that a query that finds nothing can't pass for a fast one.
void Open(Connection& connection, const QString& sql) {
    Recordset rows;
    rows.Open(sql, connection, Recordset::Keyset, Recordset::Optimistic);
    if (rows.RecordCount() < 1)
        throw std::runtime_error("no rows");
}

// Takes the growth of the heap while the recordset is open, less what SQLite allocated for itself,
// and divides it by the rows. A growth of 20 MB of which SQLite holds 8 MB makes 12 bytes a row
// for a million rows.
double BytesPerRow(Connection& connection, int rows) {
    // glibc counts large blocks, which it maps separately, in hblkhd and not in uordblks. Without
    // the second term a big array of row keys could go unnoticed.
    const auto inUse = [] { return qint64(mallinfo2().uordblks + mallinfo2().hblkhd); };
    const qint64 before = inUse() - sqlite3_memory_used();
    Recordset recordset;
    recordset.Open(u"SELECT * FROM tblMain"_s, connection, Recordset::Keyset);
    // The recordset must still be open here, since its memory is what is measured.
    return double(inUse() - sqlite3_memory_used() - before) / rows;
}

// The lambdas hold references to both connections, so these must outlive the returned lines. The
// two halves of a line have to do comparable work, or its limit means nothing.
std::vector<Line> Lines(Connection& connection, PlainSqlite& plain) {
    return {
        {"open the table, rows counted", 1.1, [&] { Open(connection, u"SELECT * FROM tblMain"_s); },
         [&] { plain.Run("SELECT ID FROM tblMain"); }},
        {"order by a Russian text", 0.9,
         [&] { Open(connection, u"SELECT * FROM tblMain ORDER BY FullName"_s); },
         [&] { plain.Run("SELECT ID FROM tblMain ORDER BY FullName COLLATE NOCASE"); }},
        {"LIKE '%ван%'", 1.0,
         [&] {
             connection.QueryValue(u"SELECT COUNT(*) FROM tblMain WHERE FullName LIKE '%ван%'"_s);
         },
         [&] { plain.Run("SELECT COUNT(*) FROM tblMain WHERE FullName LIKE '%ван%'"); }},
        {"100,000 inserts in one transaction", 0.8,
         [&] {
             // Commit is not called in this block, to match the ROLLBACK that ends SQLite's half.
             Transaction transaction(connection);
             for (int i = 0; i < statements; ++i) {
                 // One arg() fills every %1, so 7 gives 'Иванов Пётр 7', 7 visits and the price
                 // 7.5.
                 connection.Execute(
                     u"INSERT INTO tblNew (FullName, City, Visits, Price) VALUES "
                     u"('Иванов Пётр %1', 'Ржев', %1, %1.5)"_s.arg(i));
             }
         },
         [&] {
             // Without an explicit BEGIN, SQLite would commit after each INSERT, and the time
             // would be that of 100,000 transactions.
             plain.Run("BEGIN");
             for (int i = 0; i < statements; ++i) {
                 plain.Run(
                     u"INSERT INTO tblNew (FullName, City, Visits, Price) VALUES ('Иванов "
                     u"Пётр %1', 'Ржев', %1, %1.5)"_s.arg(i)
                         .toUtf8());
             }
             // Keeps these rows out of tblNew, so that the next round doesn't insert into a longer
             // table, and frees the file's write lock for the other connection.
             plain.Run("ROLLBACK");
         }},
        {"100,000 short SELECTs, read as a value", 1.0,
         [&] {
             // The number is part of the text, so each pass brings a statement that differs from
             // the one before.
             for (int i = 1; i <= statements; ++i)
                 connection.QueryValue(u"SELECT FullName FROM tblMain WHERE ID = %1"_s.arg(i));
         },
         [&] {
             for (int i = 1; i <= statements; ++i)
                 plain.Run(u"SELECT FullName FROM tblMain WHERE ID = %1"_s.arg(i).toUtf8());
         }},
        {"100,000 short SELECTs, as recordsets", 1.0,
         [&] {
             // The recordset lives for one pass, so the time covers opening, reading one field and
             // closing, 100,000 times.
             for (int i = 1; i <= statements; ++i) {
                 Recordset row;
                 row.Open(u"SELECT FullName FROM tblMain WHERE ID = %1"_s.arg(i), connection,
                          Recordset::Static);
                 row.Fields(0).Value();
             }
         },
         [&] {
             for (int i = 1; i <= statements; ++i)
                 plain.Run(u"SELECT FullName FROM tblMain WHERE ID = %1"_s.arg(i).toUtf8());
         }},
    };
}

}  // namespace

int main(int argc, char** argv) try {
    // An argument of 5000 becomes 100,000, and so does one that isn't a number, because atoi
    // returns 0 for it.
    const int rows = argc > 1 ? std::max(std::atoi(argv[1]), statements) : 1'000'000;
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"bench.mdb"_s);
    DbFile::Create(path);
    Connection connection;
    connection.Open(path);
    std::printf("%d patients made in %.1f s\n", rows,
                ProcessorMilliseconds([&] { MakePatients(connection, rows); }) / 1000);
    // Opened after the patients are committed, since a second connection sees nothing of an open
    // transaction.
    PlainSqlite plain(path);

    bool good = true;
    const double bytes = BytesPerRow(connection, rows);
    good = good && bytes <= 16;
    std::printf("%-42s %28.1f  (at most 16)\n", "bytes a row beyond SQLite's", bytes);
    for (const Line& line : Lines(connection, plain)) {
        // Larger than any real time, so the first round always replaces it.
        double ours = 1e300;
        double sqlites = 1e300;
        for (int i = 0; i < rounds; ++i) {
            // The two sides alternate within a round, so a slow spell of the machine touches both
            // and distorts their ratio less.
            ours = std::min(ours, ProcessorMilliseconds(line.ours));
            sqlites = std::min(sqlites, ProcessorMilliseconds(line.sqlites));
        }
        good = good && ours <= line.limit * sqlites;
        std::printf("%-42s %8.1f ms %8.1f ms %7.2f  (at most %.1f)\n", line.name, ours, sqlites,
                    ours / sqlites, line.limit);
        // Shows the finished line at once even when the output goes to a pipe, where it would
        // otherwise wait in the buffer.
        std::fflush(stdout);
    }
    // 1 stands for a missed target, while 2, below, tells that the measurement itself broke off
    // with an exception.
    return good ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
