#include "db/opening/serveropening.h"

#include "db/currenterror.h"
#include "db/messagelog.h"
#include "db/opening/knowndatabases.h"
#include "db/openingscreen.h"
#include "db/practice.h"
#include "db/records/saverecord.h"
#include "db/upkeep/backup.h"
#include "db/upkeep/compaction.h"
#include "db/upkeep/dailybackup.h"
#include "db/upkeep/newdatabase.h"
#include "db/upkeep/sequentialkeys.h"
#include "db/upkeep/visitpatients.h"
#include "db/users/multiuser.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "postgres/postgresdatabase.h"
#include "postgres/postgrestexts.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"
#include "util/values/clock.h"

#include <QSysInfo>

#include <deque>

using namespace Qt::StringLiterals;

namespace {

/// The dialogs of the opening, with the answers that the user will give.
struct Dialogs : OpeningScreen {
    Dialogs() { Install(this); }

    std::optional<ServerAccess> AskServerAccess() override {
        if (accesses.empty())
            return {};
        const ServerAccess access = accesses.front();
        accesses.pop_front();
        return access;
    }
    std::optional<CDb::User> SignIn() override {
        ++signIns;
        return CheckPassword(1, u"1"_s);
    }
    void ShowProgressStep(const QString&) override {}
    QString ChooseDatabase() override { return {}; }
    void CloseTables() override {}
    void OpenTables() override {}
    void ReviewMenuItems() override {}
    void RefreshStatusBarPanels() override {}

    std::deque<ServerAccess> accesses;
    int signIns = 0;
};

/// A machine without a keyring that is set up for a server, where a small practice lies.
struct ServerPractice : testing::Test {
    struct Program : FakeHost {
        QString AskText(const TextChoice& choice) override {
            proposed = choice.text;
            return typed;
        }
        QString proposed;
        QString typed;
    };
    struct Log : MessageLog {
        void ShowErrorMessage(const QString& place, const std::exception& error,
                              const ErrorReport& report) override {
            MessageLog::ShowErrorMessage(place, error, report);
            failedSql = dynamic_cast<const DbError&>(error).Sql();
            wasOpen = CDb::Instance().IsOpen();
        }
        QString failedSql;
        bool wasOpen = false;
    };

    ServerPractice() {
        Connection connection;
        server.Open(connection);
        for (const QString& sql : {
                 u"CREATE TABLE tblSettings (SettingName TEXT(255) NOT NULL, "
                 u"SettingValue LONGTEXT)"_s,
                 u"CREATE TABLE tblMain (ID AutoIncrement PRIMARY KEY, Name TEXT(50), "
                 u"Card TEXT(10), Notes TEXT(4000), Born DATETIME, Paid YESNO)"_s,
                 u"CREATE UNIQUE INDEX Card ON tblMain (Card)"_s,
                 u"CREATE TABLE tblVisits (ID AutoIncrement PRIMARY KEY, MainID INTEGER, "
                 u"Price CURRENCY)"_s,
                 u"CREATE VIEW qdfMain AS SELECT tblMain.* FROM tblMain"_s,
                 u"INSERT INTO tblMain (ID, Name, Notes, Born, Paid) "
                 u"VALUES (5, 'Иванова', '%1', #1980-02-03 04:05:06#, True)"_s.arg(longText),
                 u"INSERT INTO tblMain (ID) VALUES (9)"_s,
                 u"INSERT INTO tblVisits (ID, MainID, Price) VALUES (1, 9, 12.5)"_s,
                 u"INSERT INTO tblVisits (ID, MainID) VALUES (2, 2)"_s,
             })
            connection.Execute(sql);
        SaveRegSetting(u"DBMS"_s, u"MS SQL"_s);
        SaveRegSetting(u"MsSqlConnectionString"_s, server.ConnectionString());
    }
    ~ServerPractice() override {
        db.CloseConnection();
        db.SetDbEngine(Engine::File);
    }

    ServerAccess Access() const { return {server.ConnectionString(), server.Password()}; }
    void Open(const ServerAccess& typed) {
        dialogs.accesses = {typed};
        db.ConnectToDb({});
    }
    /// Without a keyring the user types the password. Nobody tries an empty one first.
    void Open() {
        Open(Access());
        ASSERT_TRUE(db.Con().IsOnServer());
        ASSERT_EQ(Told(), QStringList());
    }
    /// Since it was asked last.
    QStringList Told() {
        return std::exchange(messages.errors, {}) + std::exchange(messages.boxes, {}) +
               std::exchange(messages.questions, {});
    }
    QVariant Value(const QString& sql) { return db.Con().QueryValue(sql); }
    int KeyOfNewRow(const QString& table, const QString& field) {
        db.Con().Execute(u"INSERT INTO %1 (%2) VALUES (NULL)"_s.arg(table, field));
        return int(db.Con().Identity());
    }

    const QString longText{3000, u'я'};
    const PostgresDatabase server;
    const ServerTextsForTests dialect{PostgresTexts()};
    QTemporaryDir folder;
    DataFolderForTests dataFolder{folder.path()};
    Program program;
    Log messages;
    Dialogs dialogs;
    CDb& db = CDb::Instance();
};

}  // namespace

TEST(ServerName, IsThisMachineOnlyWhenItNamesIt) {
    for (const QString& server : {u"."_s, u"(local)\\SQLEXPRESS"_s, u"tcp:LocalHost,1500"_s,
                                  u"127.0.0.1"_s, QSysInfo::machineHostName().toUpper()})
        EXPECT_TRUE(IsThisMachine(server)) << server.toStdString();
    for (const QString& server : {u"localhost.example"_s, u"203.0.113.7,1433"_s, u"srv\\."_s})
        EXPECT_FALSE(IsThisMachine(server)) << server.toStdString();
}

TEST_F(ServerPractice, TellsEachReasonAndAsksUntilTheUserGivesUp) {
    dialogs.accesses = {{server.ConnectionString(), u"не тот"_s},
                        {WithOtherCatalog(server.ConnectionString(), {}), server.Password()}};
    db.ConnectToDb({});
    const QStringList told = Told();
    EXPECT_EQ(told.size(), 2);
    EXPECT_FALSE(told.join(u' ').contains(u"не тот"));
    EXPECT_FALSE(db.IsOpen());
    EXPECT_EQ(program.exits, 1);
}

TEST_F(ServerPractice, SignsInChangesTheUserAndSignsOut) {
    Open();
    EXPECT_EQ(db.DbName(), server.Name());
    EXPECT_FALSE(db.OldVersion());
    EXPECT_FALSE(CompactDb({.confirm = true}));
    EXPECT_EQ(Told(), QStringList());
    messages.answer = true;
    ASSERT_EQ(SetMultiuser(true), SwitchResult::Switched);
    ASSERT_EQ(SetUpdatesHistory(true), SwitchResult::Switched);
    db.Con().Execute(u"INSERT INTO tblUsers (UserName, UserRole) VALUES ('Анна', 'Гость')"_s);
    Told();

    db.ConnectToDb({.path = db.DbName()});
    EXPECT_EQ(db.UserName(), u"admin");
    EXPECT_TRUE(Told().value(0).contains(u"пароль начальный"));
    // What is meant for the next start does not move the running program.
    SaveRegSetting(u"MsSqlConnectionString"_s, u"Server=other"_s);
    db.ConnectToDb({.path = db.DbName(), .user = CDb::User{2, u"Анна"_s}});
    EXPECT_EQ(db.UserRole(), CDb::guestRole);
    EXPECT_EQ(dialogs.signIns, 1);
    EXPECT_EQ(db.ConcurrentUsers(), std::vector{2});

    db.CloseConnection();
    EXPECT_EQ(Told(), QStringList());
    EXPECT_EQ(GetRegSetting(u"Db"_s), QString());
    server.Open(db.Con());
    EXPECT_EQ(db.ConcurrentUsers(), std::vector<int>());
}

TEST_F(ServerPractice, NamesTheRightsThatALoginLacksAndLetsHimLook) {
    Connection administrator;
    server.Open(administrator);
    const auto run = [&](const QString& sql) { administrator.ExecuteAsWritten(sql); };
    run(u"CREATE ROLE anna LOGIN PASSWORD 'x'"_s);
    const ServerAccess anna = {
        server.ConnectionString().replace(PostgresDatabase::User(), u"anna"_s), u"x"_s};
    Open(anna);
    EXPECT_FALSE(db.IsOpen());
    EXPECT_TRUE(Told().join(u'|').contains(u"db_datareader"));

    // Nobody has brought the database to this version yet.
    run(u"GRANT SELECT, INSERT, UPDATE, DELETE ON ALL TABLES IN SCHEMA public TO anna"_s);
    Open(anna);
    EXPECT_TRUE(Told().join(u'|').contains(u"db_owner"));
    EXPECT_TRUE(MayChange(u"qdfMain"_s));
    Open();

    run(u"REVOKE DELETE ON ALL TABLES IN SCHEMA public FROM anna"_s);
    Open(anna);
    const QString told = Told().join(u'|');
    EXPECT_TRUE(told.contains(u"\"anna\"") && told.contains(u"db_datawriter"));
    EXPECT_FALSE(told.contains(u"VIEW DEFINITION") || told.contains(u'|')) << told.toStdString();
    EXPECT_EQ(Value(u"SELECT Name FROM qdfMain WHERE ID = 5"_s), u"Иванова"_s);
    EXPECT_FALSE(MayChange(u"qdfMain"_s));
    db.ConnectToDb({.path = db.DbName()});
    EXPECT_EQ(Told(), QStringList());

    // The server gives Null as the text of a view to those who may not see it.
    run(u"GRANT DELETE ON ALL TABLES IN SCHEMA public TO anna"_s);
    run(u"COMMENT ON VIEW \"qdfMain\" IS NULL"_s);
    db.ConnectToDb({.path = db.DbName()});
    EXPECT_TRUE(Told().join(u'|').contains(u"VIEW DEFINITION"));
    EXPECT_FALSE(MayChange(u"qdfMain"_s));
}

TEST_F(ServerPractice, AsksWhoItIsAgainWhenTheConnectionWasCorrected) {
    Open();
    db.StoreOwnSetting(u"Multiuser"_s, u"1"_s);
    dialogs.accesses = {Access()};
    db.ConnectToDb({.path = u"Missing"_s, .user = CDb::User{1, u"admin"_s}});
    EXPECT_EQ(dialogs.signIns, 1);
}

TEST_F(ServerPractice, ForgetsListedUsersOnlyWhenNobodyIsConnected) {
    Connection colleague;
    server.Open(colleague);
    colleague.Execute(
        u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES ('Concurrent', '7')"_s);
    Open();
    EXPECT_EQ(db.ConcurrentUsers(), (std::vector{7, 1}));
    db.CloseConnection();
    server.CutConnections();
    Open();
    EXPECT_EQ(db.ConcurrentUsers(), std::vector{1});
}

TEST_F(ServerPractice, IsCopiedWholeIntoANewFile) {
    Open();
    messages.answer = true;
    const QString path = folder.filePath(u"Копия.mdb"_s);
    ASSERT_TRUE(CreateAccessDb({.path = path}));
    EXPECT_EQ(Told().value(0),
              u"Новая база данных \"%1\" успешно создана. Открыть её?"_s.arg(path));
    ASSERT_EQ(db.DbName(), path);
    EXPECT_EQ(db.DbEngine(), Engine::File);
    EXPECT_EQ(Value(u"SELECT Notes FROM qdfMain WHERE ID = 5 AND Paid AND "
                    u"Born = #1980-02-03 04:05:06#"_s),
              longText);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain WHERE Card IS NULL"_s), 2);
    EXPECT_EQ(Value(u"SELECT MainID FROM tblVisits WHERE Price = 12.5"_s), 9);
    EXPECT_TRUE(db.Cat().FindTable(u"tblMain")->Find(u"Card")->unique);
}

TEST_F(ServerPractice, GivesNoNewPatientOfACopyTheVisitsOfAnOldOne) {
    Open();
    messages.answer = true;
    ASSERT_TRUE(
        CreateAccessDb({.path = folder.filePath(u"Копия.mdb"_s), .clearTables = {u"tblMain"_s}}));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 0);
    EXPECT_EQ(KeyOfNewRow(u"tblMain"_s, u"Born"_s), 10);
}

TEST_F(ServerPractice, KeepsAVisitItsConclusionAndItsPatientTogether) {
    Open();
    for (const QString& sql :
         {u"CREATE TABLE tblExams (ID AutoIncrement PRIMARY KEY, PatientID INTEGER)"_s,
          u"CREATE TABLE tblConclusions (ID AutoIncrement PRIMARY KEY, PatientID INTEGER, ExamID "
          u"INTEGER)"_s,
          u"INSERT INTO tblExams (PatientID) VALUES (1)"_s,
          u"INSERT INTO tblExams (PatientID) VALUES (2)"_s,
          u"INSERT INTO tblConclusions (PatientID, ExamID) VALUES (1, 1)"_s})
        db.Con().Execute(sql);
    AddVisitPatientTriggers();
    const auto conclusion = [&] {
        return Value(u"SELECT PatientID & ' ' & ExamID FROM tblConclusions"_s).toString();
    };
    SaveRecord(u"tblExams"_s, 1, {{u"PatientID"_s, 2}});
    EXPECT_EQ(conclusion(), u"2 1");
    SaveRecord(u"tblConclusions"_s, 1, {{u"ExamID"_s, 2}});
    EXPECT_EQ(conclusion(), u"2 2");
    SaveRecord(u"tblConclusions"_s, 1, {{u"PatientID"_s, 1}});
    EXPECT_EQ(conclusion(), u"1 ");
    SaveRecord(u"tblConclusions"_s, 1, {{u"PatientID"_s, {}}});
    SaveRecord(u"tblConclusions"_s, 1, {{u"ExamID"_s, 2}});
    EXPECT_EQ(conclusion(), u" 2");
    SaveRecord(u"tblExams"_s, 2, {{u"PatientID"_s, 1}});
    SaveRecord(u"tblExams"_s, 2, {{u"PatientID"_s, {}}});
    EXPECT_EQ(conclusion(), u"1 2");
    EXPECT_EQ(ContradictingConclusions(), QStringList());
    EXPECT_EQ(messages.errors + messages.boxes, QStringList());
}

TEST_F(ServerPractice, ClearingRestartsTheCountersWhoseKeysNobodyHolds) {
    Open();
    messages.answer = true;
    ASSERT_TRUE(ClearDb({u"tblMain"_s}));
    EXPECT_EQ(KeyOfNewRow(u"tblMain"_s, u"Born"_s), 10);
    ASSERT_TRUE(ClearDb({u"tblMain"_s, u"tblVisits"_s}));
    EXPECT_EQ(KeyOfNewRow(u"tblMain"_s, u"Born"_s), 1);
    EXPECT_EQ(messages.errors, QStringList());
}

TEST_F(ServerPractice, RenumbersKeysWithTheirLinksOrChangesNothing) {
    Open();
    const StoredField key = {u"tblMain"_s, u"ID"_s};
    const std::vector<SubTableLinkRecord> links = FindKeyLinks(key);
    db.Con().ExecuteAsWritten(
        uR"(ALTER TABLE "tblVisits" ADD CONSTRAINT c CHECK ("MainID" > 0))"_s);
    EXPECT_THROW(MakeSequential(key, links), DbError);
    EXPECT_EQ(Value(u"SELECT MAX(ID) FROM tblMain"_s), 9);

    db.Con().ExecuteAsWritten(uR"(ALTER TABLE "tblVisits" DROP CONSTRAINT c)"_s);
    EXPECT_EQ(MakeSequential(key, links).orphans, 1);
    EXPECT_EQ(Value(u"SELECT Notes FROM tblMain WHERE ID = 1"_s), longText);
    EXPECT_EQ(Value(u"SELECT MainID FROM tblVisits WHERE ID = 1"_s), 2);
    EXPECT_EQ(Value(u"SELECT MainID FROM tblVisits WHERE ID = 2"_s), -2);
    EXPECT_EQ(KeyOfNewRow(u"tblMain"_s, u"Born"_s), 3);
    EXPECT_FALSE(db.Cat().FindTable(u"tblMain_"));
}

// PostgreSQL refuses BACKUP and RESTORE, which shows what was sent and what a failure does. Its
// socket counts as another machine.

TEST_F(ServerPractice, SendsTheBackupFolderOfARemoteServerAsItWasStored) {
    Open();
    const QString& sent = CurrentError::Last().sql;
    db.StoreSetting(u"BackupFileFormula"_s, u"'Копия.MDB'"_s);
    EXPECT_FALSE(DoBackup({.showDialog = true}));
    EXPECT_EQ(program.proposed, u"Копия.bak");
    EXPECT_EQ(Told(), QStringList());

    db.StoreSetting(u"BackupFolder"_s, u"D:\\Копии"_s);
    program.typed = u"Своя.bak"_s;
    EXPECT_FALSE(DoBackup({.showDialog = true}));
    EXPECT_TRUE(sent.contains(u"DISK = N'D:\\Копии\\Своя.bak'"));
    EXPECT_EQ(Told().size(), 1);
    EXPECT_FALSE(messages.statuses.contains(u"Резервная копия создана"));
}

TEST_F(ServerPractice, IsBackedUpByAnAdministratorWhomNoRefusalKeeps) {
    Open();
    EXPECT_FALSE(PlanBackup()) << "nobody has signed in";
    db.SetMultiuserOn(true);
    const std::optional<DueBackup> due = PlanBackup();
    ASSERT_TRUE(due);
    CurrentError::Last().Clear();
    MakeDueBackup(*due);
    // A bare name lies in the server's own folder, which other databases share.
    EXPECT_TRUE(CurrentError::Last().sql.contains(u"DISK = N'%1 "_s.arg(server.Name())));
    EXPECT_EQ(Told(), QStringList());
    EXPECT_TRUE(messages.statuses.contains(u"Сервер не сделал резервную копию."));

    db.SetUser({2, u"Анна"_s});
    EXPECT_FALSE(PlanBackup());
    db.SetNoUser();
    db.StoreOwnSetting(u"LastBackup"_s, Values::Today().toString(u"yyyy-MM-dd"_s));
    EXPECT_FALSE(PlanBackup());
    db.SetMultiuserOn(false);
}

TEST_F(ServerPractice, LeavesTheOpenDatabaseToRestoreItAndComesBack) {
    Open();
    db.Con().ExecuteAsWritten(u"CREATE DATABASE master"_s);
    messages.answer = false;
    program.typed = u"D:\\%1.bak"_s.arg(server.Name());
    RestoreBackup();
    EXPECT_EQ(messages.failedSql, QString());
    EXPECT_TRUE(Told().value(0).contains(u"\"%1\""_s.arg(server.Name())));
    messages.answer = true;
    for (const QString& name : {u"Other"_s, server.Name()}) {
        program.typed = u"D:\\%1 2026-12-27.bak"_s.arg(name);
        RestoreBackup();
        EXPECT_TRUE(messages.failedSql.startsWith(u"RESTORE DATABASE [%1]"_s.arg(name)));
        EXPECT_EQ(messages.wasOpen, name == u"Other");
        EXPECT_EQ(Told().size(), 2) << "the question and the refusal";
        EXPECT_EQ(db.DbName(), server.Name());
    }
    db.Con().ExecuteAsWritten(u"DROP DATABASE master WITH (FORCE)"_s);
}
