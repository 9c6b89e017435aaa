#include "app/maintenance.h"

#include "db/upkeep/folders.h"
#include "shell.h"
#include "util/files/paths.h"
#include "util/values/clock.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

struct Maintenance : Shell {
    Maintenance() {
        db.SetCompactNeeded(false);
        db.StoreOwnSetting(u"LastCompact"_s, u"2026-12-20"_s);
    }

    /// After the program has ended.
    QString LastCompact() {
        db.Con().Open(path);
        return Stored(u"LastCompact"_s);
    }
    QStringList Backups() { return QDir(dataFolder.filePath(u"Backups"_s)).entryList(QDir::Files); }

    QTemporaryDir dataFolder;
    const DataFolderForTests data{dataFolder.path()};
    Values::ClockForTests clock{QDateTime({2026, 12, 26}, {18, 0}, Qt::UTC)};
};

}  // namespace

TEST_F(Maintenance, BacksUpAndCompactsWhenDue) {
    CloseDatabase(true);
    EXPECT_FALSE(db.IsOpen());
    EXPECT_EQ(Backups(), QStringList(u"База 2026-12-26.mdb"_s));
    EXPECT_EQ(LastCompact(), u"2026-12-20");

    clock.Set(QDateTime({2026, 12, 27}, {9, 0}, Qt::UTC));
    CloseDatabase(true);
    EXPECT_EQ(Backups().size(), 2);
    EXPECT_EQ(LastCompact(), u"2026-12-27");
}

TEST_F(Maintenance, IsLeftOutWhenNotWanted) {
    db.SetCompactNeeded(true);
    CloseDatabase(false);
    EXPECT_EQ(Backups(), QStringList());
    EXPECT_EQ(LastCompact(), u"2026-12-20");

    // The question is answered No.
    db.StoreSetting(u"ConfirmBackup"_s, u"1"_s);
    CloseDatabase(true);
    EXPECT_EQ(Backups(), QStringList());
    EXPECT_EQ(LastCompact(), u"2026-12-26");
}

TEST_F(Maintenance, BacksUpADatabaseThatIsLeftForAnother) {
    Set(u"DbVersion"_s, u"1000"_s);
    const QString other = folder.filePath(u"Другая.mdb"_s);
    ASSERT_TRUE(QFile::copy(path, other));
    db.StoreSetting(u"DoBackup"_s, u"0"_s);
    db.ConnectToDb({.path = other});
    EXPECT_EQ(Backups(), QStringList()) << "the settings of the practice want none";
    EXPECT_EQ(db.DbName(), other);
    db.ConnectToDb({.path = other});
    EXPECT_EQ(Backups(), QStringList()) << "it was not left";
    db.ConnectToDb({.path = path});
    EXPECT_EQ(Backups(), QStringList(u"Другая 2026-12-26.mdb"_s));
    EXPECT_EQ(db.DbName(), path);
    EXPECT_EQ(told.errors + told.questions, QStringList());
}

TEST_F(Maintenance, BacksUpOnceADayAtTheExitOfAUserWhoMaySeeAll) {
    const struct {
        int day;
        QString recordRules;
        int copies;
    } exits[] = {{26, u"tblMain|City|=|Ржев|NO"_s, 0},
                 {26, u"tblMain|City|=|Ржев|RO"_s, 1},
                 {26, {}, 0},
                 {27, {}, 1}};
    for (const auto& [day, recordRules, copies] : exits) {
        clock.Set(QDateTime({2026, 12, day}, {18, 0}, Qt::UTC));
        db.SetMultiuserOn(true);
        db.SetUser({.id = 2, .role = CDb::userRole.toString()});
        db.SetPermissions(PermissionRules::FromText({}, recordRules));
        CloseDatabase(true);
        EXPECT_EQ(Backups().size(), copies) << day << ' ' << recordRules.toStdString();
        for (const QString& copy : Backups())
            QFile::remove(dataFolder.filePath(u"Backups/"_s + copy));
        db.Con().Open(path);
    }
}

TEST_F(Maintenance, KeepsAllBackupsWhenNoneMayGo) {
    db.StoreSetting(u"BackupFolderMaxFiles"_s, u"0"_s, u"30"_s);
    for (int day = 1; day <= 32; ++day) {
        clock.Set(QDateTime({2027, 1, 1}, {9, 0}, Qt::UTC).addDays(day));
        db.StoreOwnSetting(u"LastCompact"_s, u"2027-02-02"_s);
        CloseDatabase(true);
        db.Con().Open(path);
    }
    EXPECT_EQ(Backups().size(), 32);
}
