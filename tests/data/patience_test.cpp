/*
 * Checks that a statement which runs too long is ended, and what that does to the connection and
 * to an open transaction. The fixture is itself the installed Patience: it is asked while a
 * statement runs and answers at once that the time is over, so nothing here waits for real time to
 * pass. The tests then look at the kind of error that comes out and at the rows that are left.
 */
#include "data/patience.h"

#include "data/connection.h"
#include "data/dbfile.h"
#include "data/recordset.h"

#include <QTemporaryDir>

#include <functional>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct PatienceTest : testing::Test, Patience {
    PatienceTest() {
        DbFile::Create(path);
        connection.Open(path);
        connection.Execute(u"CREATE TABLE t (ID INTEGER)"_s);
        for (int i = 0; i < 100; ++i)
            connection.Execute(u"INSERT INTO t (ID) VALUES (%1)"_s.arg(i));
        // Installed after the table is filled, so the setup statements do not reach the counters.
        // The destructor puts the previous one back.
        before = Install(this);
    }
    ~PatienceTest() override { Install(before); }

    bool IsOver(std::chrono::milliseconds) override {
        ++questions;
        if (whileAsked)
            whileAsked();
        return true;
    }
    void StatementEnded() override { ++ends; }

    DbError::Kind KindOf(const std::function<void()>& work) {
        try {
            work();
        } catch (const DbError& error) {
            return error.kind();
        }
        return DbError::Kind::Other;
    }
    DbError::Kind KindOf(const QString& sql) {
        return KindOf([&] { connection.Execute(sql); });
    }
    int Rows() { return connection.QueryValue(u"SELECT COUNT(*) FROM t"_s).toInt(); }

    // Five copies of 100 rows make ten billion combinations, and the condition ties the first copy
    // to the last. No ID is negative, so the count would be 0 if it ever ended.
    const QString endless =
        u"(SELECT COUNT(*) FROM t AS a, t AS b, t AS c, t AS d, t AS e WHERE a.ID + e.ID < 0)"_s;
    QTemporaryDir folder;
    const QString path = folder.filePath(u"База.mdb"_s);
    Connection connection;
    Patience* before = nullptr;
    std::function<void()> whileAsked;
    int questions = 0;
    int ends = 0;
};

}  // namespace

TEST_F(PatienceTest, AnEndlessQueryEndsAndTheNextStatementWorks) {
    DbError::Kind second = {};
    // Runs inside IsOver, while the first statement still holds the connection, so it is refused.
    whileAsked = [&] { second = KindOf(u"SELECT 1"_s); };
    EXPECT_EQ(KindOf(u"SELECT "_s + endless), DbError::Kind::Stopped);
    EXPECT_EQ(second, DbError::Kind::Reentrance);
    Recordset rows;
    EXPECT_EQ(KindOf([&] { rows.Open(u"SELECT * FROM t WHERE ID = "_s + endless, connection); }),
              DbError::Kind::Stopped);
    // One question and one end for each stopped statement; the refused SELECT 1 adds to neither.
    EXPECT_EQ(questions, 2);
    EXPECT_EQ(ends, 2);
    EXPECT_EQ(Rows(), 100);
}

TEST_F(PatienceTest, AStoppedStatementUndoesItsWholeTransaction) {
    // The second is a write: its condition comes to ID < 0 + 100, which fits the whole table.
    for (const QString& slow :
         {u"SELECT "_s + endless, u"UPDATE t SET ID = 1 WHERE ID < %1 + 100"_s.arg(endless)}) {
        SCOPED_TRACE(slow.toStdString());
        {
            Transaction transaction(connection);
            connection.Execute(u"INSERT INTO t (ID) VALUES (1)"_s);
            EXPECT_EQ(KindOf(slow), DbError::Kind::Stopped);
            // Some callers go on without what they could not read.
            EXPECT_EQ(KindOf(u"INSERT INTO t (ID) VALUES (2)"_s), DbError::Kind::Stopped);
            EXPECT_EQ(KindOf([&] { transaction.Commit(); }), DbError::Kind::Stopped);
        }
        // The row inserted before the stop is gone too: 100, not 101.
        EXPECT_EQ(Rows(), 100);
        EXPECT_EQ(connection.Execute(u"UPDATE t SET ID = ID"_s), 100);
    }
}
