/*
 * Checks how a practice database is turned into a replica set, how changes pass between master and
 * branch, and what each side may do afterwards. A test sets up the master through db, makes the
 * branch file from it, edits one or both sides and calls ExchangeChanges with the path of the
 * other side. The fixture's db is connected to one file at a time, so Open moves the test to the
 * other side, while InBranch edits the branch behind its back. Messages are collected in one log,
 * and MakeBranch empties its boxes, so box indices afterwards count from the first step that
 * follows.
 */
#include "db/replicas/replicas.h"

#include "data/presence.h"
#include "db/currenterror.h"
#include "db/formulas/fielddefaults.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/queries/typedquery.h"
#include "db/queries/viewquery.h"
#include "db/records/lookupadditions.h"
#include "db/records/saverecord.h"
#include "db/replicas/exchange.h"
#include "db/replicas/newreplica.h"
#include "db/schema/design/fielddeletion.h"
#include "db/schema/design/fieldsaving.h"
#include "db/schema/design/finding.h"
#include "db/settings/subtabledefinition.h"
#include "db/upkeep/backup.h"
#include "db/upkeep/folders.h"
#include "db/upkeep/newdatabase.h"
#include "db/upkeep/sequentialkeys.h"
#include "db/upkeep/visitpatients.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "util/files/paths.h"

#include <QDir>
#include <QFileInfo>

using namespace Qt::StringLiterals;
using Replica::Direction;

namespace {

/// The practice with three patients, which is about to open a branch.
struct Replicas : Practice {
    // The patients get the IDs 1, 2 and 3 in this order. The tests address them by those numbers,
    // so a new patient belongs at the end.
    Replicas() {
        for (const QString& values :
             {u"'Иванов', 'Ржев'"_s, u"'Петров', 'Тверь'"_s, u"'Сидоров', 'Клин'"_s})
            db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES (%1)"_s.arg(values));
        Set(u"DbVersion"_s, u"1000"_s);
        messages.answer = true;
    }
    // The body of this destructor runs before messages, dataFolder and the base class are
    // destroyed, so whatever closing the connection reports still finds the log and the folder in
    // place.
    ~Replicas() override { db.CloseConnection(); }

    // The path and the backup flag are set here whatever the caller passes; a test that needs
    // another path or a backup calls MakeReplica itself. ASSERT_TRUE leaves just this helper, so
    // after a failure the test body still runs on. Boxes are cleared but errors are kept, which
    // lets a test check at its end that there were none at all.
    void MakeBranch(NewReplica replica = {}) {
        replica.path = branch;
        replica.backup = false;
        ASSERT_TRUE(MakeReplica(replica)) << messages.errors.join(u'\n').toStdString();
        messages.boxes.clear();
    }
    /// Runs a statement in the branch's file, as another program would.
    QVariant InBranch(const QString& sql) const {
        // A connection of its own leaves db where it is. The statement has to start with SELECT in
        // capitals to give back a value; anything else is executed, and for an INSERT the result
        // is the number of rows.
        Connection other;
        other.Open(branch);
        return sql.startsWith(u"SELECT") ? other.QueryValue(sql) : other.Execute(sql);
    }
    // Whatever goes through db afterwards, db.Con() included, works on this file until the next
    // call.
    void Open(const QString& file) { db.ConnectToDb({.path = file}); }

    const QString branch = folder.filePath(u"Филиал.mdb"_s);
    DataFolderForTests dataFolder{folder.path()};
    MessageLog messages;
};

}  // namespace

// The filter names its field by the caption stored above, and its value lists two towns separated
// by a semicolon. Patients 1 and 3 match and patient 2 from Тверь stays behind, so the branch gets
// two rows.
TEST_F(Replicas, APartialOneTakesTheRowsOfItsFilters) {
    Set(u"1.qdfMain.GridColWidth"_s, u"ID=430 Name=500 MainID=3000"_s);
    Set(u"tblMain.City.Caption"_s, u"Город"_s);
    MakeBranch({.partial = true, .filters = {{u"tblMain"_s, u"Город"_s, u"="_s, u"Ржев;Клин"_s}}});
    EXPECT_EQ(InBranch(u"SELECT COUNT(*) FROM tblMain"_s), 2);
    EXPECT_EQ(ReplicaTypeText(), u"Основная реплика");
    // Making the replica also changes the master's settings: the width of ID grows from 430 to
    // 1260, while Name at 500 and MainID at 3000 stay as they were.
    EXPECT_EQ(Stored(u"1.qdfMain.GridColWidth"_s), u"ID=1260 Name=500 MainID=3000");
    Open(branch);
    EXPECT_EQ(ReplicaTypeText(), u"Частичная реплика");
    EXPECT_EQ(db.GetTableCaption(u"tblReplicaConflicts"_s), u"Конфликты репликации");
}

// The town list has no filter of its own, so the partial branch has the table but none of its
// rows. The same entry that adds to the list in the master must add nothing there.
TEST_F(Replicas, APartialOneAddsNothingToAListThatItLacks) {
    db.Con().Execute(u"CREATE TABLE tblCities (ID AutoIncrement, City TEXT(50) UNIQUE)"_s);
    db.Con().Execute(u"INSERT INTO tblCities (City) VALUES ('Тверь')"_s);
    Set(u"tblMain.City.LookupsTable"_s, u"tblCities"_s);
    Set(u"tblMain.City.AddIntoList"_s, u"1"_s);
    MakeBranch({.partial = true, .filters = {{u"tblMain"_s, u"City"_s, u"="_s, u"Ржев"_s}}});
    const auto enter = [&](const QString& city) {
        AddIntoLookupList(
            {.table = u"tblMain"_s, .fields = {{.field = u"City"_s, .newValue = city}}},
            TableSettings(u"tblMain"_s));
        return Value(u"SELECT COUNT(*) FROM tblCities"_s);
    };
    // Тверь is in the master's list already, and Клин makes two.
    EXPECT_EQ(enter(u"Клин"_s), 2);
    Open(branch);
    // City is UNIQUE in the list and the master has Тверь, so a second row for it made here would
    // clash with that one at an exchange. The count stays 0.
    EXPECT_EQ(enter(u"Тверь"_s), 0);
}

TEST_F(Replicas, NoneIsMadeWhereItWouldDoHarm) {
    // A refusal means four things together: a false result, exactly one message, a database that
    // is still no replica, and no file at the branch's path. The boxes are cleared first because
    // the count would otherwise include those of earlier attempts.
    const auto isRefused = [&](const NewReplica& replica) {
        messages.boxes.clear();
        return !MakeReplica(replica) && messages.boxes.size() == 1 &&
               GetRelicaType() == ReplicaType::None && !QFileInfo::exists(branch);
    };
    // These are the database itself and two files that belong to it while it is in use; a replica
    // written to one of them would replace it.
    for (const QString& own : {path, Presence::FileOf(path), DbFile::JournalOf(path)})
        EXPECT_TRUE(isRefused({.path = own})) << own.toStdString();
    // The filter names a table but no field, sign or value, so it selects nothing definite.
    EXPECT_TRUE(
        isRefused({.path = branch, .partial = true, .filters = {{u"qdfMain"_s, {}, {}, {}}}}));
    {
        // A second connection to the database is enough for a refusal. The block ends its life, so
        // that the next refusal can't be due to it.
        Connection other;
        other.Open(path);
        EXPECT_TRUE(isRefused({.path = branch}));
    }
    // This user is set without a role. Both making a replica and exchanging are refused, the
    // latter even before there is any replica.
    db.SetUser({.id = 4, .name = u"Вера"_s});
    EXPECT_TRUE(isRefused({.path = branch}));
    EXPECT_FALSE(ExchangeChanges(path, Direction::Both));
}

TEST_F(Replicas, AFirstOneThatFailsLeavesAPlainDatabase) {
    Set(u"1.qdfMain.GridColWidth"_s, u"ID=430 Name=500"_s);
    // Table names and settings are put into one text because the conversion touches both. The
    // width of ID, for example, would be 1260 instead of 430 if the settings were not put back.
    const auto contents = [&] {
        QString all;
        for (const CatalogueTable& table : db.Cat().Tables())
            all += table.name + u' ';
        for (const auto& [name, value] : db.Settings())
            all += name + u'=' + value + u' ';
        return all;
    };
    const QString before = contents();
    // It fails as late as on a full disk: somebody works with the file that it would replace.
    DbFile::Create(branch);
    Connection other;
    other.Open(branch);
    EXPECT_FALSE(MakeReplica({.path = branch, .backup = false}));
    EXPECT_EQ(GetRelicaType(), ReplicaType::None);
    EXPECT_EQ(contents().toStdString(), before.toStdString());
    EXPECT_EQ(messages.errors.size(), 1);
}

TEST_F(Replicas, AnExchangeTellsOfConflictsAndOnlyAdministratorsReadThem) {
    MakeBranch();
    InBranch(u"UPDATE tblMain SET City = 'Торжок' WHERE ID = 1"_s);
    InBranch(u"INSERT INTO tblSettings VALUES ('1.KeepPoz', '1')"_s);
    db.Con().Execute(u"UPDATE tblMain SET City = 'Старица' WHERE ID = 1"_s);
    // The setting is read once before the exchange, so a value remembered from then would show up
    // as a failure below.
    ASSERT_FALSE(db.KeepPoz());
    ASSERT_TRUE(ExchangeChanges(branch, Direction::Both));
    // Both sides changed the town of patient 1, which makes one conflict. The value() of a list
    // gives an empty text for a missing index, so a missing box fails the check instead of ending
    // the program.
    EXPECT_TRUE(messages.boxes.value(0).contains(u"Конфликтов: 1."));
    EXPECT_TRUE(db.KeepPoz());

    const QString table = u"tblReplicaConflicts"_s;
    // Counts what the current user gets to see through the view, not what the table holds: the
    // conflict stays in the table while the second user sees 0 rows.
    const auto shown = [&] {
        return Value(u"SELECT COUNT(*) FROM (%1) AS Shown"_s.arg(ViewQuery{.table = table}.Sql()));
    };
    EXPECT_EQ(shown(), 1);
    db.SetUser({.id = 4, .name = u"Вера"_s});
    EXPECT_EQ(shown(), 0);
    EXPECT_FALSE(MayDelete(table));
    // The query is declared for tblMain but reads the conflicts, so the check has to look at the
    // tables in the SQL and not just at the declared one.
    EXPECT_THROW(TypedQuery::For(u"tblMain"_s, u"SELECT LostValue FROM "_s + table), DbError);
}

// Visit 70 was there before the branch was made, and visit 72 belongs to a patient who still
// exists. Just visit 71 was added to a patient whom the other side deleted, so it is the one ID at
// the end of the second box.
TEST_F(Replicas, AVisitAddedToAPatientDeletedElsewhereIsToldOnce) {
    db.Con().Execute(u"INSERT INTO tblVisits (ID, MainID) VALUES (70, 1)"_s);
    MakeBranch();
    InBranch(u"INSERT INTO tblVisits (ID, MainID) VALUES (71, 1)"_s);
    InBranch(u"INSERT INTO tblVisits (ID, MainID) VALUES (72, 2)"_s);
    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 1"_s);
    ASSERT_TRUE(ExchangeChanges(branch, Direction::Both));
    EXPECT_TRUE(messages.boxes.value(1).endsWith(u"ID: 71"))
        << messages.boxes.join(u'\n').toStdString();
    messages.boxes.clear();
    ASSERT_TRUE(ExchangeChanges(branch, Direction::Both));
    // The one box left is the report of the exchange; the lost visit is not told again.
    EXPECT_EQ(messages.boxes.size(), 1);
}

// The master moves exam 7 from patient 1 to patient 2 while the branch edits conclusion 8 of that
// exam twice. The exchange must point out the disagreement: the message gives the patient of the
// conclusion first and the patient of the exam in brackets.
TEST_F(Replicas, AConclusionWrittenWhileItsVisitGotAnotherPatientIsTold) {
    db.Con().Execute(u"CREATE TABLE tblExams (ID AutoIncrement, PatientID INTEGER)"_s);
    db.Con().Execute(
        u"CREATE TABLE tblConclusions (ID AutoIncrement, PatientID INTEGER, ExamID INTEGER, Advice "
        u"TEXT(50))"_s);
    db.Con().Execute(u"INSERT INTO tblExams (ID, PatientID) VALUES (7, 1)"_s);
    db.Con().Execute(u"INSERT INTO tblConclusions (ID, PatientID, ExamID) VALUES (8, 1, 7)"_s);
    AddVisitPatientTriggers();
    MakeBranch();
    SaveRecord(u"tblExams"_s, 7, {{u"PatientID"_s, 2}});
    for (const QString& advice : {u"Покой"_s, u"Покой и тепло"_s})
        InBranch(u"UPDATE tblConclusions SET Advice = '%1' WHERE ID = 8"_s.arg(advice));
    ASSERT_TRUE(ExchangeChanges(branch, Direction::Both));
    EXPECT_TRUE(messages.boxes.value(1).contains(u"Иванов (осмотр: Петров)"))
        << messages.boxes.join(u'\n').toStdString();
}

// One link table exists before the branch is made and the other is defined in the master
// afterwards, so it has to travel with the exchange. An insertion of one row into each shows that
// the branch has both tables and can write to them.
TEST_F(Replicas, TheFirstLinkCanBeMadeInABranch) {
    const auto linkTo = [](const QString& table) {
        return SubTableDefinition::ToText({{.table = table,
                                            .isManyToMany = true,
                                            .boundField = u"ID"_s,
                                            .mainTableField = u"ID"_s}});
    };
    ASSERT_TRUE(db.UpdateSubTables(0, u"qdfMain"_s, linkTo(u"tblVisits"_s)));
    MakeBranch();
    ASSERT_TRUE(db.UpdateSubTables(0, u"tblVisits"_s, linkTo(u"tblUsers"_s)));
    ASSERT_TRUE(ExchangeChanges(branch, Direction::Both));
    for (const QString& links : {u"tblMain_tblVisits"_s, u"tblVisits_tblUsers"_s})
        EXPECT_EQ(InBranch(u"INSERT INTO %1 VALUES (1, 1)"_s.arg(links)), 1);
}

TEST_F(Replicas, TheBackupMadeBeforeTheConversionOutlivesTheNextOne) {
    // MakeReplica is called directly because MakeBranch turns the backup off.
    ASSERT_TRUE(MakeReplica({.path = branch}));
    ASSERT_TRUE(DoBackup());
    QList<ReplicaType> types;
    for (const QFileInfo& file : QDir(GetBackupFolder()).entryInfoList({u"*.mdb"_s})) {
        Connection backup;
        backup.Open(file.filePath());
        types += Replica::StateOf(backup).type;
    }
    // The backup made before the conversion is the one file without a replica type, since DoBackup
    // copied a database that was a master by then. A count of 0 would mean that the later backup
    // had replaced the earlier one.
    EXPECT_EQ(types.count(ReplicaType::None), 1);
}

// The role comes from the other side while user 2 is signed in. IsGuest must follow it without a
// new sign-in, and the administrator is now user 3, as user 2 no longer counts as one.
TEST_F(Replicas, AReceivedRoleHoldsAtOnce) {
    Set(u"Multiuser"_s, u"1"_s);
    db.SetUser({.id = 2, .name = u"Анна"_s, .role = CDb::administratorRole.toString()});
    MakeBranch();
    InBranch(u"UPDATE tblUsers SET UserRole = 'Гость' WHERE ID = 2"_s);
    ASSERT_TRUE(ExchangeChanges(branch, Direction::Both));
    EXPECT_TRUE(IsGuest());
    EXPECT_EQ(db.AdminUserID(), 3);
}

TEST_F(Replicas, SigningInAndOutLeavesNothingToSend) {
    for (const QString& column :
         {u"UserPassword TEXT(255)"_s, u"LastLoginTime DATETIME"_s, u"LastLogoutTime DATETIME"_s})
        db.Con().Execute(u"ALTER TABLE tblUsers ADD COLUMN "_s + column);
    db.Con().Execute(u"UPDATE tblUsers SET UserPassword = 'старый'"_s);
    MakeBranch();
    InBranch(u"UPDATE tblUsers SET UserPassword = 'новый' WHERE ID = 2"_s);
    RecordSignIn(CheckPassword(2, u"старый"_s).value());
    RecordSignOut(2);
    // Shows that both times were really written, and for user 2 alone: a comparison with Null is
    // not true, so users who never signed in are not counted.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblUsers WHERE LastLoginTime <= LastLogoutTime"_s), 1);
    ASSERT_TRUE(ExchangeChanges(branch, Direction::Both));
    EXPECT_TRUE(CheckPassword(2, u"новый"_s));
    // The branch changed the password in the same row of tblUsers. Had the login times counted as
    // an edit of that row, the two sides would be in conflict here.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblReplicaConflicts"_s), 0);
}

TEST_F(Replicas, AReadOnlyOneOpensQuietlyRefusesEditsAndReceives) {
    MakeBranch({.readOnly = true});
    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 3"_s);
    Open(branch);
    EXPECT_FALSE(MayChange(u"qdfMain"_s));
    EXPECT_FALSE(db.DeleteAllRecords(u"tblMain"_s).succeeded);
    EXPECT_EQ(CurrentError::Last().description,
              u"Удаление запрещено: эта база данных открыта только для чтения");
    EXPECT_FALSE(db.UpdateDbSetting(u"1.KeepPoz"_s, u"1"_s));
    // Checked before the exchange, which adds a box of its own: refusals on a read-only replica
    // leave their text in CurrentError and open no box.
    EXPECT_EQ(messages.boxes, QStringList());
    // Receiving is still allowed, and the deletion made in the master brings the patients from 3
    // down to 2.
    EXPECT_TRUE(ExchangeChanges(path, Direction::Receive));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 2);
    // Closed here and not just in the destructor, so that an error while closing would be seen by
    // the next check.
    db.CloseConnection();
    EXPECT_EQ(messages.errors, QStringList());
}

TEST_F(Replicas, FieldsAreAddedInTheMasterAndKeysRenumberedNowhere) {
    MakeBranch();
    const FieldDesign field{.table = u"tblVisits"_s,
                            .name = u"Room"_s,
                            .type = u"Текстовый"_s,
                            .properties = {.caption = u"Кабинет"_s}};
    // Renumbering is refused even in the master, because the other members of the set know the
    // rows by their keys.
    EXPECT_THROW(MakeSequential({u"tblMain"_s, u"ID"_s}, {}), DesignError);
    Open(branch);
    EXPECT_THROW(SaveField(field), DesignError);
    Open(path);
    SaveField(field);
    Open(branch);
    ASSERT_TRUE(ExchangeChanges(path, Direction::Both));
    // No visit has a room, so the count is 0; what matters is that the query runs, which it can't
    // without the new column.
    EXPECT_EQ(Value(u"SELECT COUNT(Room) FROM tblVisits"_s), 0);
    EXPECT_EQ(messages.errors, QStringList());
}

// Adding, renaming and deleting fields rewrites the master's table. None of that may count as an
// edit of the rows, or it would compete with the towns that the branch changed and has not sent
// yet.
TEST_F(Replicas, WorkOnFieldsOverwritesNoUnsentEdit) {
    db.Con().Execute(u"UPDATE tblMain SET Name = '' WHERE ID > 1"_s);
    MakeBranch();
    InBranch(u"UPDATE tblMain SET City = 'Торжок'"_s);
    for (const QString& type : {u"Текстовый"_s, u"Да/Нет"_s, u"Числовой"_s}) {
        FieldDesign field = ProposeField(u"qdfMain"_s);
        field.type = type;
        SaveField(field);
    }
    FieldDesign name = LoadField(u"qdfMain"_s, u"Name"_s);
    name.name = u"Surname"_s;
    name.properties.caption = u"Фамилия"_s;
    name.properties.required = true;
    // Patients 2 and 3 both have an empty name, and two equal empty texts could not stand under a
    // unique index.
    name.properties.unique = FieldProperties::Uniqueness::Index;
    SaveField(name);
    DeleteField(u"qdfMain"_s, u"Born"_s);
    ASSERT_TRUE(ExchangeChanges(branch, Direction::Both));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain WHERE City = 'Торжок'"_s), 3);

    // Empty names are Null while they are unique, and empty texts again afterwards.
    InBranch(u"UPDATE tblMain SET City = 'Бежецк'"_s);
    name = LoadField(u"qdfMain"_s, u"Surname"_s);
    name.properties.unique = FieldProperties::Uniqueness::None;
    SaveField(name);
    ASSERT_TRUE(ExchangeChanges(branch, Direction::Both));
    // COUNT(Surname) skips Null, so 3 rows in the branch mean that the two empty names came back
    // there as texts too.
    for (const QVariant& rows :
         {Value(u"SELECT COUNT(*) FROM tblMain WHERE City = 'Бежецк'"_s),
          InBranch(u"SELECT COUNT(Surname) FROM tblMain WHERE City = 'Бежецк'"_s)})
        EXPECT_EQ(rows, 3);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblReplicaConflicts WHERE TableName = 'tblMain'"_s), 0);
}

TEST_F(Replicas, ANewDatabaseIsNoMemberOfTheSet) {
    MakeBranch({.readOnly = true});
    for (const bool rebuilt : {false, true}) {
        // CreateAccessDb leaves db connected to the new file, so each pass has to go back to the
        // branch. The flag is part of the file name, which keeps the two copies apart.
        Open(branch);
        const QString copy = folder.filePath(u"Новая%1.mdb"_s.arg(rebuilt));
        ASSERT_TRUE(CreateAccessDb(
            {.path = copy, .clearTables = {u"tblMain"_s}, .recreateStructure = rebuilt}))
            << messages.errors.join(u'\n').toStdString();
        ASSERT_EQ(db.DbName(), copy);
        EXPECT_EQ(db.ReplicaType(), ReplicaType::None);
        db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Первый')"_s);
        // The source is a read-only branch, yet the copy accepts a row and numbers it from 1.
        EXPECT_EQ(db.Con().Identity(), 1);
    }
}

// Keys in a replica set don't grow with time, so neither the first administrator nor the last
// visit may be found by comparing IDs.
TEST_F(Replicas, RandomKeysAreNotTakenForAnOrder) {
    db.Con().Execute(u"ALTER TABLE tblUsers ADD COLUMN AddTime DATETIME"_s);
    db.Con().Execute(u"DELETE FROM tblUsers"_s);
    MakeBranch();
    for (const QString& values : {u"1900000000, #2020-01-01#"_s, u"70000, #2024-01-01#"_s})
        db.Con().Execute(
            u"INSERT INTO tblUsers (ID, AddTime, UserRole) VALUES (%1, 'Администратор')"_s.arg(
                values));
    Set(u"1900000000.qdfMain.GridColOrder"_s, u"City Name"_s);
    // The asking user has no such setting and gets the one of the administrator added first, in
    // 2020, although that ID is the larger. Going by the smallest ID would lead to 70000, who has
    // none.
    EXPECT_EQ(db.GetDbSetting(u"1234567890.qdfMain.GridColOrder"_s), u"City Name");

    Set(u"tblVisits.MainID.DefaultValue"_s, u"Предыдущее плюс один"_s);
    for (const QString& values : {u"900000, 1"_s, u"50000, 2"_s})
        db.Con().Execute(u"INSERT INTO tblVisits (ID, MainID) VALUES (%1)"_s.arg(values));
    // The visit entered last has the smaller ID, 50000, and MainID 2, so the default is 2 + 1 = 3.
    // Taking the highest ID, 900000, would give 1 + 1 = 2.
    EXPECT_EQ(GetDefaultValue(u"tblVisits"_s, u"MainID"_s), u"3");
}
