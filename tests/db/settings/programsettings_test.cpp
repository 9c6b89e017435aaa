/*
 * Checks loading and storing of program settings: switches, folders, connection string, tabs and
 * the name of backup files. A test loads the settings of a user, edits a copy and stores the
 * difference between the two, then looks at the rows in tblSettings. Names with a number in front
 * belong to that user, the others to everybody. Who is signed in decides what may be stored, and a
 * refused or failed change must leave no part of itself behind.
 */
#include "db/settings/programsettings.h"

#include "db/fulldisk.h"
#include "db/practice.h"
#include "db/upkeep/folders.h"
#include "util/machine/regstore.h"
#include "util/machine/secrets.h"

using namespace Qt::StringLiterals;

namespace {

using Changes = QMap<QString, QString>;
// These numbers also appear as prefixes of setting names, such as 3.KeepPoz for petr.
constexpr int guest = 1, anna = 2, petr = 3;

struct StoredSettings : Practice {
    // Tests begin as administrator, since an ordinary user may not change the common settings.
    StoredSettings() { SignIn(anna, CDb::administratorRole); }

    void SignIn(int id, QStringView role) { db.SetUser({.id = id, .role = role.toString()}); }
    // Keeps the loaded state apart from the edited one, because storing needs both to see what has
    // changed. Passing the two separately also lets a test alter the file in between.
    static ProgramSettings Store(const ProgramSettings& loaded, const Changes& changes) {
        ProgramSettings edited = loaded;
        edited.values.insert(changes);
        return StoreProgramSettings(loaded, edited);
    }
    ProgramSettings Change(const Changes& changes) {
        return Store(LoadProgramSettings(db.UserID()), changes);
    }
    int Rows(const QString& pattern) {
        return Value(u"SELECT COUNT(*) FROM tblSettings WHERE SettingName LIKE '%1'"_s.arg(pattern))
            .toInt();
    }
};

}  // namespace

TEST_F(StoredSettings, EverySwitchStaysOnAndOffAfterReopening) {
    // On, off and on again, so that each switch is tested in both directions and from a stored
    // state.
    for (const QString& state : {u"1"_s, u"0"_s, u"1"_s}) {
        Changes switches;
        for (const QString& key :
             u"EditInForm RefreshByTimer SometimesCompact DoBackup ShowDbList "
             u"FilterButtonsVisible AutoRefresh FilterLookups KeepPoz "
             u"BuildTreeAfterFilters AllowGrouping ScalePictures"_s.split(u' '))
            switches[key] = state;
        Change(switches);
        // Reopening the file makes sure that the values are read from it and are not left over in
        // memory.
        db.Con().Open(path);
        const ProgramSettings read = LoadProgramSettings(anna);
        for (const QString& key : switches.keys())
            EXPECT_EQ(read.values[key], state) << key.toStdString();
        EXPECT_EQ(db.KeepPoz(), state == u"1");
        // The pattern needs a dot before the key, so it counts the rows that switching on creates
        // per table, and switching off must remove them.
        EXPECT_EQ(Rows(u"%.EditInForm"_s), state == u"1" ? 4 : 0);
    }
    EXPECT_EQ(Rows(u"%Folder"_s), 0) << "this machine's default folders would bind all others";
}

TEST_F(StoredSettings, TablesWithFormsKeepThemWhenTheSwitchForAllIsTriedOut) {
    // This table had its form before the common switch was touched. It is among the four rows
    // while the switch is on and the only one left once it is off.
    Set(u"qdfMain.EditInForm"_s, u"1"_s);
    Change({{u"EditInForm"_s, u"1"_s}});
    EXPECT_EQ(Rows(u"%.EditInForm"_s), 4);
    Change({{u"EditInForm"_s, u"0"_s}});
    EXPECT_EQ(Stored(u"qdfMain.EditInForm"_s), u"1");
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings WHERE SettingName LIKE '%EditInForm'"_s), 1);
}

TEST_F(StoredSettings, AreJudgedByTheFileAndNotByMemory) {
    Set(u"3.KeepPoz"_s, u"1"_s);
    const ProgramSettings loaded = LoadProgramSettings(petr);
    // A second connection changes the file without the program's own connection taking part, as
    // another workstation would.
    Connection other;
    other.Open(path);
    other.Execute(u"DELETE FROM tblSettings"_s);
    other.Execute(u"INSERT INTO tblSettings VALUES ('DoBackup', '0')"_s);
    // Nothing was edited, yet petr's own setting, deleted meanwhile, is written again. The common
    // DoBackup, changed in the meantime, is not overwritten with the older state.
    Store(loaded, {});
    EXPECT_EQ(Stored(u"3.KeepPoz"_s), u"1");
    EXPECT_EQ(Stored(u"DoBackup"_s), u"0") << "another administrator's change";

    // The number after the bar tells whether the tab is shown: qdfMain is hidden, tblUsers
    // visible.
    other.Execute(u"INSERT INTO tblSettings VALUES ('1.VisibleTabs', 'qdfMain|0~tblUsers|1')"_s);
    EXPECT_EQ(LoadProgramSettings(guest).tabs, (TabList{{u"qdfMain"_s, false}, {u"tblUsers"_s}}));
}

TEST_F(StoredSettings, OfOthersAreClosedToAllButAdministrators) {
    const QString connection = u"Data Source=<%Path%>"_s;
    Change({{u"ConnectionString"_s, connection}, {u"BackupFolder"_s, folder.path()}});
    for (const QStringView role : {CDb::userRole, CDb::guestRole}) {
        SignIn(guest, role);
        const ProgramSettings own = Change({{u"KeepPoz"_s, u"1"_s}});
        // Settings reserved for administrators come back empty instead of being shown.
        EXPECT_EQ(own.values[u"ConnectionString"_s] + own.values[u"BackupFolder"_s], u"");
        EXPECT_EQ(Stored(u"1.KeepPoz"_s), u"1");
        // Refused in turn: a common setting, the connection, the settings of another user, a tab
        // list that includes another user, and the backup name. The user's own KeepPoz went
        // through just before.
        EXPECT_THROW(Change({{u"RefreshByTimerSeconds"_s, u"90"_s}}), DbError);
        EXPECT_THROW(Change({{u"ConnectionString"_s, connection}}), DbError);
        EXPECT_THROW(Store(LoadProgramSettings(anna), {{u"KeepPoz"_s, u"1"_s}}), DbError);
        EXPECT_THROW(StoreTabList(own.tabs, {guest, anna}), DbError);
        EXPECT_THROW(StoreBackupFormula(u"'a.mdb'"_s), DbError);
    }
    EXPECT_EQ(Stored(u"BackupFolder"_s), folder.path());
    EXPECT_EQ(GetRegSetting(u"ConnectionString"_s), connection);
}

TEST_F(StoredSettings, RefuseBadValuesAndStoreNothing) {
    // A folder must be an absolute path on this machine, writable and not a file, and its parent
    // must exist. The last connection string differs from an accepted one only in the case of the
    // placeholder.
    const std::pair<QString, QString> cases[] = {
        {u"BackupFolder"_s, u"/proc"_s},
        {u"BackupFolder"_s, u"Копии"_s},
        {u"DocumentsFolder"_s, path},
        {u"DocumentsFolder"_s, u"C:\\Документы"_s},
        {u"TemplatesFolder"_s, folder.filePath(u"нет/такой"_s)},
        {u"ConnectionString"_s, u"Provider=x"_s},
        {u"ConnectionString"_s, u"Data Source=<%path%>"_s},
    };
    // The good KeepPoz travels with each bad value, and the count of zero rows further down proves
    // that it was not stored either.
    for (const auto& [key, value] : cases)
        EXPECT_THROW(Change({{key, value}, {u"KeepPoz"_s, u"1"_s}}), RefusedSetting)
            << value.toStdString();
    // The first formula lacks its closing bracket; the second is correct but gives an empty file
    // name.
    for (const QString& formula : {u"FORMAT(NOW"_s, u"''"_s})
        EXPECT_THROW(StoreBackupFormula(formula), RefusedSetting);
    EXPECT_EQ(Rows(u"%"_s), 0);

    // A folder that is itself missing is accepted when its parent exists. An interval of 30
    // seconds is raised to 60, not refused.
    Change(
        {{u"BackupFolder"_s, folder.filePath(u"Новая/"_s)}, {u"RefreshByTimerSeconds"_s, u"30"_s}});
    StoreBackupFormula(u"'копия' & '.mdb'"_s);
    EXPECT_EQ(GetBackupFileName(), folder.filePath(u"Новая/копия.mdb"_s));
    EXPECT_EQ(LoadProgramSettings(anna).values[u"RefreshByTimerSeconds"_s], u"60");
}

TEST_F(StoredSettings, StayAsTheyWereOnAFullDisk) {
    {
        // The block ends the shortage of space before the checks below run.
        const FullDisk disk(2000);
        EXPECT_THROW(Change({{u"KeepPoz"_s, u"1"_s}, {u"ShowDbList"_s, u"0"_s}}), DbError);
    }
    EXPECT_EQ(Rows(u"%"_s), 0);
    // The values in memory must not run ahead of the file: after the failed change both still show
    // the old state.
    EXPECT_FALSE(db.KeepPoz());
    EXPECT_TRUE(LoadProgramSettings(anna).IsOn(u"ShowDbList"_s));
}

TEST_F(StoredSettings, KeepNoPasswordInTheClear) {
    // Stands in for the system's store of secrets and remembers the last one written, so the test
    // can see whether a password arrived there.
    struct Keyring : Secrets {
        Keyring() { Install(this); }
        QString Read(const QString&) override { return kept; }
        bool Write(const QString&, const QString& secret) override {
            kept = secret;
            return true;
        }
        QString kept;
    } keyring;
    Change({{u"ConnectionString"_s, u"Data Source=<%Path%>;Jet OLEDB:Database Password=ключ;"_s}});
    // For a file database the password is cut out of the string and isn't passed to the keyring
    // either.
    EXPECT_EQ(GetRegSetting(u"ConnectionString"_s), u"Data Source=<%Path%>;");
    EXPECT_EQ(keyring.kept, u"");

    // The chosen server type decides under which name the string is stored. Here the password goes
    // to the keyring, and the rest of the string keeps its order.
    SaveRegSetting(u"DBMS"_s, u"MS SQL"_s);
    Change({{u"ConnectionString"_s, u"Server=a;Password=ключ;User ID=b"_s}});
    EXPECT_EQ(GetRegSetting(u"MsSqlConnectionString"_s), u"Server=a;User ID=b");
    EXPECT_EQ(keyring.kept, u"ключ");
}
