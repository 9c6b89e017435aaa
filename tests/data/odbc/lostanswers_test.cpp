#include "data/backend.h"
#include "data/connection.h"
#include "data/patience.h"
#include "data/recordset.h"
#include "data/unansweredcommit.h"
#include "postgres/faultyline.h"
#include "postgres/postgresdatabase.h"
#include "postgres/postgrestexts.h"

#include <QElapsedTimer>
#include <QThread>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

/// A program behind a line that fails, and a colleague whose line is sound.
struct LostAnswers : testing::Test, Patience {
    LostAnswers() {
        Install(this);
        connection.OpenServer(
            database.ConnectionString().replace(PostgresDatabase::Server(), line.Server()),
            PostgresDatabase::Password(), PostgresTexts());
        database.Open(colleague);
        connection.Execute(u"CREATE TABLE tblMain (ID AutoIncrement PRIMARY KEY, Name TEXT(50))"_s);
    }

    bool IsOver(std::chrono::milliseconds) override { return isImpatient; }
    bool IsLost(std::chrono::milliseconds running) override { return running.count() > 600; }
    void StatementEnded() override {}

    void Insert() {
        Transaction transaction(connection);
        connection.Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
        transaction.Commit();
    }
    QVariant Count() { return colleague.QueryValue(u"SELECT COUNT(*) FROM tblMain"_s); }

    PostgresDatabase database;
    FaultyLine line;
    Connection connection;
    Connection colleague;
    bool isImpatient = false;
};

}  // namespace

TEST_F(LostAnswers, ACommitSucceedsExactlyWhenItIsStored) {
    int stored = 0;
    for (const auto& [fault, isStored] :
         {std::pair(FaultyLine::Slow, true), std::pair(FaultyLine::CutBefore, false),
          std::pair(FaultyLine::CutAfter, true), std::pair(FaultyLine::Late, true),
          std::pair(FaultyLine::Silent, true)}) {
        SCOPED_TRACE(fault);
        line.FailNext(fault);
        if (isStored)
            EXPECT_NO_THROW(Insert());
        else
            EXPECT_THROW(Insert(), DbError);
        EXPECT_FALSE(line.IsArmed());
        EXPECT_EQ(Count(), stored += int(isStored));
        EXPECT_NO_THROW(Insert());
        EXPECT_EQ(Count(), ++stored);
    }
}

TEST_F(LostAnswers, ARowWhoseCommitNobodyKnowsOfIsNotAddedAgain) {
    Recordset rows;
    rows.Open(u"SELECT * FROM tblMain"_s, connection, Recordset::Keyset, Recordset::Optimistic);
    rows.AddNew();
    rows.Fields(u"Name"_s).SetValue(u"Анна"_s);
    line.SetUnplugged(true);
    line.FailNext(FaultyLine::CutAfter);
    EXPECT_THROW(rows.Update(), UnansweredCommit);
    EXPECT_THROW(rows.Update(), UnansweredCommit);
    EXPECT_THROW(Insert(), UnansweredCommit);
    rows.Fields(u"Name"_s).SetValue(u"Анна Орлова"_s);

    line.SetUnplugged(false);
    QThread::msleep(100);
    rows.Update();
    EXPECT_EQ(rows.RecordCount(), 1);
    EXPECT_EQ(rows.Fields(u"ID"_s).Value(), 1);
    EXPECT_EQ(colleague.QueryValue(u"SELECT Name FROM tblMain"_s), u"Анна Орлова"_s);
    EXPECT_EQ(Count(), 1);
}

TEST_F(LostAnswers, ARowThatWasDroppedAndTypedAgainIsRefusedOnce) {
    Recordset rows;
    rows.Open(u"SELECT * FROM tblMain"_s, connection, Recordset::Keyset, Recordset::Optimistic);
    const auto type = [&] {
        rows.AddNew();
        rows.Fields(u"Name"_s).SetValue(u"Анна"_s);
    };
    type();
    line.SetUnplugged(true);
    line.FailNext(FaultyLine::CutAfter);
    EXPECT_THROW(rows.Update(), UnansweredCommit);
    rows.CancelUpdate();
    line.SetUnplugged(false);
    QThread::msleep(100);
    type();
    EXPECT_THROW(rows.Update(), DbError);
    EXPECT_EQ(Count(), 1);
    rows.Update();
    EXPECT_EQ(Count(), 2);
}

TEST_F(LostAnswers, WhoeverRepeatsAnythingElseIsToldThatItIsStored) {
    line.SetUnplugged(true);
    line.FailNext(FaultyLine::CutAfter);
    EXPECT_THROW(Insert(), UnansweredCommit);
    line.SetUnplugged(false);
    QThread::msleep(100);
    EXPECT_THROW(connection.GetBackend().RefuseRepetition(), DbError);
    EXPECT_NO_THROW(connection.GetBackend().RefuseRepetition());
    EXPECT_EQ(Count(), 1);
}

TEST_F(LostAnswers, AServerThatDoesNotEvenStopIsLeftBehind) {
    QElapsedTimer time;
    time.start();
    {
        const Transaction transaction(connection);
        connection.Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
        line.Freeze();
        isImpatient = true;
        EXPECT_THROW(connection.Execute(u"DELETE FROM tblMain"_s), DbError);
        isImpatient = false;
    }
    EXPECT_EQ(connection.QueryValue(u"SELECT 1"_s), 1);
    EXPECT_LT(time.elapsed(), 10'000);
}
