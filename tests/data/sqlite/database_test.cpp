/*
 * Exercises Database and Statement against real files and in-memory databases: how opening
 * behaves, which DbError comes from which SQLite failure, how bound values return and when locks
 * are given up. Tests that need a file use the SqliteFile fixture, which creates one in a
 * temporary folder and closes it again. FailureOf turns a thrown error into a value, so that its
 * kind and text can be compared.
 */
#include "data/sqlite/database.h"

#include "data/sqlite/statement.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// If the SQL succeeds, the result is an error of kind Other with its own text, so a comparison
// with the expected failure fails instead of passing unnoticed.
DbError FailureOf(Database& database, const QByteArray& sql) {
    try {
        database.Run(sql);
    } catch (const DbError& error) {
        return error;
    }
    return {DbError::Kind::Other, u"nothing failed"_s};
}

struct SqliteFile : testing::Test {
    QTemporaryDir folder;
    // Neither an address of SQLite's own nor any other encoding than the disk's.
    QString path = folder.filePath(u"Пациенты & ко?mode=memory.mdb"_s);

    void SetUp() override {
        // The temporary Database is destroyed at the end of the statement, so each test finds an
        // existing file that no connection holds open.
        Database(path, Database::Access::Create).Run("CREATE TABLE tblMain (ID INTEGER)");
    }
};

}  // namespace

TEST_F(SqliteFile, OpeningNeverCreatesOne) {
    EXPECT_TRUE(QFile::exists(path));
    const QString missing = folder.filePath(u"нет.mdb"_s);
    // With the default access a missing file is an error, and the next line makes sure that the
    // attempt left no empty file behind.
    EXPECT_THROW(Database{missing}, DbError);
    EXPECT_FALSE(QFile::exists(missing));
    // SQLite itself would open a temporary database for an empty name.
    EXPECT_THROW(Database{QString()}, DbError);
}

TEST_F(SqliteFile, SaysThatItIsDamagedReadOnlyOrLocked) {
    Database first(path);
    Database second(path, Database::Access::ReadOnly);
    EXPECT_EQ(FailureOf(second, "DELETE FROM tblMain").kind(), DbError::Kind::ReadOnly);

    // An exclusive transaction keeps out readers too, so even the SELECT of the second connection
    // fails.
    first.Run("BEGIN EXCLUSIVE");
    // Cuts the wait for the lock to a millisecond.
    sqlite3_busy_timeout(second.Handle(), 1);
    EXPECT_EQ(FailureOf(second, "SELECT * FROM tblMain").kind(), DbError::Kind::Locked);

    const QString other = folder.filePath(u"other.mdb"_s);
    QFile file(other);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    // Fills the file with letters, so it has no SQLite header. The error is expected from the
    // constructor already, not from the first query.
    file.write(QByteArray(4096, 'x'));
    file.close();
    try {
        Database damaged(other);
        FAIL();
    } catch (const DbError& error) {
        EXPECT_TRUE(error.Text().contains(u"повреждён"_s)) << error.what();
    }
}

TEST(Database, TellsErrorsByKindAndName) {
    Database database(u":memory:"_s);
    // The table name holds a comma and a space, just what separates the columns in SQLite's
    // message about a broken UNIQUE constraint. The index names begin with the name of the table,
    // and only the part behind the dot is expected in the error.
    database.Run(
        "CREATE TABLE [Главная, 1] (ID INTEGER PRIMARY KEY, City TEXT COLLATE RUSSIAN,"
        " Street TEXT COLLATE RUSSIAN, Must TEXT NOT NULL DEFAULT '', Number INTEGER);"
        "CREATE UNIQUE INDEX [Главная, 1.Адрес] ON [Главная, 1] (City, Street);"
        "CREATE UNIQUE INDEX [Главная, 1.Номер] ON [Главная, 1] (Number);"
        "CREATE TABLE tblPair (A INTEGER, B INTEGER, PRIMARY KEY (A, B));"
        "INSERT INTO tblPair VALUES (1, 2);"
        "INSERT INTO [Главная, 1] VALUES (1, 'Ржев', 'Ленина', '', 1)");

    // Two thousand additions nest deeper than the 1000 levels SQLite allows by default.
    QByteArray deep = "SELECT 1";
    for (int i = 0; i < 2000; ++i)
        deep += "+1";
    const struct {
        QByteArray sql;
        DbError expected;
    } cases[] = {
        {"INSERT INTO [Главная, 1] VALUES (2, 'РЖЕВ', 'ленина', '', 2)",
         DbError::Duplicate(u"Адрес"_s, u"Главная, 1"_s)},
        {"INSERT INTO [Главная, 1] VALUES (1, '', '', '', 3)",
         DbError::Duplicate(u"PrimaryKey"_s, u"Главная, 1"_s)},
        {"INSERT INTO tblPair VALUES (1, 2)", DbError::Duplicate(u"PrimaryKey"_s, u"tblPair"_s)},
        {"UPDATE [Главная, 1] SET Must = NULL", DbError::Required(u"Must"_s)},
        {deep, DbError::TooComplex()},
        {"SELECT t0.[x=y] FROM tblPair t0", DbError::NoField(u"x=y"_s)},
        {"INSERT INTO tblPair (Third) VALUES (1)", DbError::NoField(u"Third"_s)},
        {"DELETE FROM tblGone", DbError::NoTable(u"tblGone"_s)},
    };
    // The first case repeats a city and street in other letter case, which the RUSSIAN collation
    // treats as equal. Both kinds of primary key, the single ID and the pair, are reported as
    // PrimaryKey. An unknown field is named without its alias t0.
    for (const auto& c : cases) {
        const DbError error = FailureOf(database, c.sql);
        // Shortened because of the long sum among the cases.
        EXPECT_EQ(error.kind(), c.expected.kind()) << c.sql.left(80).constData();
        EXPECT_EQ(error.Text(), c.expected.Text()) << error.what();
    }
}

TEST(Statement, GivesBackWhatWasBoundByTheTypeOfTheColumn) {
    Database database(u":memory:"_s);
    // Returns its parameter unchanged, so the type passed to Value alone decides what comes back:
    // 7 read as Double gives 7.0, and true read as Integer gives -1. 3000000000 does not fit an
    // int and comes back as a double.
    Statement echo(database, "SELECT ?1");
    const struct {
        QVariant bound;
        int type;
        QVariant expected;
    } cases[] = {
        {u"R & D, 'x' Ёж 😀"_s, Ado::VarWChar, u"R & D, 'x' Ёж 😀"_s},
        {QString(), Ado::VarWChar, QString()},
        {7, Ado::Integer, 7},
        {7, Ado::Double, 7.0},
        {qint64(3000000000), Ado::Integer, 3000000000.0},
        {true, Ado::Boolean, true},
        {true, Ado::Integer, -1},
        {Values::MakeDate(1992, 2, 29), Ado::Date, Values::MakeDate(1992, 2, 29)},
        {1e9, Ado::Date, 1e9},  // Beyond the calendar.
        {QByteArray(), Ado::LongVarBinary, QByteArray()},
        {QByteArray("\0\xff", 2), Ado::LongVarBinary, QByteArray("\0\xff", 2)},
        {Values::Null(), Ado::Integer, Values::Null()},
        {Values::Empty(), Ado::Boolean, Values::Null()},
    };
    for (const auto& c : cases) {
        // SQLite refuses to bind to a statement that has been stepped, so each round has to end
        // with a reset.
        const StatementReset reset(echo);
        echo.Bind(1, c.bound);
        echo.Bind(2, c.bound);  // A parameter that isn't there.
        ASSERT_TRUE(echo.Step());
        const QVariant value = echo.Value(0, c.type);
        // QVariant finds 7 and 7.0 equal, so the types are compared as well.
        EXPECT_EQ(value.metaType(), c.expected.metaType()) << c.type;
        EXPECT_EQ(value, c.expected) << c.type;
    }
}

TEST(Statement, HoldsNoLockBehindItsLastRowOrAnError) {
    Database database(u":memory:"_s);
    database.Run("CREATE TABLE tblMain (ID INTEGER PRIMARY KEY); INSERT INTO tblMain VALUES (1)");
    Statement rows(database, "SELECT ID FROM tblMain");
    Statement insert(database, "INSERT INTO tblMain VALUES (1)");
    EXPECT_TRUE(rows.Step());
    EXPECT_FALSE(rows.Step());
    EXPECT_THROW(insert.Step(), DbError);
    // SQLite refuses to drop a table while a statement is still reading it. Both statements are
    // still alive here, so Step must have ended them itself, after the last row and after the
    // error.
    database.Run("DROP TABLE tblMain");
}

TEST_F(SqliteFile, ALockedFileCostsOneWaitAndNotOneForEachRead) {
    Database first(path);
    Database second(path);
    first.Run("BEGIN EXCLUSIVE");
    QElapsedTimer timer;
    timer.start();
    for (int read = 0; read < 5; ++read)
        EXPECT_EQ(FailureOf(second, "SELECT * FROM tblMain").kind(), DbError::Kind::Locked);
    // The first read waits for about five seconds and the others have to fail almost at once; five
    // full waits would take about 25 seconds.
    EXPECT_GE(timer.elapsed(), 4900);
    EXPECT_LT(timer.elapsed(), 10'000);
    first.Run("ROLLBACK");
    // The shortened wait must not outlast the lock: after the rollback the same connection reads
    // again, and an exception here would fail the test.
    second.Run("SELECT * FROM tblMain");
}
