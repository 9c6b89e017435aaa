/*
 * Checks when leaving a database makes a backup and compacts the file, and when neither may
 * happen. The clock is fixed and the data folder is temporary, so the names of the backups and the
 * dates are known exactly. CloseDatabase closes the connection, so a test opens the file again
 * before it reads or changes anything more. The other ways to a backup are opening another
 * database and the first idle tick of a new day.
 */
#include "app/maintenance.h"

#include "app/newday.h"
#include "app/statusline.h"
#include "data/duecopy.h"
#include "db/upkeep/folders.h"
#include "shell.h"
#include "util/files/paths.h"
#include "util/product.h"
#include "util/values/clock.h"

#include <QDir>

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

struct Maintenance : Shell {
    Maintenance() {
        // Starts with nothing to compact: no request, and a last time six days before the clock's
        // date.
        db.SetCompactNeeded(false);
        db.StoreOwnSetting(u"LastCompact"_s, u"2026-12-20"_s);
    }

    void AddPatient() { db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Иванов')"_s); }
    /// After the program has ended.
    QString LastCompact() {
        db.Con().Open(path);
        return Stored(u"LastCompact"_s);
    }
    /// Returns 0 without that file. It stays a backup, since nobody opens it for work.
    static qint64 PatientsIn(const QString& file) {
        if (!QFile::exists(file))
            return 0;
        Database copy(file, Database::Access::ReadOnly);
        Statement count(copy, "SELECT COUNT(*) FROM tblMain");
        count.Step();
        return count.Int64(0);
    }
    QStringList Backups() { return QDir(dataFolder.filePath(u"Backups"_s)).entryList(QDir::Files); }

    QTemporaryDir dataFolder;
    // Has to stand behind `dataFolder`, since members are initialised in the order of their
    // declaration and this one needs the path.
    const DataFolderForTests data{dataFolder.path()};
    Values::ClockForTests clock{QDateTime({2026, 12, 26}, {18, 0}, Qt::UTC)};
};

}  // namespace

// On 26 December six days have passed since the last compacting, so only a backup is made. On the
// 27th it is seven, and the file is compacted as well.
TEST_F(Maintenance, BacksUpAndCompactsWhenDue) {
    CloseDatabase(true);
    EXPECT_FALSE(db.IsOpen());
    EXPECT_EQ(Backups(), QStringList(u"База 2026-12-26.mdb"_s));
    EXPECT_EQ(LastCompact(), u"2026-12-20");

    clock.Set(QDateTime({2026, 12, 27}, {9, 0}, Qt::UTC));
    AddPatient();
    CloseDatabase(true);
    EXPECT_EQ(Backups().size(), 2);
    EXPECT_EQ(LastCompact(), u"2026-12-27");
}

TEST_F(Maintenance, IsLeftOutWhenNotWanted) {
    db.SetCompactNeeded(true);
    CloseDatabase(false);
    EXPECT_EQ(Backups(), QStringList());
    // Reading the date also reopens the database, which the settings stored below need.
    EXPECT_EQ(LastCompact(), u"2026-12-20");

    // The question is answered No.
    db.StoreSetting(u"ConfirmBackup"_s, u"1"_s);
    CloseDatabase(true);
    EXPECT_EQ(Backups(), QStringList());
    // Refusing the backup doesn't stop the compacting asked for above, so the date moves on to the
    // 26th.
    EXPECT_EQ(LastCompact(), u"2026-12-26");
}

TEST_F(Maintenance, BacksUpADatabaseThatIsLeftForAnother) {
    Set(u"DbVersion"_s, u"1000"_s);
    // Else the opening mends the tables, and a copy of that is due at once.
    Set(u"LastSuccessStructureCheck"_s, u"%1|2026-12-26"_s.arg(ProductVersion));
    // Clears the mark of a copy that is due before the file is duplicated, so that the other
    // database doesn't start with it.
    DueCopy::Clear(db.Con().File());
    const QString other = folder.filePath(u"Другая.mdb"_s);
    ASSERT_TRUE(QFile::copy(path, other));
    // Stored after the file was copied, so it holds for the first database only; the other one
    // still wants backups.
    db.StoreSetting(u"DoBackup"_s, u"0"_s);
    db.ConnectToDb({.path = other});
    EXPECT_EQ(Backups(), QStringList()) << "the settings of the practice want none";
    EXPECT_EQ(db.DbName(), other);
    db.ConnectToDb({.path = other});
    EXPECT_EQ(Backups(), QStringList()) << "it was not left";
    // Gives the other database a change of its own, so that leaving it has something to back up.
    AddPatient();
    db.ConnectToDb({.path = path});
    EXPECT_EQ(Backups(), QStringList(u"Другая 2026-12-26.mdb"_s));
    EXPECT_EQ(db.DbName(), path);
    EXPECT_EQ(told.errors + told.questions, QStringList());
}

// The program stays open overnight, so Tick has to do what closing would. It waits for a new date
// and for a status line that shows no work in progress.
TEST_F(Maintenance, BacksUpInTheMorningWhereTheProgramIsNeverClosed) {
    db.CloseConnection();
    db.ConnectToDb({.path = path, .user = CDb::User{.id = 2}});
    AddPatient();
    NewDay newDay;
    const auto backupsAfterTick = [&](const QDateTime& time, const QString& status) {
        clock.Set(time);
        ShowStatus(status);
        newDay.Tick();
        return Backups();
    };
    const QDateTime morning({2026, 12, 27}, {8, 0}, Qt::UTC);
    // 36000 seconds before eight is 22:00 on the 26th, still the day on which `newDay` was made.
    EXPECT_EQ(backupsAfterTick(morning.addSecs(-36000), u"Готово"_s), QStringList());
    EXPECT_EQ(backupsAfterTick(morning, u"Экспорт..."_s), QStringList());
    EXPECT_EQ(backupsAfterTick(morning, u"Готово"_s), QStringList(u"База 2026-12-27.mdb"_s));
    EXPECT_TRUE(IsIdle());
}

TEST_F(Maintenance, LeavesTheDaysPatientsInACopyOfSomebodyWhoMaySeeAll) {
    const QString copy = dataFolder.filePath(u"Backups/База 2026-12-26.mdb"_s);
    // The order counts: each exit builds on the one before. The first makes no copy, so the second
    // has no earlier duration to go by, while the fourth follows a copy that was quick.
    const struct {
        const char* what;
        QString recordRules;
        bool isShutdown;
        bool copies;
    } exits[] = {
        {"he may not see all", u"tblMain|City|=|Ржев|NO"_s, false, false},
        {"nobody knows how long it takes, but it is small", {}, true, true},
        {"a rule only locks", u"tblMain|City|=|Ржев|RO"_s, false, true},
        {"the last one was quick", {}, true, true},
    };
    db.StoreOwnSetting(u"AppTitle"_s, u"Orlanda"_s);
    for (const auto& each : exits) {
        SCOPED_TRACE(each.what);
        db.Con().Close();
        db.ConnectToDb({.path = path, .user = CDb::User{.id = 2}});
        // Without the old file, a copy found later must come from this exit.
        QFile::remove(copy);
        db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Иванов')"_s);
        const qint64 patients = Value(u"SELECT COUNT(*) FROM tblMain"_s).toLongLong();
        db.SetUser({.id = 2, .role = CDb::userRole.toString()});
        db.SetPermissions(PermissionRules::FromText({}, each.recordRules));
        CloseDatabase(!each.isShutdown);
        // The copy must hold all patients, one more in each round, or not exist at all.
        EXPECT_EQ(PatientsIn(copy), each.copies ? patients : 0);
    }
}

TEST_F(Maintenance, WaitsForAPassingLockAndElseTellsOnceWhyThereIsNoCopy) {
    struct Waiting : MessageLog {
        void ShowStatus(const QString& text, double) override {
            // The message that the database is busy is the sign to let go: the other connection
            // closes and the next try succeeds.
            if (lockPasses && text.contains(u"занята"))
                colleague.Close();
        }
        Connection colleague;
        bool lockPasses = false;
    } waiting;
    // The round without a copy comes first, so that the folder is still empty when its backups are
    // counted.
    for (const bool lockPasses : {false, true}) {
        waiting.lockPasses = lockPasses;
        waiting.boxes.clear();
        waiting.colleague.Open(path);
        // SQLite would otherwise wait for the lock by itself; with 0 it reports a busy database at
        // once.
        sqlite3_busy_timeout(db.Con().File().Handle(), 0);
        waiting.colleague.File().Run("BEGIN EXCLUSIVE");
        CloseDatabase(true);
        // The flag counts as 0 or 1: one backup and no box when the lock passes, no backup and one
        // box when it stays.
        EXPECT_EQ(Backups().size(), lockPasses);
        EXPECT_EQ(waiting.boxes.size(), !lockPasses);
        EXPECT_EQ(waiting.errors, QStringList());
        waiting.colleague.Close();
        db.Con().Open(path);
    }
}

// With a limit of 0 no backup is removed: 32 days leave 32 files.
TEST_F(Maintenance, KeepsAllBackupsWhenNoneMayGo) {
    db.StoreSetting(u"BackupFolderMaxFiles"_s, u"0"_s, u"30"_s);
    for (int day = 1; day <= 32; ++day) {
        clock.Set(QDateTime({2027, 1, 1}, {9, 0}, Qt::UTC).addDays(day));
        // The last of the 32 days is 2 February, so on none of them has time passed since the last
        // compacting, and only backups are made.
        db.StoreOwnSetting(u"LastCompact"_s, u"2027-02-02"_s);
        AddPatient();
        CloseDatabase(true);
        db.Con().Open(path);
    }
    EXPECT_EQ(Backups().size(), 32);
}
