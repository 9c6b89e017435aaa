/*
 * Checks how programs that use one database learn of each other through an .ldb file beside it.
 * Each Presence object counts as a user of its own, even within one process, so the tests act out
 * programs that come and go by creating and destroying such objects. Users share the database
 * until one takes it exclusively, which fails while another is in, and Share ends that.
 */
#include "data/presence.h"

#include "data/dberror.h"

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>
#include <memory>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

struct PresenceTest : testing::Test {
    QTemporaryDir folder;
    QString database = folder.filePath(u"Клиника.MDB"_s);

    // An empty file is enough, as no test here reads tables.
    void SetUp() override { ASSERT_TRUE(QFile(database).open(QFile::WriteOnly)); }
};

}  // namespace

TEST_F(PresenceTest, CountsUsersByTheirLocksAlone) {
    auto first = std::make_unique<Presence>(database);
    EXPECT_TRUE(first->FirstHere());
    EXPECT_EQ(Presence::FileOf(database), folder.filePath(u"Клиника.ldb"_s));

    // A second name of the file is the same database.
    const QString link = folder.filePath(u"link"_s);
    ASSERT_TRUE(QFile::link(database, link));
    auto second = std::make_unique<Presence>(link);
    EXPECT_FALSE(second->FirstHere());
    EXPECT_THROW(first->TakeExclusively(), DbError);
    second.reset();
    EXPECT_NO_THROW(first->TakeExclusively());
    // Without this the next Presence would meet an exclusive user and could not get in.
    first->Share();
    EXPECT_FALSE(Presence(database).FirstHere());

    first.reset();
    EXPECT_TRUE(Presence(database).FirstHere());
}

TEST_F(PresenceTest, NamesThoseWhoAreStillIn) {
    const QString here = QSysInfo::machineHostName();
    Presence first(database);
    auto second = std::make_unique<Presence>(database);
    second->SetUser(u"Петрова"_s);
    Presence third(database);
    using Programs = QList<Presence::Program>;
    EXPECT_EQ(first.Others().size(), 2);
    EXPECT_TRUE(third.Others().contains({here, u"Петрова"_s}));
    second.reset();
    // The one left has set no user name, so its entry holds the machine alone.
    EXPECT_EQ(third.Others(), (Programs{{here, {}}}));
    EXPECT_FALSE(third.IsAlone());
}

TEST_F(PresenceTest, ProgramsStartedMeanwhileDoNotCount) {
    QProcess child;
    {
        const Presence presence(database);
        child.start(u"sleep"_s, {u"60"_s});
        ASSERT_TRUE(child.waitForStarted());
    }
    // The child still runs. Had it inherited the lock, the database would look occupied here.
    EXPECT_TRUE(Presence(database).FirstHere());
    child.kill();
    child.waitForFinished();
}

TEST_F(PresenceTest, WaitsForOneThatOnlyStartsAndGivesUpOnOthers) {
    auto first = std::make_unique<Presence>(database);
    first->TakeExclusively();
    std::thread release([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        first->Share();
    });
    // The constructor has to outwait the 100 ms until Share, and then finds itself second.
    EXPECT_FALSE(Presence(database).FirstHere());
    // Joined before `first` is used again, since the thread calls Share on it.
    release.join();

    // This time nobody lets go, so the wait must end in an error.
    first->TakeExclusively();
    try {
        const Presence second(database);
        FAIL();
    } catch (const DbError& error) {
        EXPECT_EQ(error.kind(), DbError::Kind::FileInUse);
    }
}

TEST_F(PresenceTest, SaysWhichFileItCannotWrite) {
    try {
        // No file can be created in /proc. The message has to name the .ldb file, not the database
        // that was asked for.
        const Presence presence(u"/proc/Клиника.mdb"_s);
        FAIL();
    } catch (const DbError& error) {
        EXPECT_TRUE(error.Text().contains(u"/proc/Клиника.ldb"_s)) << error.what();
    }
}
