/*
 * Checks making and restoring backups on real database files in a folder of the test's own. A test
 * usually writes a city into the database, calls DoBackup, changes the city and reads it back from
 * the database or a copy, so the city tells which state a file holds. The host stands in for the
 * file dialogs: its chosenFile is what the user picks. What the user is told or asked gathers in
 * messages, whose answer decides the questions. Two tests near the end go further: one mixes the
 * steps at random, the other kills the process in the middle of them.
 */
#include "db/upkeep/backup.h"

#include "db/fulldisk.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/upkeep/compaction.h"
#include "db/upkeep/folders.h"
#include "util/files/paths.h"
#include "util/values/clock.h"

#include <QDir>
#include <QFile>

#include <chrono>
#include <csignal>
#include <functional>
#include <random>
#include <set>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

struct Backup : Practice {
    Backup() { SetCity(u"Ржев"_s); }
    // This body runs before the members are destroyed, so the database is closed while the test's
    // clock, data folder and message log still exist.
    ~Backup() override { db.CloseConnection(); }

    void SetCity(const QString& city) {
        // The old row has to go first, because City and CityIn read a single value and rely on
        // there being one row.
        db.Con().Execute(u"DELETE FROM tblMain"_s);
        db.Con().Execute(u"INSERT INTO tblMain (City) VALUES ('%1')"_s.arg(city));
    }
    static QString CityIn(const QString& file) {
        // A connection of its own lets a copy be read while db stays on its file, and it ends with
        // the function, so the file does not remain in use.
        Connection connection;
        connection.Open(file);
        return connection.QueryValue(u"SELECT City FROM tblMain"_s).toString();
    }
    QString City() { return Value(u"SELECT City FROM tblMain"_s).toString(); }
    static QStringList FilesIn(const QString& folder) {
        return QDir(folder).entryList(QDir::Files, QDir::Name);
    }
    static void SetAge(const QString& name, int daysOld) {
        QFile file(CombinePath(GetBackupFolder(), name));
        // ReadWrite keeps the contents; WriteOnly alone would cut the file to nothing. The file
        // must be open for its time to be set.
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // Ages count back from the real time, not from the test's clock, just as the files made by
        // DoBackup get their times from the system.
        file.setFileTime(QDateTime::currentDateTime().addDays(-daysOld),
                         QFile::FileModificationTime);
    }
    /// A file with the time of its last change.
    void Put(const QString& name, const QByteArray& bytes, int daysOld) {
        QFile file(CombinePath(GetBackupFolder(), name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(bytes);
        // Without the flush the bytes would be written when the file closes, and that write would
        // set the time of change to now again.
        file.flush();
        file.setFileTime(QDateTime::currentDateTime().addDays(-daysOld),
                         QFile::FileModificationTime);
    }

    DataFolderForTests dataFolder{folder.path()};
    // The dates in the expected names come from here: 5 March 2024 gives "База 2024-03-05.mdb".
    Values::ClockForTests clock{QDateTime({2024, 3, 5}, {15, 0}, Qt::UTC)};
    MessageLog messages;
};

}  // namespace

TEST_F(Backup, IsNamedByTheFormulaAndReplacesThatOfTheDay) {
    const QString today = folder.filePath(u"Backups/База 2024-03-05.mdb"_s);
    EXPECT_TRUE(DoBackup());
    EXPECT_EQ(CityIn(today), u"Ржев");
    SetCity(u"Тверь"_s);
    // The program ends: the database is closed already.
    db.Con().Close();
    EXPECT_TRUE(DoBackup({.database = path, .target = today, .endApp = true}));
    EXPECT_EQ(CityIn(today), u"Тверь");
    // One file means that the second backup took the place of the first instead of standing beside
    // it.
    EXPECT_EQ(FilesIn(GetFolderOfPath(today)).filter(u".mdb"_s),
              QStringList{u"База 2024-03-05.mdb"_s});

    messages.statuses.clear();
    // The connection is closed and no path is given this time, so there is nothing to copy. The
    // call fails without even a status text.
    EXPECT_FALSE(DoBackup());
    EXPECT_EQ(messages.statuses, QStringList()) << "there is no database";
}

TEST_F(Backup, DeletesOnlyOlderBackups) {
    for (int day = 1; day <= 3; ++day) {
        const QString name = u"База 2024-03-0%1.mdb"_s.arg(day);
        ASSERT_TRUE(DoBackup({.target = CombinePath(GetBackupFolder(), name), .maxFiles = 0}));
        // The times follow the dates in the names: day 1 becomes 4 days old, day 2 becomes 3 and
        // day 3 becomes 2.
        SetAge(name, 5 - day);
    }
    ASSERT_TRUE(DoBackup({.maxFiles = 0}));
    QFile made(GetBackupFileName());
    ASSERT_TRUE(made.open(QFile::ReadOnly));
    // The bytes of a genuine backup, so that the renamed copies below differ from it in name and
    // age but not in content.
    const QByteArray database = made.readAll();
    // Its name fits the formula and it is older than the dated backups, so a cleanup going by name
    // or age alone would delete it.
    Put(u"База 2000-01-01.mdb"_s, "a letter", 90);
    // Copies that a person has renamed to keep them.
    Put(u"База 2020-01-01.mdb"_s, database, 90);
    Put(u"Перед обновлением.mdb"_s, database, 90);
    // That of another database with the same file name.
    {
        QDir().mkdir(folder.filePath(u"other"_s));
        const QString other = folder.filePath(u"other/База.mdb"_s);
        // Its backup also has a fitting name and a great age. It must stay because it was made of
        // a different database.
        DbFile::Create(other);
        const QString name = u"База 2024-02-01.mdb"_s;
        ASSERT_TRUE(DoBackup(
            {.database = other, .target = CombinePath(GetBackupFolder(), name), .maxFiles = 0}));
        SetAge(name, 90);
    }
    const QStringList all = FilesIn(GetBackupFolder());

    db.StoreSetting(u"BackupFolderMaxFiles"_s, u"0"_s);
    EXPECT_TRUE(DoBackup());
    // A limit of 0 means that nothing is deleted. The new backup replaces the one made today, so
    // the list of names stays the same too.
    EXPECT_EQ(FilesIn(GetBackupFolder()), all);
    db.StoreSetting(u"BackupFolderMaxFiles"_s, u"2"_s);
    // The folder of the target does not exist. A backup that fails must not delete older ones,
    // although the limit of 2 is already in force.
    EXPECT_FALSE(DoBackup({.target = folder.filePath(u"нет/нет/a.mdb"_s)}));
    EXPECT_EQ(FilesIn(GetBackupFolder()), all);

    EXPECT_TRUE(DoBackup());
    // Four files count towards the limit: those of 1, 2, 3 and 5 March. The two newest stay, so 1
    // and 2 March go, while the letter, the renamed copies and the other database's backup neither
    // count nor disappear.
    QStringList kept = all;
    kept.removeOne(u"База 2024-03-01.mdb"_s);
    kept.removeOne(u"База 2024-03-02.mdb"_s);
    EXPECT_EQ(FilesIn(GetBackupFolder()), kept);
    EXPECT_TRUE(DoBackup({.maxFiles = 1}));
    // Even with a limit of 1 the file that stays is the one just made.
    EXPECT_TRUE(QFile::exists(GetBackupFileName()));
}

TEST_F(Backup, ReplacesOnlyWhatTheProgramMadeOfThisDatabase) {
    const QString wanted = GetBackupFileName();
    const QString second = QString(wanted).replace(u".mdb"_s, u" (2).mdb"_s);
    // Each case puts a file where the next backup wants to go. Where replaced is false, that file
    // must survive and the backup goes to the name with " (2)".
    const struct {
        const char* what;
        std::function<void()> put;
        bool replaced;
    } cases[] = {
        {"the backup of an hour ago", [&] { ASSERT_TRUE(DoBackup({.target = wanted})); }, true},
        {"a backup made by hand",
         [&] {
             host.chosenFile = wanted;
             ASSERT_TRUE(DoBackup({.showDialog = true}));
         },
         false},
        {"a copy made by other means", [&] { ASSERT_TRUE(QFile::copy(path, wanted)); }, false},
        {"a database", [&] { DbFile::Create(wanted); }, false},
        {"a letter", [&] { Put(QFileInfo(wanted).fileName(), "letter", 0); }, false},
        {"a backup from before a restore",
         [&] {
             // After the restore this file is the source of the present data, so the next backup
             // may no longer overwrite it, although the program made it itself.
             ASSERT_TRUE(DoBackup({.target = wanted}));
             host.chosenFile = wanted;
             RestoreBackup();
         },
         false},
    };
    for (const auto& [what, put, replaced] : cases) {
        SCOPED_TRACE(what);
        put();
        EXPECT_TRUE(DoBackup());
        EXPECT_EQ(QFile::exists(second), !replaced);
        // The next one takes the same place.
        EXPECT_TRUE(DoBackup());
        // The folder is emptied for the next case. A " (3)" would mean that the second backup did
        // not recognise the first one as its own and moved on to a further name.
        for (const QString& name : FilesIn(GetBackupFolder())) {
            EXPECT_FALSE(name.contains(u"(3)"));
            QFile::remove(CombinePath(GetBackupFolder(), name));
        }
    }

    // Not even when the user picks it in the dialog.
    DbFile::Create(host.chosenFile);
    messages.boxes.clear();
    // With the dialog there is no silent move to another name: the backup is refused, and one
    // message says so.
    EXPECT_FALSE(DoBackup({.showDialog = true}));
    EXPECT_EQ(messages.boxes.size(), 1);
}

TEST_F(Backup, IsListedForARestoreUnderAnyNameThatIsTyped) {
    // The name that comes twice checks that a backup made by hand is not overwritten by the next
    // one made by hand.
    for (const QString& name : {u"праздник"_s, u"копия 24.12"_s, u"праздник"_s, u"база.bak"_s}) {
        host.chosenFile = CombinePath(GetBackupFolder(), name);
        EXPECT_TRUE(DoBackup({.showDialog = true}));
    }
    // The ".12" of a date does not pass for an extension, so ".mdb" is added, while ".bak" is kept
    // as typed. The name with " (2)" comes first because a space sorts before a dot.
    EXPECT_EQ(FilesIn(GetBackupFolder()), QStringList({u"база.bak"_s, u"копия 24.12.mdb"_s,
                                                       u"праздник (2).mdb"_s, u"праздник.mdb"_s}));
}

TEST_F(Backup, ThatFailsLeavesTheOldOne) {
    ASSERT_TRUE(DoBackup());
    const QString backup = GetBackupFileName();
    const QStringList files = FilesIn(GetBackupFolder());
    SetCity(u"Тверь"_s);
    {
        // The disk is full only within this block; the checks after it run under normal
        // conditions.
        const FullDisk full(20'000);
        EXPECT_FALSE(DoBackup());
    }
    EXPECT_EQ(messages.errors.size(), 1);
    // The same list means that no unfinished file is left behind. The old city in the copy shows
    // that the new backup had not touched it before failing.
    EXPECT_EQ(FilesIn(GetBackupFolder()), files);
    EXPECT_EQ(CityIn(backup), u"Ржев");

    messages.errors.clear();
    host.chosenFile = path;
    EXPECT_FALSE(DoBackup({.showDialog = true})) << "the open database itself";
    EXPECT_EQ(messages.errors.size(), 1);
    EXPECT_EQ(City(), u"Тверь");
    // An empty choice stands for a cancelled dialog. That is no error, so the count below stays at
    // 1.
    host.chosenFile.clear();
    EXPECT_FALSE(DoBackup({.showDialog = true})) << "cancelled";
    EXPECT_EQ(messages.errors.size(), 1);
}

TEST_F(Backup, TakesThePlaceOfTheOpenDatabaseAndBack) {
    db.StoreSetting(u"Multiuser"_s, u"1"_s);
    db.SetUser({.id = 2, .name = u"Анна"_s, .role = u"Администратор"_s});
    ASSERT_TRUE(DoBackup());
    SetCity(u"Тверь"_s);

    host.chosenFile = GetBackupFileName();
    RestoreBackup();
    EXPECT_EQ(db.DbName(), path);
    EXPECT_EQ(City(), u"Ржев");
    EXPECT_EQ(db.UserName(), u"Анна") << "nobody is asked again";

    // The date is that of the test's clock at the time of the backup.
    EXPECT_TRUE(messages.boxes.value(0).contains(u"копия базы данных \"База.mdb\" от 05.03.2024"));

    // The natural way back after a wrong choice.
    host.chosenFile = path + u".bak"_s;
    // The first restore set the replaced database aside under this name, so choosing it undoes
    // that restore.
    RestoreBackup();
    EXPECT_EQ(City(), u"Тверь");
    EXPECT_EQ(CityIn(host.chosenFile), u"Тверь");
    // The name ending in ".bak" was taken by the file being restored, so the database replaced
    // this time went to the next free one. Neither state is lost.
    EXPECT_EQ(CityIn(path + u" (2).bak"_s), u"Ржев");
    EXPECT_EQ(messages.errors + messages.questions, QStringList());
}

TEST_F(Backup, OfAnotherDatabaseIsRestoredOnlyAfterAQuestion) {
    host.chosenFile = folder.filePath(u"copy.mdb"_s);
    // The first change gives the copy a different identity, the second leaves it none. Both must
    // lead to the question.
    for (const char* change : {"UPDATE MSysIdentity SET Id = 5", "DROP TABLE MSysIdentity"}) {
        SetCity(u"Ржев"_s);
        ASSERT_TRUE(DoBackup({.target = host.chosenFile}));
        // The temporary object closes the file at the end of the statement, before the restore
        // reads it.
        Database(host.chosenFile).Run(change);
        SetCity(u"Тверь"_s);
        messages.questions.clear();
        messages.answer = false;
        RestoreBackup();
        EXPECT_EQ(City(), u"Тверь") << change;
        messages.answer = true;
        RestoreBackup();
        EXPECT_EQ(City(), u"Ржев") << change;
        // One question for the refused restore and one for the accepted one.
        EXPECT_EQ(messages.questions.size(), 2) << change;
        QFile::remove(host.chosenFile);
    }
}

TEST_F(Backup, OfAPlainCopyNeitherReplacesThatOfTheOriginalNorPassesForIt) {
    ASSERT_TRUE(DoBackup());
    const QString backup = GetBackupFileName();
    const QString second = QString(backup).replace(u".mdb"_s, u" (2).mdb"_s);
    ASSERT_TRUE(QDir(folder.path()).mkdir(u"old"_s));
    const QString copy = folder.filePath(u"old/База.mdb"_s);
    ASSERT_TRUE(QFile::copy(path, copy));
    // The change comes after the copying, so from here on the original holds Тверь and the copy
    // Ржев, although the copied file brought the same identity with it.
    SetCity(u"Тверь"_s);
    ASSERT_TRUE(DoBackup());

    for (int times = 0; times < 2; ++times)
        ASSERT_TRUE(DoBackup({.database = copy, .target = backup}));
    // Identity alone would have let the copy's backup overwrite that of the original. It went to "
    // (2)" instead, and the second round used that name again.
    EXPECT_EQ(CityIn(backup), u"Тверь");
    EXPECT_EQ(CityIn(second), u"Ржев");
    host.chosenFile = second;
    messages.answer = false;
    RestoreBackup();
    EXPECT_EQ(City(), u"Тверь");
    // The question names the file from which the backup was made, so the user can tell the two
    // databases apart.
    EXPECT_TRUE(messages.questions.value(0).contains(copy));

    // Names that come back after a week are used again.
    ASSERT_TRUE(DoBackup({.target = folder.filePath(u"Backups/Вт.mdb"_s)}));
    ASSERT_TRUE(DoBackup());
    // The three are the backup of today, the " (2)" of the copy and "Вт.mdb". A backup under
    // another name in between does not keep today's from being replaced.
    EXPECT_EQ(FilesIn(GetBackupFolder()).filter(u".mdb"_s).size(), 3);
}

TEST_F(Backup, TakesThePlaceOfADatabaseThatIsTooDamagedToOpen) {
    ASSERT_TRUE(DoBackup());
    host.chosenFile = GetBackupFileName();
    db.CloseConnection();
    const qint64 size = QFileInfo(path).size();
    // The connection was closed above, so nothing can write the missing half back.
    ASSERT_TRUE(QFile::resize(path, size / 2));
    // Opening the damaged file leads to the offer of a restore. The answer is still no, so the
    // database stays closed.
    db.ConnectToDb({.path = path});
    EXPECT_FALSE(db.IsOpen());
    EXPECT_EQ(messages.questions.size(), 1);
    messages.answer = true;
    db.ConnectToDb({.path = path});
    EXPECT_EQ(City(), u"Ржев");
    // The damaged file is set aside as it was, half its former size, and not thrown away.
    EXPECT_EQ(QFileInfo(path + u".bak"_s).size(), size / 2);
}

TEST_F(Backup, IsOfferedOnceAtTheEndWhenItFindsTheDatabaseDamaged) {
    const QString good = folder.filePath(u"Backups/good.mdb"_s);
    ASSERT_TRUE(DoBackup({.target = good}));
    host.chosenFile = good;
    host.shuttingDown = true;
    const auto endWithDamage = [&] {
        db.CloseConnection();
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // All but the page with the list of tables.
        file.seek(4096);
        // The size of the file stays the same, so the damage shows only in the contents.
        file.write(QByteArray(int(file.size()) - 4096, 'x'));
        file.close();
        // The target is the good backup itself. A backup that went ahead would replace it with
        // damaged data.
        EXPECT_FALSE(DoBackup({.database = path, .target = good, .endApp = true}));
    };
    messages.answer = true;
    endWithDamage();
    EXPECT_EQ(CityIn(path), u"Ржев");
    messages.answer = false;
    endWithDamage();
    const qsizetype asked = messages.questions.size();
    EXPECT_FALSE(DoBackup({.database = path, .target = good, .endApp = true}));
    // After a refusal the next attempt fails quietly, so the user is not asked again while the
    // program ends.
    EXPECT_EQ(messages.questions.size(), asked);
    EXPECT_EQ(messages.errors, QStringList());
    EXPECT_EQ(CityIn(good), u"Ржев");
}

TEST_F(Backup, ThatIsNoneLeavesTheDatabaseOpen) {
    ASSERT_TRUE(DoBackup());
    Put(u"cut.mdb"_s, QByteArray(5000, 'x'), 0);
    ASSERT_TRUE(QFile::copy(path, folder.filePath(u"half.mdb"_s)));
    // Unlike the file of 5000 letters, this one begins like a proper database and breaks off after
    // 9000 bytes.
    ASSERT_TRUE(QFile::resize(folder.filePath(u"half.mdb"_s), 9000));
    SetCity(u"Тверь"_s);
    const QStringList before = FilesIn(folder.path());
    const struct {
        const char* what;
        QString file;
        int errors;
    } cases[] = {
        {"cancelled", {}, 0},
        {"no database", CombinePath(GetBackupFolder(), u"cut.mdb"_s), 1},
        {"half of one", folder.filePath(u"half.mdb"_s), 1},
        {"the open database itself", path, 1},
        {"missing", folder.filePath(u"none.mdb"_s), 1},
    };
    for (const auto& [what, file, errors] : cases) {
        messages.errors.clear();
        host.chosenFile = file;
        RestoreBackup();
        EXPECT_EQ(messages.errors.size(), errors) << what;
        EXPECT_EQ(db.DbName(), path) << what;
        EXPECT_EQ(City(), u"Тверь") << what;
        // The same files as before: no database was set aside and no temporary file remained,
        // whichever way the restore was given up.
        EXPECT_EQ(FilesIn(folder.path()), before) << what;
    }

    host.chosenFile = GetBackupFileName();
    {
        // The pages that are written at every opening lie before the last one.
        const FullDisk full(QFileInfo(path).size() - 1);
        RestoreBackup();
    }
    EXPECT_EQ(City(), u"Тверь") << "the disk was full";

    // A second connection to the file is enough to have the restore refused, with a message box
    // instead of an error.
    Connection other;
    other.Open(path);
    RestoreBackup();
    EXPECT_EQ(messages.boxes.size(), 1);
    EXPECT_EQ(City(), u"Тверь") << "someone else works with it";
}

TEST_F(Backup, ThatTheOpeningWouldRefuseIsNotRestored) {
    host.chosenFile = folder.filePath(u"other.mdb"_s);
    for (const QString& sql :
         {u"DROP TABLE tblSettings"_s, u"INSERT INTO tblSettings VALUES ('AppTitle', 'Склад')"_s,
          u"INSERT INTO tblSettings VALUES ('AppVersion', '99.0')"_s}) {
        ASSERT_TRUE(DoBackup({.target = host.chosenFile}));
        Connection other;
        other.Open(host.chosenFile);
        other.Execute(sql);
        other.Close();
        messages.errors.clear();
        RestoreBackup();
        EXPECT_EQ(messages.errors.size(), 1) << sql.toStdString();
        // A file ending in ".bak" would show that the database had been replaced before the backup
        // was found unfit.
        EXPECT_FALSE(QFile::exists(path + u".bak"_s)) << sql.toStdString();
    }
}

TEST_F(Backup, OnlyAdministratorsRestoreOrClearAndNeverOverARefusedRow) {
    ASSERT_TRUE(DoBackup());
    host.chosenFile = GetBackupFileName();
    SetCity(u"Тверь"_s);
    for (const QStringView role : {CDb::guestRole, CDb::userRole, CDb::administratorRole}) {
        db.SetUser({.id = 7, .role = role.toString()});
        // The administrator passes the check of the role, so for him it is the refused row that
        // must hold up both calls.
        host.rowIsRefused = role == CDb::administratorRole;
        RestoreBackup();
        ClearDb({u"tblMain"_s});
        EXPECT_EQ(City(), u"Тверь");
    }
    // Two roles are turned away from two calls each, which makes 4. The administrator's calls add
    // no box.
    EXPECT_EQ(messages.boxes.size(), 4);
}

TEST_F(Backup, IsRefusedToWhoeverWouldGetHiddenRecordsWithIt) {
    host.chosenFile = folder.filePath(u"copy.mdb"_s);
    // The rule hides the patients from Ржев. A copy of the whole file would hand them over, so the
    // backup is refused.
    db.SetPermissions(PermissionRules::FromText({}, u"tblMain|City|=|Ржев|NO"_s));
    EXPECT_FALSE(DoBackup({.showDialog = true}));
    db.SetPermissions({});
    EXPECT_FALSE(QFile::exists(host.chosenFile));
    EXPECT_EQ(messages.boxes.size(), 1);
}

TEST_F(Backup, IsNotRestoredUnderAColleagueWhoCameWhileTheUserChose) {
    struct SlowChoice : FakeHost {
        QString ChooseFileToOpen(const FileChoice&) override {
            // The colleague arrives while the dialog is open, so a check for other users made
            // before the choice would miss him.
            colleague.Open(CDb::Instance().DbName());
            return GetBackupFileName();
        }
        Connection colleague;
    };
    ASSERT_TRUE(DoBackup());
    SetCity(u"Тверь"_s);
    const SlowChoice choice;
    RestoreBackup();
    EXPECT_EQ(City(), u"Тверь");
    EXPECT_EQ(messages.errors, QStringList());
    EXPECT_TRUE(messages.boxes.value(0).contains(u"монопольный доступ"));
}

TEST_F(Backup, IsAsPrivateAsItsSourceAndPrunedUnderMonthNames) {
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner);
    const QString old = folder.filePath(u"Backups/28 февраля.mdb"_s);
    ASSERT_TRUE(DoBackup({.target = old}));
    EXPECT_EQ(QFile::permissions(old), QFile::permissions(path));
    // Names with a month in words belong to the dated backups too: a limit of 1 keeps this one and
    // deletes that of 28 February.
    ASSERT_TRUE(DoBackup({.target = folder.filePath(u"Backups/1 Март.mdb"_s), .maxFiles = 1}));
    EXPECT_FALSE(QFile::exists(old));
}

/// A week with two databases that share a folder for their backups. Each patient has a number of
/// his own, and must be found in some file after every step.
TEST_F(Backup, AndRestoresInAnyOrderLoseNoPatient) {
    Set(u"DbVersion"_s, u"1000"_s);
    Set(u"BackupFolderMaxFiles"_s, u"3"_s);
    // The row made by the fixture has to go, since the count at the end of a step may include none
    // but the numbered patients.
    db.Con().Execute(u"DELETE FROM tblMain"_s);
    const QString demo = folder.filePath(u"DemoDatabase.mdb"_s);
    db.CloseConnection();
    ASSERT_TRUE(QFile::copy(path, demo));
    // Without its identity the copy can not pass for the original, though both want the same names
    // in one folder once the formula has changed.
    Database(demo).Run("DROP TABLE MSysIdentity");
    messages.answer = true;
    // The fixed seed gives the same steps in every run, so a failure can be repeated by its step
    // number.
    std::mt19937 random(27);
    const auto pick = [&](qsizetype count) { return qsizetype(random() % unsigned(count)); };
    const auto files = [&] {
        QStringList found;
        for (const QString& place : {folder.path(), folder.filePath(u"Backups"_s)})
            for (const QFileInfo& file :
                 QDir(place).entryInfoList({u"*.mdb"_s, u"*.bak"_s}, QDir::Files))
                found += file.filePath();
        return found;
    };

    // 150 steps of one hour run from 4 March 9:00 to 10 March 15:00, so the date in the names
    // changes several times.
    QDateTime now({2024, 3, 4}, {9, 0}, Qt::UTC);
    db.ConnectToDb({.path = path});
    int patients = 0;
    for (int step = 0; step < 150; ++step) {
        clock.Set(now = now.addSecs(3600));
        // Of the ten values 0 to 3 add a patient, 4 to 6 end and restart the program, and 7 to 9
        // restore some file.
        const qsizetype choice = pick(10);
        if (choice < 4) {
            db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('%1')"_s.arg(++patients));
        } else if (choice < 7) {
            // The end of the program, and the next start.
            if (choice == 4)
                Set(u"BackupFileFormula"_s, u"FORMAT(NOW, 'dd') & '.mdb'"_s);
            EXPECT_TRUE(DoBackup());
            db.ConnectToDb({.path = pick(2) ? path : demo});
        } else {
            const QStringList all = files();
            host.chosenFile = all[pick(all.size())];
            // Restoring the open database from itself is an error, and the test expects none at
            // the end.
            if (host.chosenFile != db.DbName())
                RestoreBackup();
        }
        ASSERT_TRUE(db.IsOpen());
        std::set<QString> found;
        for (const QString& file : files()) {
            Database database(file, Database::Access::ReadOnly);
            for (Statement names(database, "SELECT Name FROM tblMain"); names.Step();)
                found.insert(names.Text(0));
        }
        // Names are unique, so the set is as large as the number of patients only if each is still
        // in at least one file, be it a database, a backup or one set aside.
        ASSERT_EQ(found.size(), patients) << "step " << step << ", choice " << choice;
    }
    EXPECT_EQ(messages.errors, QStringList());
}

TEST_F(Backup, WithoutANameIsReported) {
    Set(u"BackupFileFormula"_s, u"''"_s);
    EXPECT_FALSE(DoBackup());
    EXPECT_EQ(messages.boxes.size(), 1);
}

TEST_F(Backup, KilledAtAnyMomentLeavesWholeFiles) {
    ASSERT_TRUE(DoBackup());
    const QString backup = GetBackupFileName();
    // A SQLite connection must not be carried across a fork, so the parent closes its own and the
    // child opens another.
    db.CloseConnection();
    // 13 lifetimes from 5 to 185 ms, so that the kill strikes at different moments of the copying
    // and replacing.
    for (int lifeMs = 5; lifeMs < 200; lifeMs += 15) {
        const pid_t child = ::fork();
        if (child == 0) {
            host.chosenFile = backup;
            db.Con().Open(path);
            while (DoBackup())
                RestoreBackup();
            ::_exit(1);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(lifeMs));
        ::kill(child, SIGKILL);
        int status = 0;
        ::waitpid(child, &status, 0);
        // A child that ended by itself had a failing backup and left its loop. It leaves through
        // _exit, which skips the destructors that would clean up the parent's files.
        EXPECT_TRUE(WIFSIGNALED(status)) << "the program failed before it was killed";
        // The city does not change in this test, so both files must show it whenever the kill
        // came.
        EXPECT_EQ(CityIn(path), u"Ржев") << lifeMs;
        EXPECT_EQ(CityIn(backup), u"Ржев") << lifeMs;
    }
}
