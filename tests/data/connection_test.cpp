/*
 * Tests how a connection runs its SQL on an SQLite file: values and their types, kinds of errors,
 * statements kept between calls, transactions, locks and rows still to be read. The fixture opens
 * one file twice, as two programs would, and creates the table t through the first connection. The
 * second one makes changes that the first must notice, holds locks against it, or checks what was
 * really committed. Neither waits for a lock, so a conflict shows at once as an error.
 */
#include "data/connection.h"

#include "data/dberror.h"
#include "data/dbfile.h"
#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>
#include <QThread>

#include <functional>
#include <gtest/gtest.h>
#include <optional>

using namespace Qt::StringLiterals;

namespace {

/// The kind of error that the work ends with; nothing when it succeeds.
std::optional<DbError::Kind> Failure(const std::function<void()>& work) {
    // Only DbError is turned into a kind; another exception goes on and fails the test.
    try {
        work();
    } catch (const DbError& error) {
        return error.kind();
    }
    return {};
}

/// One file, opened by two programs.
struct ConnectionTest : testing::Test {
    ConnectionTest() {
        DbFile::Create(path);
        connection.Open(path);
        other.Open(path);
        // With a timeout of 0 SQLite reports a busy file at once, so the lock tests don't stand
        // still waiting for a lock that their own thread holds.
        for (Connection* each : {&connection, &other})
            sqlite3_busy_timeout(each->File().Handle(), 0);
        connection.Execute(
            u"CREATE TABLE t (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
            u"Name TEXT(50) WITH COMP, Price DOUBLE, Seen DATETIME, Paid YESNO NOT NULL DEFAULT 0)"_s);
    }

    QVariant Value(const QString& sql) { return connection.QueryValue(sql); }

    // The path is built from the folder, so the folder must be declared first. Dying last, it is
    // deleted after both connections are gone.
    QTemporaryDir folder;
    const QString path = folder.filePath(u"База.mdb"_s);
    Connection connection;
    Connection other;
};

}  // namespace

TEST_F(ConnectionTest, TextsComeBackUnchanged) {
    // Holds what a careless reader of SQL would take for syntax: a name in brackets, a date,
    // comment marks, a semicolon, a placeholder and both quotes.
    const QString text = uR"(R & D, [x] #1# -- /* ; WHERE "True" ?1 O'Neil)"_s;
    // An apostrophe is doubled inside a literal, so O'Neil is written as O''Neil.
    const QString literal = u'\'' + QString(text).replace(u'\'', u"''"_s) + u'\'';
    EXPECT_EQ(connection.Execute(u"INSERT INTO t (Name) VALUES (%1)"_s.arg(literal)), 1);
    EXPECT_EQ(Value(u"SELECT Name FROM t"_s), text);
    // The literal stands in both places, so one row must be found by the text and given the same
    // text again.
    EXPECT_EQ(connection.Execute(u"UPDATE t SET Name = %1 WHERE Name = %1"_s.arg(literal)), 1);
    EXPECT_EQ(Value(u"SELECT Name FROM t WHERE Name = %1"_s.arg(literal)), text);
}

TEST_F(ConnectionTest, StatementsOfOneShapeKeepTheirOwnValues) {
    connection.Execute(
        u"INSERT INTO t (Name, Price, Seen) VALUES ('a', 1.5, #2024-02-29 10:15#)"_s);
    // Values take the type of their column: the number 7 becomes a text, '2,5' the number 2.5, and
    // '01.03.2024' the first of March.
    connection.Execute(u"INSERT INTO t (Name, Price, Seen) VALUES (7, '2,5', '01.03.2024')"_s);
    connection.Execute(u"INSERT INTO t (Name, Price, Seen) VALUES ('c', 3, #2024-03-02#)"_s);
    for (const auto& [id, name, price] :
         {std::tuple{1, u"a"_s, 1.5}, {2, u"7"_s, 2.5}, {3, u"c"_s, 3.}}) {
        // The three queries differ only in the number, so a kept statement that held on to an
        // earlier value would give the wrong row.
        EXPECT_EQ(Value(u"SELECT Name FROM t WHERE ID = %1"_s.arg(id)), name);
        EXPECT_EQ(Value(u"SELECT Price FROM t WHERE ID = %1"_s.arg(id)), price);
    }
    EXPECT_EQ(Value(u"SELECT ID FROM t WHERE Seen = #2024-02-29 10:15#"_s), 1);
    EXPECT_EQ(Value(u"SELECT ID FROM t WHERE Seen = #2024-03-01#"_s), 2);
    // Two minus signs are no comment here: 2.5 minus -4 is 6.5.
    EXPECT_EQ(Value(u"SELECT 2.5--4"_s), 6.5);
}

TEST_F(ConnectionTest, ValuesThatDoNotFitAreRefusedAndChangeNothing) {
    using Kind = DbError::Kind;
    connection.Execute(u"INSERT INTO t (Name, Price) VALUES ('a', 1)"_s);
    // Name holds 50 characters, so 51 are too long. The last two cases put two statements in one
    // call, which is refused before the first can run.
    const std::pair<QString, Kind> cases[] = {
        {u"UPDATE t SET Price = ''"_s, Kind::Mismatch},
        {u"UPDATE t SET Price = 'word'"_s, Kind::Mismatch},
        {u"UPDATE t SET Seen = 'word'"_s, Kind::Mismatch},
        {u"UPDATE t SET Name = '%1'"_s.arg(QString(51, u'x')), Kind::TooLong},
        {u"UPDATE t SET Missing = 1"_s, Kind::NoField},
        {u"DELETE FROM missing"_s, Kind::NoTable},
        {u"DELETE FROM t; DELETE FROM t"_s, Kind::Syntax},
        {u"SELECT 1; DELETE FROM t"_s, Kind::Syntax},
    };
    for (const auto& [sql, kind] : cases) {
        try {
            connection.Execute(sql);
            // Reached only when the statement was wrongly accepted.
            ADD_FAILURE() << qPrintable(sql);
        } catch (const DbError& error) {
            EXPECT_EQ(error.kind(), kind) << qPrintable(sql) << error.what();
            EXPECT_EQ(error.Sql(), sql);
        }
    }
    // The row is still there with its old values; Seen is Null and adds nothing to the text.
    EXPECT_EQ(Value(u"SELECT Name & Price & Seen FROM t"_s), u"a1"_s);
}

TEST_F(ConnectionTest, KeptStatementsFollowChangesOfOtherPrograms) {
    connection.Execute(u"CREATE VIEW v AS SELECT ID, Name AS Told FROM t"_s);
    const QString insert = u"INSERT INTO t (Name, Price) VALUES ('x', 5)"_s;
    const QString all = u"SELECT * FROM t"_s;
    const QString told = u"SELECT Told FROM v"_s;
    // Run once now, so that the same texts are already known to the connection when the other
    // program changes the tables.
    connection.Execute(insert);
    EXPECT_EQ(connection.Describe(all).columns.size(), 5u);
    EXPECT_EQ(Value(told), u"x"_s);

    other.Execute(u"ALTER TABLE t DROP COLUMN Price"_s);
    other.Execute(u"DROP VIEW v"_s);
    other.Execute(u"CREATE VIEW v AS SELECT ID, Name & '!' AS Told FROM t"_s);
    // Exactly the text that worked before must now fail, as Price is gone.
    EXPECT_EQ(Failure([&] { connection.Execute(insert); }), DbError::Kind::NoField);
    EXPECT_EQ(connection.Describe(all).columns.size(), 4u);
    EXPECT_EQ(Value(told), u"x!"_s);

    other.Execute(u"ALTER TABLE t ADD COLUMN Price TEXT(9)"_s);
    // Price is a text this time, so the 5 must be stored as "5" and not as the number it was for
    // the former column. The failed insert used up no key, hence ID 2.
    connection.Execute(insert);
    EXPECT_EQ(Value(u"SELECT Price FROM t WHERE ID = 2"_s), u"5"_s);
}

TEST_F(ConnectionTest, RolledBackChangesOfTablesAreForgotten) {
    const QString price = u"SELECT Price FROM t"_s;
    connection.Execute(u"INSERT INTO t (Price) VALUES (5)"_s);
    {
        // Not committed, so the end of the block brings Price back. Inside the block the column
        // must already be missing.
        const Transaction transaction(connection);
        connection.Execute(u"ALTER TABLE t DROP COLUMN Price"_s);
        EXPECT_EQ(Failure([&] { Value(price); }), DbError::Kind::NoField);
    }
    // This gives the file the schema version that the rolled-back one had.
    other.Execute(u"ALTER TABLE t DROP COLUMN Seen"_s);
    EXPECT_EQ(Value(price), 5.);
}

TEST_F(ConnectionTest, AFailedStatementUndoesOnlyItself) {
    connection.Execute(u"CREATE UNIQUE INDEX Names ON t (Name)"_s);
    Transaction transaction(connection);
    connection.Execute(u"INSERT INTO t (Name) VALUES ('1')"_s);
    connection.Execute(u"INSERT INTO t (Name) VALUES ('word')"_s);
    // The name '1' would convert, 'word' does not. The update must take back the first row too,
    // which the two Null prices counted at the end prove.
    EXPECT_EQ(Failure([&] { connection.Execute(u"UPDATE t SET Price = Name"_s); }),
              DbError::Kind::Mismatch);
    // The unique index ignores letter case, so WORD repeats word.
    EXPECT_EQ(Failure([&] { connection.Execute(u"INSERT INTO t (Name) VALUES ('WORD')"_s); }),
              DbError::Kind::Duplicate);
    // The first CREATE succeeds and stays; only the second is undone. That is why u has the column
    // a after the commit.
    EXPECT_EQ(Failure([&] {
                  connection.Execute(u"CREATE TABLE u (a INTEGER)"_s);
                  connection.Execute(u"CREATE TABLE u (b INTEGER)"_s);
              }),
              DbError::Kind::Syntax);
    transaction.Commit();
    EXPECT_EQ(other.QueryValue(u"SELECT COUNT(*) FROM t WHERE Price IS NULL"_s), 2);
    EXPECT_EQ(other.Describe(u"SELECT * FROM u"_s).columns.front().name, u"a");
}

TEST_F(ConnectionTest, TransactionsNestAndCoverTables) {
    {
        Transaction outer(connection);
        connection.Execute(u"INSERT INTO t (Name) VALUES ('kept')"_s);
        {
            // The inner transaction ends without a commit and takes its table and its row with it,
            // while the row of the outer one stays and is committed.
            const Transaction inner(connection);
            connection.Execute(u"CREATE TABLE u (a INTEGER)"_s);
            connection.Execute(u"INSERT INTO t (Name) VALUES ('dropped')"_s);
        }
        outer.Commit();
    }
    EXPECT_FALSE(connection.InTransaction());
    EXPECT_EQ(other.QueryValue(u"SELECT COUNT(*) FROM t"_s), 1);
    EXPECT_EQ(Failure([&] { connection.Describe(u"SELECT * FROM u"_s); }), DbError::Kind::NoTable);
}

TEST_F(ConnectionTest, LocksOfOthersAreToldAndLeaveTheStateTrue) {
    const QString insert = u"INSERT INTO t (Name) VALUES ('x')"_s;
    {
        // A transaction holds the write lock from its start, before it writes anything. Others can
        // still read, as the count below shows.
        const Transaction writing(other);
        EXPECT_EQ(Failure([&] { connection.Execute(insert); }), DbError::Kind::Locked);
        EXPECT_EQ(Failure([&] { connection.Begin(); }), DbError::Kind::Locked);
        // A Begin that failed must not leave the connection believing that it is in a transaction.
        EXPECT_FALSE(connection.InTransaction());
        EXPECT_EQ(Value(u"SELECT COUNT(*) FROM t"_s), 0);
    }
    connection.Begin();
    connection.Execute(insert);
    {
        // A reader does not hinder the insert, only the commit. The transaction stays open after
        // the refusal, so the same commit succeeds once the reader is gone.
        const ReadLock lock(other);
        EXPECT_EQ(Failure([&] { connection.Commit(); }), DbError::Kind::Locked);
        EXPECT_TRUE(connection.InTransaction());
    }
    connection.Commit();
    EXPECT_EQ(other.QueryValue(u"SELECT COUNT(*) FROM t"_s), 1);
}

/// Each lock costs several trips to a file server, but nobody may wait for a user who reads a
/// message.
TEST_F(ConnectionTest, ABatchOfReadsKeepsOneLockUntilOthersMayNeedIt) {
    // QCoreApplication keeps a reference to this number, so it must be a variable that lives
    // longer. The application is needed for the processEvents call below.
    int noArguments = 0;
    const QCoreApplication application(noArguments, nullptr);
    const auto read = [&] { connection.QueryValue(u"SELECT COUNT(*) FROM t"_s); };
    // Tries a real insert through the other connection: it succeeds only when the batch holds no
    // lock, and adds a row each time.
    const auto mayOthersWrite = [&] {
        return !Failure([&] { other.Execute(u"INSERT INTO t (Name) VALUES ('x')"_s); });
    };
    // Three things end the lock inside a batch: a turn of the event loop, a write by the
    // connection itself, and time.
    const std::function<void()> ends[] = {
        [] { QCoreApplication::processEvents(); },
        [&] { connection.Execute(u"DELETE FROM t"_s); },
        [&] {
            // After this pause the next read still gets its answer but leaves no lock behind.
            QThread::msleep(150);
            read();
        },
    };
    {
        const ReadBatch batch(connection);
        EXPECT_TRUE(mayOthersWrite()) << "before anything is read";
        for (const auto& end : ends) {
            // Each round takes the lock anew, so the batch goes on working after its lock was
            // given up.
            read();
            EXPECT_FALSE(mayOthersWrite());
            end();
            EXPECT_TRUE(mayOthersWrite()) << "after the lock's end " << &end - ends;
        }
        // Takes the lock once more, so that the end of the block has something to release.
        read();
    }
    EXPECT_TRUE(mayOthersWrite()) << "after the batch";

    // Closing must release the lock although the batch still exists; its destructor then runs on a
    // closed connection.
    const ReadBatch outlivesTheConnection(connection);
    read();
    connection.Close();
    EXPECT_TRUE(mayOthersWrite());
}

TEST_F(ConnectionTest, NothingIsSavedInPartsAfterALostTransaction) {
    const QString insert = u"INSERT INTO t (Name) VALUES ('x')"_s;
    connection.Begin();
    connection.Execute(insert);
    // As SQLite does by itself when the disk is full.
    connection.File().Run("ROLLBACK");
    // SQLite is outside a transaction now and would save this row by itself, without the first
    // one. So writing and committing must both fail until Rollback admits the loss.
    EXPECT_TRUE(Failure([&] { connection.Execute(insert); }));
    EXPECT_TRUE(Failure([&] { connection.Commit(); }));
    connection.Rollback();
    connection.Execute(insert);
    // Only the insert after Rollback is there.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM t"_s), 1);
}

TEST_F(ConnectionTest, IdentityIsTheKeyOfTheLastInsert) {
    connection.Execute(u"CREATE TABLE plain (a INTEGER)"_s);
    const QString identity = u"SELECT @@IDENTITY"_s;
    EXPECT_EQ(Value(identity), 0);
    // A key given by hand counts as well, and the counter goes on from it.
    connection.Execute(u"INSERT INTO t (ID, Name) VALUES (41, 'a')"_s);
    // Inside the statement @@IDENTITY is still 41, the key of the insert before; the new row
    // itself gets 42. The update after it changes nothing here.
    connection.Execute(u"INSERT INTO t (Price) VALUES (@@IDENTITY)"_s);
    connection.Execute(u"UPDATE t SET Name = 'b'"_s);
    EXPECT_EQ(Value(identity), 42);
    EXPECT_EQ(Value(u"SELECT Price FROM t WHERE ID = 42"_s), 41.);
    EXPECT_TRUE(Failure([&] { connection.Execute(u"INSERT INTO t (Price) VALUES ('x')"_s); }));
    // A failed insert resets the value to 0 instead of leaving 42, which could be taken for the
    // key of the row that was refused.
    EXPECT_EQ(Value(identity), 0);
    connection.Execute(u"INSERT INTO t (Name) SELECT Name FROM t WHERE ID = 41"_s);
    // The failed insert used up no number, so 42 is followed by 43.
    EXPECT_EQ(connection.Identity(), 43);
    connection.Execute(u"INSERT INTO plain (a) VALUES (1)"_s);
    // The table plain has no counter, so there is no key to tell.
    EXPECT_EQ(connection.Identity(), 0);
}

TEST_F(ConnectionTest, TheClockIsReadOnceAStatement) {
    const Values::ClockForTests clock(Values::MakeDate(2024, 2, 29, 10, 15, 0));
    EXPECT_EQ(Value(u"SELECT NOW"_s), Values::MakeDate(2024, 2, 29, 10, 15, 0));
    EXPECT_EQ(Value(u"SELECT DATE()"_s), Values::MakeDate(2024, 2, 29));
    // A time without a date lies on 30.12.1899, the zero day, which is why DATE() + TIME() gives
    // NOW below.
    EXPECT_EQ(Value(u"SELECT TIME()"_s), Values::MakeDate(1899, 12, 30, 10, 15, 0));
    EXPECT_EQ(Value(u"SELECT 'x' & 1 WHERE NOW = DATE() + TIME()"_s), u"x1"_s);
}

TEST_F(ConnectionTest, DescribeRunsNothing) {
    connection.Execute(u"CREATE VIEW a AS SELECT ID, Price / 2 AS Half, Name FROM t"_s);
    // The view b reads from the view a, so a column must be followed through both to reach t.
    connection.Execute(u"CREATE VIEW b AS SELECT ID, Half, Name & '' AS Told, Name FROM a"_s);
    const QueryDescription told = connection.Describe(u"SELECT * FROM b WHERE 0 = 1"_s);
    ASSERT_EQ(told.columns.size(), 4u);
    EXPECT_TRUE(told.columns[0].counter);
    EXPECT_EQ(told.columns[1].type, Ado::Double);
    EXPECT_EQ(told.columns[2].type, Ado::VarWChar);
    // Name passes through unchanged and keeps its size and table, while the computed columns have
    // at least a type.
    EXPECT_EQ(told.columns[3].size, 50);
    EXPECT_EQ(told.columns[3].table, u"t");
    // The base table is named, not the views in between.
    EXPECT_EQ(told.tables, QStringList{u"t"_s});
    EXPECT_TRUE(told.updatable);

    connection.Execute(u"INSERT INTO t (Name) VALUES ('x')"_s);
    // Describe takes only queries. The count at the end shows that the refused DELETE did not run.
    EXPECT_EQ(Failure([&] { connection.Describe(u"DELETE FROM t"_s); }), DbError::Kind::Syntax);
    EXPECT_EQ(Failure([&] { connection.Describe(u"DROP TABLE t"_s); }), DbError::Kind::Syntax);
    // A query changes no rows, so Execute returns 0.
    EXPECT_EQ(connection.Execute(u"SELECT * FROM t"_s), 0);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM t"_s), 1);
}

TEST_F(ConnectionTest, PendingRowsAreReadBeforeTheirTableChanges) {
    // Stands for rows that a query has promised but not read yet. It registers itself with the
    // connection and must leave before it dies, since the connection keeps its address.
    struct Rows : PendingRows {
        Rows(Connection& connection, const QString& table) : connection(connection), table(table) {
            connection.Watch(this);
        }
        ~Rows() override { connection.Forget(this); }
        bool ComeFrom(const QString& changed) const override { return changed == table; }
        // Called before the change is made, so it counts the rows as they were.
        void LoadNow() override { read = connection.QueryValue(u"SELECT COUNT(*) FROM t"_s); }
        Connection& connection;
        QString table;
        QVariant read;
    };
    connection.Execute(u"INSERT INTO t (Name) VALUES ('x')"_s);
    const Rows rows(connection, u"t"_s);
    const Rows others(connection, u"u"_s);
    // ComeFrom compares exactly, so the connection must pass the name as t although the statement
    // says T.
    connection.Execute(u"DELETE FROM T"_s);
    connection.Execute(u"DELETE FROM t"_s);
    // The value 1 shows that the rows were read before the first DELETE and not again at the
    // second, which would have given 0.
    EXPECT_EQ(rows.read, 1);
    EXPECT_FALSE(others.read.isValid());
    connection.Execute(u"ALTER TABLE t DROP COLUMN Name"_s);
    // A change of the schema makes even the rows of another table load; by then t is empty.
    EXPECT_EQ(others.read, 0);
}

TEST_F(ConnectionTest, OpensByTheKeysThatCount) {
    // The key "data source" is written in small letters here and asked for in capitals below;
    // letter case must not matter.
    const QString string =
        u"Provider=X.4.0;data source=%1;Persist Security Info=False;User ID=Анна"_s.arg(path);
    connection.Open(string);
    EXPECT_EQ(connection.GetState(), Connection::IsOpen);
    EXPECT_EQ(connection.ConnectionString(), string);
    EXPECT_EQ(connection.Property(u"Data Source"_s), path);
    EXPECT_EQ(connection.Property(u"User ID"_s), u"Анна");

    const QString missing = folder.filePath(u"нет.mdb"_s);
    // The connection is still open on the first file. A failed Open leaves it closed with an empty
    // string, not on the former file, and must not create the missing one.
    EXPECT_TRUE(Failure([&] { connection.Open(QString(string).replace(path, missing)); }));
    EXPECT_FALSE(QFile::exists(missing));
    EXPECT_EQ(connection.GetState(), Connection::Closed);
    EXPECT_EQ(connection.ConnectionString(), QString());
    EXPECT_TRUE(Failure([&] { connection.Execute(u"DELETE FROM t"_s); }));
}
