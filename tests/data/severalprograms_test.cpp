/*
 * Lets several processes write to one database file, kills them at random moments and checks that
 * nothing they reported as committed is lost. Start forks a child that runs Work, which commits
 * numbered transactions and sends each number through a pipe after its commit. Kill ends the child
 * and reads the pipe to the end, so told holds the last number that arrived. A program must be
 * killed before it is started again, and at the end the file is compared with these numbers.
 */
#include "data/connection.h"
#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"

#include <QDeadlineTimer>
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

constexpr int programs = 4;
constexpr int rowsOfTransaction = 20;
constexpr auto duration = std::chrono::milliseconds(2500);
constexpr int longestPauseMs = 100;

struct Program {
    int number;
    pid_t process = 0;
    // The read end, held by the parent from Start until Kill closes it.
    int pipe = -1;
    int told = 0;  ///< its last transaction that was committed for certain
};

// For a program without rows MAX(N) is NULL, which the callers turn into 0.
QVariant ValueOf(Connection& connection, const QString& what, int program) {
    return connection.QueryValue(
        u"SELECT %1 FROM tblMain WHERE Program = %2"_s.arg(what, QString::number(program)));
}

// All the rows go into one transaction, so a kill leaves either all 20 rows of a number or none.
void Write(Connection& connection, int program, int transaction) {
    Transaction write(connection);
    for (int row = 0; row < rowsOfTransaction; ++row)
        connection.Execute(u"INSERT INTO tblMain (Program, N, Filler) VALUES (%1, %2, '%3')"_s.arg(
            QString::number(program), QString::number(transaction), QString(200, u'x')));
    write.Commit();
}

/// The life of a program that will be killed.
[[noreturn]] void Work(const QString& path, int program, int pipe) {
    // The number is sent only after Write has returned, so the parent never hears of a transaction
    // that is not committed.
    try {
        Connection connection;
        connection.Open(path);
        // The last one before its death may have been committed without being told.
        int done = ValueOf(connection, u"MAX(N)"_s, program).toInt();
        do {
            Write(connection, program, ++done);
        } while (::write(pipe, &done, sizeof done) == sizeof done);
    } catch (const DbError& error) {
        std::fprintf(stderr, "%s\n", error.what());
    }
    ::_exit(1);
}

// The parent closes its write end right after the fork, so programs started later do not inherit
// it. Otherwise the read in Kill would wait for them as well and not end with the death of this
// child.
void Start(Program& program, const QString& path) {
    int pipe[2];
    ASSERT_EQ(::pipe(pipe), 0);
    program.process = ::fork();
    if (program.process == 0)
        Work(path, program.number, pipe[1]);
    ::close(pipe[1]);
    program.pipe = pipe[0];
}

void Kill(Program& program) {
    ::kill(program.process, SIGKILL);
    int status = 0;
    ::waitpid(program.process, &status, 0);
    // A child that left by itself, after an error or a failed write to the pipe, is told apart
    // here from one that was killed.
    EXPECT_TRUE(WIFSIGNALED(status)) << "the program failed before it was killed";
    // Each read overwrites the one before, so the last number stays. If this life sent none, told
    // keeps the value of an earlier one.
    while (::read(program.pipe, &program.told, sizeof program.told) > 0) {
    }
    ::close(program.pipe);
}

}  // namespace

TEST(SeveralPrograms, KeepAllThatTheyWereToldWhileOthersDieInCommits) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"Клиника.mdb"_s);
    DbFile::Create(path);
    Connection connection;
    connection.Open(path);
    connection.Execute(
        u"CREATE TABLE tblMain (ID AutoIncrement, Program INTEGER, N INTEGER, "
        u"Filler TEXT)"_s);
    connection.Execute(u"CREATE INDEX N ON tblMain (N)"_s);
    // Closed before the first fork, since an SQLite connection must not be carried over into a
    // child process.
    connection.Close();

    std::mt19937 random(std::random_device{}());
    // Start needs the reference to the new element only during its call, so the vector may move
    // its elements when it grows.
    std::vector<Program> all;
    for (int number = 0; number < programs; ++number)
        Start(all.emplace_back(Program{number}), path);
    const QDeadlineTimer deadline(duration);
    while (!deadline.hasExpired()) {
        std::this_thread::sleep_for(std::chrono::milliseconds(random() % longestPauseMs));
        Program& program = all[random() % programs];
        Kill(program);
        Start(program, path);
    }
    for (Program& program : all)
        Kill(program);

    connection.Open(path);
    Statement check(connection.File(), "PRAGMA integrity_check");
    check.Step();
    EXPECT_EQ(check.Text(0).toStdString(), "ok");
    check.Reset();
    int told = 0;
    for (const Program& program : all) {
        const int done = ValueOf(connection, u"MAX(N)"_s, program.number).toInt();
        // May be greater than told, as a program can die between its commit and its message.
        EXPECT_GE(done, program.told);
        // Each life goes on from MAX(N), so the numbers run from 1 without gaps. With done at 7
        // there must be exactly 140 rows; any other count means a torn or lost transaction.
        EXPECT_EQ(ValueOf(connection, u"COUNT(*)"_s, program.number), done * rowsOfTransaction);
        told += program.told;
    }
    // Without a single reported commit the checks above would prove nothing.
    EXPECT_GT(told, 0);
}
