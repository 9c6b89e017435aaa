#include "data/connection.h"
#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/filelocks.h"
#include "data/presence.h"
#include "data/sqlite/database.h"
#include "data/sqlite/sharevfs.h"
#include "data/sqlite/statement.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include <sqlite3.h>

#include <csignal>
#include <ctime>
#include <dlfcn.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

/// The byte that SQLite locks for the one who writes.
constexpr FileLocks::Bytes lockOfWriters = {0x40000001, 1};

/// How long this computer has slept.
time_t slept = 0;
/// How much its clock is ahead of the file server's.
time_t ahead = 0;

/// Calls a function of the libraries that were loaded before this program.
template <typename... Arguments>
void CallLibrary(const char* name, Arguments... arguments) {
    reinterpret_cast<void (*)(Arguments...)>(::dlsym(RTLD_DEFAULT, name))(arguments...);
}

struct SharedDatabase : testing::Test {
    QTemporaryDir folder;
    QString path = folder.filePath(u"Клиника.mdb"_s);
    QString journal = path + u"-journal"_s;

    void SetUp() override {
        Database(path, Database::Access::Create)
            .Run(
                "CREATE TABLE tblMain (City TEXT, N);"
                "WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 500) "
                "INSERT INTO tblMain SELECT 'before', zeroblob(500) FROM n");
    }

    QByteArray Bytes() const {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    /// Runs a program that loses the network at this call, while it saves. Its locks are given to
    /// others, who do `meanwhile`. Returns whether it says "saved".
    template <typename Function>
    bool SavesOverALoss(const char* call, const Function& meanwhile) const {
        const pid_t program = ::fork();
        if (program == 0) {
            std::signal(SIGCONT, [](int) { slept += 60; });
            Database database(path);
            CallLibrary("LoseNetworkAt", call);
            try {
                database.Run("UPDATE tblMain SET City = 'late'");
                ::_exit(0);
            } catch (const DbError&) {
                database.Run("INSERT INTO tblMain VALUES ('next', 1)");
                ::_exit(1);
            }
        }
        int status = 0;
        ::waitpid(program, &status, WUNTRACED);
        EXPECT_TRUE(WIFSTOPPED(status));
        meanwhile();
        ::kill(program, SIGCONT);
        ::waitpid(program, &status, 0);
        EXPECT_TRUE(WIFEXITED(status));
        return WEXITSTATUS(status) == 0;
    }

    /// A program that dies when half of its change is in the file.
    void DieInAChange() const {
        const pid_t program = ::fork();
        if (program == 0) {
            Database database(path);
            database.Run("PRAGMA cache_size = 5; BEGIN; UPDATE tblMain SET City = 'halfway'");
            ::kill(::getpid(), SIGKILL);
        }
        ::waitpid(program, nullptr, 0);
        ASSERT_TRUE(Bytes().contains("halfway"));
    }

    /// Others must see the computer again when it has saved. Otherwise they would compact or
    /// renumber the database under its hands.
    void SleepAndComeBack() const {
        Connection sleeper;
        sleeper.Open(path);
        const auto save = [&] { sleeper.Execute(u"UPDATE tblMain SET City = 'awake'"_s); };
        const auto sleep = [] {
            CallLibrary("GiveLocksAway");
            slept += 60;
        };
        sleep();
        EXPECT_TRUE(Presence(path).FirstHere());
        save();
        EXPECT_FALSE(Presence(path).FirstHere());

        // What it knows of the database may be wrong now.
        sleep();
        Presence(path).TakeExclusively();
        EXPECT_THROW(save(), DbError);
        EXPECT_THROW(sleeper.QueryValue(u"SELECT City FROM tblMain"_s), DbError);
        EXPECT_THROW(sleeper.Users().TakeExclusively(), DbError);
        sleeper.Open(path);
        save();
    }
};

/// They run as on an SMB share, and with the memory of a network client.
struct Shares : SharedDatabase {};

/// They run as on an NFS share.
struct NfsShares : SharedDatabase {};

struct RawConnection {
    sqlite3* handle = nullptr;

    RawConnection(const QString& path, const char* vfs) {
        sqlite3_open_v2(path.toUtf8(), &handle, SQLITE_OPEN_READWRITE, vfs);
    }
    ~RawConnection() { sqlite3_close(handle); }
    Q_DISABLE_COPY_MOVE(RawConnection)

    int Run(const char* sql) { return sqlite3_exec(handle, sql, nullptr, nullptr, nullptr); }
    int CountOf(const char* city) {
        sqlite3_stmt* count = nullptr;
        sqlite3_prepare_v2(handle, "SELECT COUNT(*) FROM tblMain WHERE City = ?", -1, &count,
                           nullptr);
        sqlite3_bind_text(count, 1, city, -1, SQLITE_STATIC);
        const int rows = sqlite3_step(count) == SQLITE_ROW ? sqlite3_column_int(count, 0) : -1;
        sqlite3_finalize(count);
        return rows;
    }
};

}  // namespace

/// Stands in for the system's function.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
    const long code = ::syscall(SYS_clock_gettime, clock, time);
    if (clock == CLOCK_BOOTTIME)
        time->tv_sec += slept;
    if (clock == CLOCK_REALTIME)
        time->tv_sec += ahead;
    return int(code);
}

extern "C" int gettimeofday(timeval* time, void*) noexcept {
    timespec now;
    const int code = ::clock_gettime(CLOCK_REALTIME, &now);
    *time = {now.tv_sec, now.tv_nsec / 1000};
    return code;
}

TEST_F(Shares, RefuseSqlitesOwnLocksButNotOurs) {
    const char save[] = "BEGIN IMMEDIATE; DELETE FROM tblMain; COMMIT";
    EXPECT_EQ(RawConnection(path, "unix").Run(save), SQLITE_BUSY);
    EXPECT_EQ(RawConnection(path, ShareVfs()).Run(save), SQLITE_OK);
}

TEST_F(Shares, HideTheJournalOfADeadProgramFromSqliteButNotFromUs) {
    EXPECT_EQ(RawConnection(path, "unix").CountOf("before"), 500);
    DieInAChange();
    EXPECT_GT(RawConnection(path, "unix").CountOf("halfway"), 0);
    EXPECT_EQ(RawConnection(path, ShareVfs()).CountOf("before"), 500);
}

TEST_F(Shares, KeepALockWhenAnotherConnectionOfTheProgramIsClosed) {
    Database writer(path);
    writer.Run("BEGIN IMMEDIATE");
    { const Database other(path, Database::Access::ReadOnly); }
    EXPECT_EQ(RawConnection(path, ShareVfs()).Run("BEGIN IMMEDIATE"), SQLITE_BUSY);
}

TEST_F(Shares, CanBeUsedAgainAfterALostConnection) {
    Presence users(path);
    Database database(path);
    database.Run("BEGIN IMMEDIATE; DELETE FROM tblMain");
    CallLibrary("LoseConnection", 2);
    EXPECT_THROW(database.Run("COMMIT"), DbError);
    EXPECT_THROW(database.Run("DELETE FROM tblMain"), DbError) << "while the server is away";
    EXPECT_NO_THROW(database.Run("DELETE FROM tblMain"));
    EXPECT_TRUE(users.IsAlone());
    EXPECT_FALSE(Presence(path).FirstHere());
    CallLibrary("LoseConnection", 1);
    EXPECT_NO_THROW(database.Run("DELETE FROM tblMain")) << "the server is back";
}

TEST_F(Shares, ShowOthersAComputerThatComesBack) {
    SleepAndComeBack();
}

TEST_F(Shares, ShowOthersAComputerThatComesBackWithANewConnection) {
    Connection sleeper;
    sleeper.Open(path);
    CallLibrary("GiveLocksAway");
    CallLibrary("LoseConnection", 2);
    const auto save = [&] { sleeper.Execute(u"UPDATE tblMain SET City = 'awake'"_s); };
    // The pause was short, but the server has forgotten the computer.
    EXPECT_THROW(save(), DbError) << "while the server is away";
    save();
    EXPECT_FALSE(Presence(path).FirstHere());
}

// The server gave the computer up, and others have taken its change back since.
TEST_F(Shares, LeaveTheWorkOfOthersAloneAfterASleepInAChange) {
    Database sleeper(path);
    sleeper.Run("BEGIN; UPDATE tblMain SET City = 'late'");
    const QByteArray before = Bytes();
    ASSERT_TRUE(QFile::remove(journal));
    QFile others(journal);
    ASSERT_TRUE(others.open(QFile::WriteOnly));

    slept += 60;
    EXPECT_THROW(sleeper.Run("COMMIT"), DbError);
    EXPECT_TRUE(others.exists());
    EXPECT_EQ(Bytes(), before);
    others.remove();
    EXPECT_NO_THROW(sleeper.Run("UPDATE tblMain SET City = 'awake'"));
}

// The journal of another program often gets the inode of a deleted one, so only the locks tell.
TEST_F(Shares, AskForTheLocksAfterASleepInAChange) {
    Database sleeper(path);
    sleeper.Run("PRAGMA cache_size = 5; BEGIN; UPDATE tblMain SET City = 'late'");
    const QByteArray before = Bytes();
    CallLibrary("GiveLocksAway");
    FileLocks others({});
    ASSERT_TRUE(others.Open(QFile::encodeName(path).constData(), O_RDWR));
    ASSERT_EQ(others.Lock(lockOfWriters), FileLocks::Result::Locked);

    slept += 60;
    EXPECT_THROW(sleeper.Run("COMMIT"), DbError);
    EXPECT_TRUE(QFile::exists(journal));
    EXPECT_TRUE(Bytes() == before);
}

// What it has read is out of date, and writing it back would damage the file.
TEST_F(Shares, BeginNoChangeWithPagesFromBeforeASleep) {
    Database sleeper(path);
    sleeper.Run("BEGIN IMMEDIATE; SELECT SUM(N) FROM tblMain");
    CallLibrary("GiveLocksAway");
    Database(path).Run("UPDATE tblMain SET City = 'others'");

    slept += 60;
    EXPECT_THROW(sleeper.Run("UPDATE tblMain SET City = 'late' WHERE rowid < 9"), DbError);
    // Its own changes are no reason, however long it reads meanwhile.
    Statement reading(sleeper, "SELECT N FROM tblMain");
    reading.Step();
    sleeper.Run("UPDATE tblMain SET City = 'awake' WHERE rowid = 1");
    slept += 60;
    sleeper.Run("UPDATE tblMain SET City = 'up' WHERE rowid = 1");
    EXPECT_EQ(RawConnection(path, ShareVfs()).CountOf("others"), 499);
}

TEST_F(NfsShares, AComputerThatComesBackLeavesTheWorkOfOthersAlone) {
    for (const char* call : {"pwrite", "fsync", "unlink"}) {
        SCOPED_TRACE(call);
        EXPECT_FALSE(SavesOverALoss(
            call, [&] { Database(path).Run("UPDATE tblMain SET City = 'others', N = 1"); }));
        RawConnection file(path, ShareVfs());
        EXPECT_EQ(file.CountOf("others"), 500);
        EXPECT_EQ(file.CountOf("next"), 1);
        EXPECT_EQ(file.Run("DELETE FROM tblMain WHERE City = 'next'; VACUUM"), SQLITE_OK);
    }
}

TEST_F(NfsShares, ShowOthersAComputerThatComesBack) {
    SleepAndComeBack();
}

TEST_F(Shares, TellWhoReadsThatAnotherWaitsToSave) {
    RawConnection reader(path, ShareVfs());
    RawConnection writer(path, ShareVfs());
    ASSERT_EQ(reader.Run("BEGIN; SELECT * FROM tblMain"), SQLITE_OK);
    ASSERT_EQ(writer.Run("BEGIN; DELETE FROM tblMain"), SQLITE_OK);
    EXPECT_FALSE(IsOtherWaiting(reader.handle));
    ASSERT_EQ(writer.Run("COMMIT"), SQLITE_BUSY);
    EXPECT_TRUE(IsOtherWaiting(reader.handle));
    EXPECT_EQ(reader.Run("COMMIT"), SQLITE_OK);
    EXPECT_EQ(writer.Run("COMMIT"), SQLITE_OK);
}

TEST_F(Shares, LetAComputerWithAWrongClockRestoreADatabase) {
    const QString backup = folder.filePath(u"Копия.mdb"_s);
    ASSERT_TRUE(QFile::copy(path, backup));
    // A colleague writes this one now, and this one was left by a program that died.
    QFile copy(folder.filePath(u"Другая.mdb.tempdb1"_s));
    QFile leftover(folder.filePath(u"Другая.mdb.tempdb2"_s));
    ASSERT_TRUE(copy.open(QFile::WriteOnly) && leftover.open(QFile::WriteOnly));
    leftover.setFileTime(QFileInfo(copy).lastModified().addSecs(-7200),
                         QFile::FileModificationTime);
    leftover.close();

    ahead = 7200;
    EXPECT_GT(QFileInfo(copy).lastModified().secsTo(QDateTime::currentDateTime()), 7000);
    EXPECT_NO_THROW(DbFile::Replace(path, backup));
    ahead = 0;
    EXPECT_TRUE(copy.exists());
    EXPECT_FALSE(leftover.exists());
}
