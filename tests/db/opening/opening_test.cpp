#include "db/fakescreen.h"
#include "db/messagelog.h"
#include "db/opening/knowndatabases.h"
#include "db/passwords.h"
#include "db/practice.h"
#include "db/statements.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"
#include "util/values/clock.h"

#include <QFile>

#include <functional>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

QByteArray BytesOf(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

void Write(const QString& path, const QByteArray& bytes) {
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(bytes);
}

/// The practice's database before the program opens it.
struct Opening : Practice {
    struct Program : FakeHost {
        void ExitApp(bool) override { ++exits; }
        int exits = 0;
    };

    Opening() {
        for (const QString& sql : {
                 u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255) WITH COMP"_s,
                 u"ALTER TABLE tblUsers ADD COLUMN Dead YESNO"_s,
                 u"ALTER TABLE tblUsers ADD COLUMN LastLoginTime DATETIME"_s,
                 u"ALTER TABLE tblUsers ADD COLUMN LastLogoutTime DATETIME"_s,
                 // From the time when passwords were kept as they are.
                 u"UPDATE tblUsers SET UserPassword = 'ключ'"_s,
                 u"UPDATE tblUsers SET Dead = 1 WHERE UserName = 'Пётр'"_s,
                 u"INSERT INTO tblSettings (SettingName, SettingValue) "
                 u"VALUES ('AppTitle', 'Orlanda')"_s,
             })
            db.Con().Execute(sql);
        db.Con().Close();
    }
    ~Opening() override { db.CloseConnection(); }

    void Change(const QString& sql) {
        Connection connection;
        connection.Open(path);
        connection.Execute(sql);
    }
    void Store(const QString& name, const QString& value) {
        Change(u"DELETE FROM tblSettings WHERE SettingName = '%1'"_s.arg(name));
        Change(u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES ('%1', '%2')"_s.arg(
            name, value));
    }
    /// As the file holds it, whoever has it open.
    QVariant Kept(const QString& sql) {
        Connection connection;
        connection.Open(path);
        return connection.QueryValue(sql);
    }
    QString KeptSetting(const QString& name) {
        return Kept(u"SELECT SettingValue FROM tblSettings WHERE SettingName = '%1'"_s.arg(name))
            .toString();
    }
    /// Since it was asked last.
    QStringList Told() {
        return std::exchange(messages.errors, {}) + std::exchange(messages.boxes, {}) +
               std::exchange(messages.questions, {});
    }
    void OpenAs(int userId) {
        screen.signIn = [userId] { return CheckPassword(userId, u"ключ"_s); };
        db.ConnectToDb({.path = path});
        ASSERT_EQ(db.UserID(), userId);
    }

    static constexpr int guest = 1;
    static constexpr int anna = 2;
    static constexpr int disabled = 3;

    DataFolderForTests dataFolder{folder.path()};
    Program program;
    MessageLog messages;
    FakeScreen screen;
};

}  // namespace

TEST_F(Opening, OfADatabaseWithoutUsersLetsAnybodyInAndRemembersIt) {
    Change(u"DROP VIEW qdfMain"_s);
    EXPECT_EQ(GetDatabasePath(), folder.filePath(u"DemoDatabase.mdb"_s));
    db.ConnectToDb({.path = path});

    EXPECT_TRUE(db.IsOpen());
    EXPECT_EQ(db.UserRole(), CDb::administratorRole);
    EXPECT_EQ(screen.log, QStringList{u"OpenTables "_s});
    EXPECT_EQ(Told(), QStringList());
    EXPECT_EQ(messages.statuses.last(), u"Готово");
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM qdfMain"_s), 0);

    db.CloseConnection();
    EXPECT_EQ(GetDbList(), QStringList{path});
    db.ConnectToDb({});
    EXPECT_EQ(db.DbName(), path);
}

TEST_F(Opening, RefusesOtherFilesWithoutTouchingThem) {
    const QByteArray whole = BytesOf(path);
    const struct {
        const char* what;
        QByteArray bytes;
        QString setting;
        QString told;
        bool staysOpen;
        int exits;
    } cases[] = {
        {"a missing file", {}, {}, u"не найден"_s, true, 0},
        {"a text", "not a database, but long enough to be one", {}, u"не является"_s, true, 0},
        {"a damaged file of an older version",
         QByteArray("\0\1\0\0Standard Jet DB\0", 20) + QByteArray(4000, '\0'),
         {},
         u"повреждён"_s,
         true,
         0},
        {"one damaged at its beginning",
         whole.first(100) + QByteArray(whole.size() - 100, 'x'),
         {},
         {},
         true,
         0},
        {"one damaged inside",
         whole.first(4096) + QByteArray(whole.size() - 4096, 'x'),
         {},
         {},
         false,
         0},
        {"another program's", whole, u"AppTitle=Goldwey"_s, u"Goldwey"_s, false, 0},
        {"a newer version's", whole, u"AppVersion=99.1"_s, u"99.1"_s, false, 1},
    };
    const QString own = folder.filePath(u"Своя.mdb"_s);
    ASSERT_TRUE(QFile::copy(path, own));
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        db.ConnectToDb({.path = own});
        ASSERT_TRUE(db.IsOpen());
        QFile::remove(path);
        if (!each.bytes.isEmpty())
            Write(path, each.bytes);
        if (!each.setting.isEmpty())
            Store(each.setting.section(u'=', 0, 0), each.setting.section(u'=', 1));
        const QByteArray before = BytesOf(path);
        Told();
        program.exits = 0;

        db.ConnectToDb({.path = path});
        EXPECT_EQ(db.IsOpen(), each.staysOpen);
        EXPECT_EQ(program.exits, each.exits);
        const QStringList told = Told();
        ASSERT_EQ(told.size(), 1);
        EXPECT_TRUE(told[0].contains(each.told)) << told[0].toStdString();
        EXPECT_EQ(BytesOf(path), before);
        EXPECT_EQ(GetDatabasePath(), own);
        db.CloseConnection();
    }
}

TEST_F(Opening, TakesAnotherFileOnlyWhenTheUserChoseOne) {
    db.ConnectToDb({.showDialog = true});
    EXPECT_FALSE(db.IsOpen());
    screen.chosen = path;
    db.ConnectToDb({.showDialog = true});
    EXPECT_EQ(db.DbName(), path);
    screen.log.clear();

    db.ConnectToDb({.showDialog = true});
    EXPECT_EQ(Told(), QStringList{u"Данная база данных уже открыта"_s});
    screen.chosen.clear();
    db.ConnectToDb({.showDialog = true});
    EXPECT_EQ(db.DbName(), path);
    EXPECT_EQ(screen.log, QStringList());
}

TEST_F(Opening, SignsInWhoKnowsThePasswordOfAnEnabledAccount) {
    Store(u"Multiuser"_s, u"1"_s);
    const Values::ClockForTests clock(QDateTime({2025, 3, 5}, {9, 0}, Qt::UTC));
    screen.signIn = [&]() -> std::optional<CDb::User> {
        EXPECT_EQ(GetLastAccount(), 0);
        QStringList names;
        for (const Account& account : GetAccounts())
            names += account.name;
        EXPECT_EQ(names, (QStringList{u"Анна"_s, u"Гость"_s}));
        for (const auto& [id, password] :
             {std::pair(anna, u"Ключ"_s), {anna, {}}, {disabled, u"ключ"_s}, {9, u"ключ"_s}})
            EXPECT_FALSE(CheckPassword(id, password)) << id;
        return CheckPassword(anna, u"ключ"_s);
    };
    db.ConnectToDb({.path = path});
    EXPECT_EQ(db.UserName(), u"Анна");
    EXPECT_EQ(Value(u"SELECT LastLoginTime FROM tblUsers WHERE ID = 2"_s), Values::Now());

    // The old password was put away, and is known all the same.
    EXPECT_TRUE(
        IsStoredPassword(Value(u"SELECT UserPassword FROM tblUsers WHERE ID = 2"_s).toString()));
    EXPECT_EQ(GetLastAccount(), anna);
    OpenAs(anna);
    EXPECT_EQ(screen.log, (QStringList{u"SignIn "_s, u"OpenTables Анна"_s, u"CloseTables Анна"_s,
                                       u"SignIn "_s, u"OpenTables Анна"_s}));
}

TEST_F(Opening, LeavesNoTraceOfWhomNeverSignedIn) {
    Store(u"Multiuser"_s, u"1"_s);
    Store(u"Concurrent"_s, u"2"_s);
    Store(u"DoCompact"_s, u"1"_s);
    Connection other;
    other.Open(path);
    db.ConnectToDb({.path = path});
    EXPECT_FALSE(db.IsOpen());
    EXPECT_EQ(program.exits, 1);
    EXPECT_EQ(screen.log, QStringList{u"SignIn "_s});
    EXPECT_EQ(KeptSetting(u"Concurrent"_s), u"2");
    EXPECT_EQ(KeptSetting(u"DoCompact"_s), u"1");
    EXPECT_EQ(Kept(u"SELECT COUNT(LastLogoutTime) FROM tblUsers"_s), 0);
}

TEST_F(Opening, AddsTheAdministratorWithoutWhomNobodyCouldManageUsers) {
    Store(u"Multiuser"_s, u"1"_s);
    const struct {
        const char* what;
        QString sql;
        QString name;
        bool isIntroduced;
        QString newPassword;
    } cases[] = {
        {"no table", u"DROP TABLE tblUsers"_s, u"admin"_s, true, {}},
        {"no users", u"DELETE FROM tblUsers"_s, u"admin"_s, true, u"гроза"_s},
        {"only others, who need not know",
         u"UPDATE tblUsers SET UserRole = 'Врач'"_s,
         u"admin2"_s,
         false,
         {}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        Change(each.sql);
        program.newPassword = each.newPassword;
        program.passwordTexts.clear();
        const QString password = each.newPassword.isEmpty() ? u"1"_s : each.newPassword;
        screen.signIn = [&] { return CheckPassword(db.AdminUserID(), password); };
        db.ConnectToDb({.path = path});
        EXPECT_EQ(db.UserName(), each.name);
        EXPECT_EQ(db.UserRole(), CDb::administratorRole);
        EXPECT_EQ(program.passwordTexts.size(), each.isIntroduced);
        const QStringList told = Told();
        ASSERT_EQ(told.size(), each.newPassword.isEmpty());
        EXPECT_TRUE(told.isEmpty() || told[0].contains(u"пароль начальный"_s));
        // Maintenance opens the database again for him.
        db.ConnectToDb({.path = path, .user = db.SignedIn()});
        EXPECT_EQ(Told(), QStringList());
        db.CloseConnection();
    }
}

TEST_F(Opening, OfAnOldFileThatCanNotBeWrittenIsQuietAndLetsOnlyRead) {
    Store(u"DbVersion"_s, u"40"_s);
    Change(u"DROP VIEW qdfMain"_s);
    const auto setMode = [](const QString& file, int mode) {
        ::chmod(QFile::encodeName(file).constData(), mode_t(mode));
    };
    for (const bool isFolderClosed : {false, true}) {
        SCOPED_TRACE(isFolderClosed);
        setMode(path, isFolderClosed ? 0666 : 0444);
        setMode(folder.path(), isFolderClosed ? 0555 : 0777);
        // Nothing keeps root from writing.
        const bool isRoot = ::geteuid() == 0;
        ASSERT_TRUE(!isRoot || ::setresuid(65534, 65534, 0) == 0);
        db.ConnectToDb({.path = path});
        EXPECT_TRUE(db.IsOpen());
        EXPECT_FALSE(MayChange(u"tblMain"_s));
        db.CloseConnection();
        ASSERT_TRUE(!isRoot || ::setresuid(0, 0, 0) == 0);
        EXPECT_EQ(Told(), QStringList());
        EXPECT_FALSE(messages.statuses.join(u' ').contains(u"версии"_s));
        setMode(path, 0666);
        setMode(folder.path(), 0700);
    }
    EXPECT_EQ(KeptSetting(u"DbVersion"_s), u"40");
    db.ConnectToDb({.path = path});
    EXPECT_TRUE(MayChange(u"tblMain"_s));
    EXPECT_FALSE(db.OldVersion());
}

TEST_F(Opening, KnowsWhoElseIsThere) {
    Store(u"Multiuser"_s, u"1"_s);
    // Left behind by programs that crashed.
    Store(u"Concurrent"_s, u"7 2 9"_s);
    Connection other;
    screen.signIn = [&] {
        // Somebody enters while this user types.
        other.Open(path);
        other.Execute(
            u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES ('Concurrent', '2')"_s);
        return CheckPassword(guest, u"ключ"_s);
    };
    db.ConnectToDb({.path = path});
    EXPECT_EQ(db.UserRole(), CDb::guestRole);
    EXPECT_EQ(db.ConcurrentUsers(), (std::vector{anna, guest}));
    EXPECT_EQ(db.GetUserNamesByIDs(db.ConcurrentUsers()), u"Анна Гость");

    OpenAs(guest);
    EXPECT_EQ(db.ConcurrentUsers(), (std::vector{anna, guest}));
    db.CloseConnection();
    EXPECT_EQ(KeptSetting(u"Concurrent"_s), u"2");
}

TEST_F(Opening, ChangesTheUserOrKeepsHim) {
    Store(u"Multiuser"_s, u"1"_s);
    OpenAs(anna);
    screen.log.clear();
    db.ConnectToDb({.path = path, .user = CheckPassword(guest, u"ключ"_s)});
    EXPECT_EQ(screen.log, (QStringList{u"CloseTables Анна"_s, u"OpenTables Гость"_s}));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblUsers WHERE LastLogoutTime IS NOT NULL"_s), 1);

    // The program closed the file for its own work, and another one came back.
    const CDb::User user = db.SignedIn();
    db.CloseConnection();
    EXPECT_EQ(db.UserName(), QString());
    Change(u"UPDATE tblUsers SET Dead = 1 WHERE ID = 1"_s);
    screen.log.clear();
    screen.signIn = {};
    db.ConnectToDb({.path = path, .user = user});
    EXPECT_EQ(screen.log, QStringList{u"SignIn "_s});
    EXPECT_FALSE(db.IsOpen());
}

TEST_F(Opening, KeepsAllSettingsButThoseThatNobodyReads) {
    const QStringList kept = {u"DoBackup"_s,
                              u"1.FilterLookups"_s,
                              u"tblMain.City.Format"_s,
                              u"tblMain.BodyTmp.Caption"_s,
                              u"1.qdfMain.FilterBarVisible"_s,
                              u"1.qdfMain.GridColMerge"_s};
    Change(u"ALTER TABLE tblMain ADD COLUMN BodyTmp DOUBLE"_s);
    for (const QString& name : kept)
        Store(name, u"0"_s);
    Store(u"-1.VisibleTabs"_s, u"tblMain"_s);
    Store(u"1.tblMain.GridColWidth"_s, u"100 200"_s);
    const QString widths = u"Phone=100 2ndPhone=200"_s;
    Store(u"2.tblMain.GridColWidth"_s, widths);
    db.ConnectToDb({.path = path});
    db.CloseConnection();
    EXPECT_EQ(KeptSetting(u"1.tblMain.GridColWidth"_s), u"ID=100 Born=200"_s);
    EXPECT_EQ(KeptSetting(u"2.tblMain.GridColWidth"_s), widths);
    // One close in five looks for old rows: a hundred in a row won't all be others.
    for (int i = 0; i < 100 && !KeptSetting(u"-1.VisibleTabs"_s).isEmpty(); ++i) {
        db.ConnectToDb({.path = path});
        db.CloseConnection();
    }
    EXPECT_EQ(KeptSetting(u"-1.VisibleTabs"_s), QString());
    for (const QString& name : kept)
        EXPECT_EQ(KeptSetting(name), u"0") << name.toStdString();
}

TEST_F(Opening, TakesTheFileThatTheConnectionStringNames) {
    const QString odd = folder.filePath(u"а;б=в.mdb"_s);
    ASSERT_TRUE(QFile::copy(path, odd));
    db.ConnectToDb({.path = odd});
    EXPECT_EQ(db.DbName(), odd);

    SaveRegSetting(u"ConnectionString"_s, u"Provider=x; data source = "_s + path);
    db.ConnectToDb({.path = odd, .user = db.SignedIn()});
    EXPECT_EQ(db.DbName(), odd) << "a compaction or a change of user stays in the same file";
    db.ConnectToDb({});
    EXPECT_EQ(db.DbName(), path);
}
