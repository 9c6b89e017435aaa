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
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

struct Backup : Practice {
    Backup() { SetCity(u"Ржев"_s); }
    ~Backup() override { db.CloseConnection(); }

    void SetCity(const QString& city) {
        db.Con().Execute(u"DELETE FROM tblMain"_s);
        db.Con().Execute(u"INSERT INTO tblMain (City) VALUES ('%1')"_s.arg(city));
    }
    static QString CityIn(const QString& file) {
        Connection connection;
        connection.Open(file);
        return connection.QueryValue(u"SELECT City FROM tblMain"_s).toString();
    }
    QString City() { return Value(u"SELECT City FROM tblMain"_s).toString(); }
    static QStringList FilesIn(const QString& folder) {
        return QDir(folder).entryList(QDir::Files, QDir::Name);
    }
    /// A file with the time of its last change.
    void Put(const QString& name, const QByteArray& bytes, int daysOld) {
        QFile file(CombinePath(GetBackupFolder(), name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(bytes);
        file.flush();
        file.setFileTime(QDateTime::currentDateTime().addDays(-daysOld),
                         QFile::FileModificationTime);
    }

    DataFolderForTests dataFolder{folder.path()};
    Values::ClockForTests clock{QDateTime({2024, 3, 5}, {15, 0}, Qt::UTC)};
    MessageLog messages;
};

}  // namespace

TEST_F(Backup, IsNamedByTheFormulaAndReplacesThatOfTheDay) {
    const QString today = folder.filePath(u"Backups/2024-03-05.mdb"_s);
    EXPECT_TRUE(DoBackup());
    EXPECT_EQ(CityIn(today), u"Ржев");
    SetCity(u"Тверь"_s);
    // The program ends: the database is closed already.
    db.Con().Close();
    EXPECT_TRUE(DoBackup({.database = path, .target = today, .endApp = true}));
    EXPECT_EQ(CityIn(today), u"Тверь");
    EXPECT_EQ(FilesIn(GetFolderOfPath(today)).filter(u".mdb"_s), QStringList{u"2024-03-05.mdb"_s});

    messages.statuses.clear();
    EXPECT_FALSE(DoBackup());
    EXPECT_EQ(messages.statuses, QStringList()) << "there is no database";
}

TEST_F(Backup, DeletesOnlyOlderBackups) {
    ASSERT_TRUE(DoBackup({.maxFiles = 0}));
    QFile made(GetBackupFileName());
    ASSERT_TRUE(made.open(QFile::ReadOnly));
    const QByteArray database = made.readAll();
    Put(u"2024-03-01.mdb"_s, database, 4);
    Put(u"2024-03-02.mdb"_s, database, 3);
    Put(u"2024-03-03.mdb"_s, database, 2);
    Put(u"2000-01-01.mdb"_s, "a letter", 90);
    Put(u"Перед обновлением.mdb"_s, database, 90);
    // A database that people work with.
    Put(u"2019-01-01.mdb"_s, database, 90);
    Put(u"2019-01-01.ldb"_s, {}, 90);
    const QStringList all = FilesIn(GetBackupFolder());

    db.StoreSetting(u"BackupFolderMaxFiles"_s, u"0"_s);
    EXPECT_TRUE(DoBackup());
    EXPECT_EQ(FilesIn(GetBackupFolder()), all);
    db.StoreSetting(u"BackupFolderMaxFiles"_s, u"2"_s);
    EXPECT_FALSE(DoBackup({.target = folder.filePath(u"нет/нет/a.mdb"_s)}));
    EXPECT_EQ(FilesIn(GetBackupFolder()), all);

    EXPECT_TRUE(DoBackup());
    QStringList kept = all;
    kept.removeOne(u"2024-03-01.mdb"_s);
    kept.removeOne(u"2024-03-02.mdb"_s);
    EXPECT_EQ(FilesIn(GetBackupFolder()), kept);
    EXPECT_TRUE(DoBackup({.maxFiles = 1}));
    EXPECT_TRUE(QFile::exists(GetBackupFileName()));
}

TEST_F(Backup, ThatFailsLeavesTheOldOne) {
    ASSERT_TRUE(DoBackup());
    const QString backup = GetBackupFileName();
    const QStringList files = FilesIn(GetBackupFolder());
    SetCity(u"Тверь"_s);
    {
        const FullDisk full(20'000);
        EXPECT_FALSE(DoBackup());
    }
    EXPECT_EQ(messages.errors.size(), 1);
    EXPECT_EQ(FilesIn(GetBackupFolder()), files);
    EXPECT_EQ(CityIn(backup), u"Ржев");

    messages.errors.clear();
    host.chosenFile = path;
    EXPECT_FALSE(DoBackup({.showDialog = true})) << "the open database itself";
    EXPECT_EQ(messages.errors.size(), 1);
    EXPECT_EQ(City(), u"Тверь");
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

    // The natural way back after a wrong choice.
    host.chosenFile = path + u".bak"_s;
    RestoreBackup();
    EXPECT_EQ(City(), u"Тверь");
    EXPECT_EQ(CityIn(host.chosenFile), u"Ржев");
    EXPECT_EQ(messages.errors + messages.boxes, QStringList());
}

TEST_F(Backup, ThatIsNoneLeavesTheDatabaseOpen) {
    ASSERT_TRUE(DoBackup());
    Put(u"cut.mdb"_s, QByteArray(5000, 'x'), 0);
    ASSERT_TRUE(QFile::copy(path, folder.filePath(u"half.mdb"_s)));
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
        EXPECT_EQ(FilesIn(folder.path()), before) << what;
    }

    host.chosenFile = GetBackupFileName();
    {
        const FullDisk full(20'000);
        RestoreBackup();
    }
    EXPECT_EQ(City(), u"Тверь") << "the disk was full";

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
        EXPECT_FALSE(QFile::exists(path + u".bak"_s)) << sql.toStdString();
    }
}

TEST_F(Backup, OnlyAdministratorsRestoreOrClearAndNeverOverARefusedRow) {
    ASSERT_TRUE(DoBackup());
    host.chosenFile = GetBackupFileName();
    SetCity(u"Тверь"_s);
    for (const QStringView role : {CDb::guestRole, CDb::userRole, CDb::administratorRole}) {
        db.SetUser({.id = 7, .role = role.toString()});
        host.rowIsRefused = role == CDb::administratorRole;
        RestoreBackup();
        ClearDb({u"tblMain"_s});
        EXPECT_EQ(City(), u"Тверь");
    }
    EXPECT_EQ(messages.boxes.size(), 4);
}

TEST_F(Backup, IsAsPrivateAsItsSourceAndPrunedUnderMonthNames) {
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner);
    const QString old = folder.filePath(u"Backups/28 февраля.mdb"_s);
    ASSERT_TRUE(DoBackup({.target = old}));
    EXPECT_EQ(QFile::permissions(old), QFile::permissions(path));
    ASSERT_TRUE(DoBackup({.target = folder.filePath(u"Backups/1 Март.mdb"_s), .maxFiles = 1}));
    EXPECT_FALSE(QFile::exists(old));
}

TEST_F(Backup, WithoutANameIsReported) {
    Set(u"BackupFileFormula"_s, u"''"_s);
    EXPECT_FALSE(DoBackup());
    EXPECT_EQ(messages.boxes.size(), 1);
}

TEST_F(Backup, KilledAtAnyMomentLeavesWholeFiles) {
    ASSERT_TRUE(DoBackup());
    const QString backup = GetBackupFileName();
    db.CloseConnection();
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
        EXPECT_TRUE(WIFSIGNALED(status)) << "the program failed before it was killed";
        EXPECT_EQ(CityIn(path), u"Ржев") << lifeMs;
        EXPECT_EQ(CityIn(backup), u"Ржев") << lifeMs;
    }
}
