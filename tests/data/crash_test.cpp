/*
 * Forks a program that writes numbered transactions, kills it at a random moment and checks that
 * the database then holds whole transactions. The child reports each committed number through a
 * pipe; the parent takes the last one, reopens the file and compares the rows in both tables with
 * the count that follows from the number. The number found in the file starts the next round, so
 * one database lives through the whole test.
 */
#include "data/catalogue.h"
#include "data/connection.h"
#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/presence.h"

#include <QTemporaryDir>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <gtest/gtest.h>
#include <random>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int rounds = 40;
constexpr int longestLifeMs = 120;

/// Each transaction writes its number into as many rows of both tables.
int RowsOf(int transaction) {
    // Between 1 and 20 rows, known from the number alone: transaction 19 writes 20 rows,
    // transaction 20 writes 1.
    return 1 + transaction % 20;
}

// The last digit of the choice picks the change and the digits before it the value: 41 puts Filler
// at position 4 % 3 + 1 = 2. The digits 4 to 9 change nothing.
void ChangeStructure(Connection& connection, const QString& path, unsigned choice) {
    Catalogue catalogue(connection);
    const QString table = u"tblMain"_s;
    const bool extra = connection.CurrentSchema().FindTable(table)->Find(u"Extra");
    switch (choice % 10) {
        case 0:
            connection.Execute(extra ? u"ALTER TABLE tblMain DROP COLUMN Extra"_s
                                     : u"ALTER TABLE tblMain ADD COLUMN Extra TEXT NOT NULL"_s);
            break;
        case 1:
            catalogue.SetPosition(table, u"Filler"_s, int(choice / 10 % 3) + 1);
            break;
        case 2:
            catalogue.SetNullable(table, u"Filler"_s, choice / 10 % 2);
            break;
        case 3:
            // Compact throws while a connection has the file open.
            connection.Close();
            DbFile::Compact(path);
            connection.Open(path);
            break;
        default:
            break;
    }
}

/// The life of a program that will be killed. Tells each transaction as soon as it is committed.
[[noreturn]] void Work(const QString& path, int done, int told, std::mt19937 random) {
    try {
        Connection connection;
        connection.Open(path);
        while (true) {
            ++done;
            Transaction transaction(connection);
            for (int row = 0; row < RowsOf(done); ++row)
                for (const QString& table : {u"tblMain"_s, u"tblHistory"_s})
                    connection.Execute(u"INSERT INTO %1 (N, Filler) VALUES (%2, '%3')"_s.arg(
                        table, QString::number(done), QString(200, u'x')));
            // A kill between this commit and the write below leaves a transaction that is stored
            // but not told.
            transaction.Commit();
            if (::write(told, &done, sizeof done) != sizeof done)
                break;
            ChangeStructure(connection, path, random());
        }
    } catch (const DbError& error) {
        // Ends in a normal exit, which the parent tells from a kill by WIFSIGNALED.
        std::fprintf(stderr, "%s\n", error.what());
    }
    ::_exit(1);
}

/// Lets a program work for a while and kills it. Answers the last transaction that it told.
int WorkAndCrash(const QString& path, int done, std::mt19937& random) {
    int pipe[2];
    EXPECT_EQ(::pipe(pipe), 0);
    // Drawn before the fork, since a draw in the child would advance the child's copy of the
    // generator alone.
    const unsigned seed = random();
    const pid_t child = ::fork();
    if (child == 0)
        Work(path, done, pipe[1], std::mt19937(seed));
    ::close(pipe[1]);
    // On a busy disk it would never get as far as a commit otherwise.
    if (done == 0) {
        EXPECT_EQ(::read(pipe[0], &done, sizeof done), ssize_t(sizeof done));
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(random() % longestLifeMs));
    ::kill(child, SIGKILL);
    int status = 0;
    ::waitpid(child, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status)) << "the program failed before it was killed";
    // What was written outlives the child in the pipe. The last number read wins; if there is
    // none, the one passed in stays. The loop can end because the parent has closed its writing
    // end: otherwise the read would wait forever.
    while (::read(pipe[0], &done, sizeof done) == sizeof done) {
    }
    ::close(pipe[0]);
    return done;
}

}  // namespace

TEST(Crash, KeepsEveryCommittedRowAndNoHalfTransaction) {
    const unsigned seed = std::random_device()();
    std::mt19937 random(seed);
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"Клиника.mdb"_s);
    DbFile::Create(path);
    {
        Connection connection;
        connection.Open(path);
        connection.Execute(u"CREATE TABLE tblMain (ID AutoIncrement, N INTEGER, Filler TEXT)"_s);
        connection.Execute(u"CREATE TABLE tblHistory (N INTEGER, Filler TEXT)"_s);
        connection.Execute(u"CREATE INDEX N ON tblMain (N)"_s);
        connection.Execute(u"CREATE VIEW qdfMain AS SELECT N FROM tblMain"_s);
    }

    int done = 0;
    for (int round = 0; round < rounds && !testing::Test::HasFailure(); ++round) {
        SCOPED_TRACE(testing::Message() << "seed " << seed << ", round " << round);
        const int told = WorkAndCrash(path, done, random);

        Connection connection;
        ASSERT_NO_THROW(connection.Open(path));
        EXPECT_TRUE(connection.Users().FirstHere());
        Statement check(connection.File(), "PRAGMA integrity_check");
        check.Step();
        EXPECT_EQ(check.Text(0).toStdString(), "ok");
        check.Reset();

        // The last one may have been committed without being told.
        const QVariant last = connection.QueryValue(u"SELECT MAX(N) FROM qdfMain"_s);
        // The next child goes on from what the file holds. Going on from the told number could use
        // a number twice and spoil the counts.
        done = last.toInt();
        EXPECT_TRUE(done == told || done == told + 1) << done << " instead of " << told;
        int rows = 0;
        // After three transactions each table must hold 2 + 3 + 4 = 9 rows.
        for (int transaction = 1; transaction <= done; ++transaction)
            rows += RowsOf(transaction);
        for (const QString& table : {u"tblMain"_s, u"tblHistory"_s})
            EXPECT_EQ(connection.QueryValue(u"SELECT COUNT(*) FROM "_s + table), rows);
        // ID, N and Filler; the kill may leave Extra as a fourth.
        EXPECT_GE(Catalogue(connection).Columns(u"tblMain"_s).size(), 3);
        EXPECT_EQ(Catalogue(connection).Indexes(u"tblMain"_s).size(), 2);
    }
    EXPECT_GT(done, 0);
}
