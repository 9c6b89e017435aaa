/*
 * Checks saving one record through a table or view, together with what a save brings along:
 * history rows, defaults, triggers, new lookup entries and renamed or opened files. Save calls
 * SaveRecord on qdfMain and keeps its result in saved; Column, Log and History then read the
 * database back as text, while Shell and MessageLog catch what would reach the user. A caller with
 * a transaction of its own uses WriteRecord, commits, and only then calls FinishFollowUp.
 */
#include "db/currenterror.h"
#include "db/messagelog.h"
#include "db/passwords.h"
#include "db/practice.h"
#include "db/records/saverecord.h"
#include "db/rows/formstate.h"
#include "util/values/adotype.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace {

/// Two patients, saved through their view with the history on.
struct Saves : Practice {
    // Notes the files to open and the copied text instead of acting on them.
    struct Shell : FakeHost {
        void OpenFileInShell(const QString& path, const QString&) override { opened += path; }
        void CopyToClipboard(const QString& text) override { clipboard = text; }
        QStringList opened;
        QString clipboard;
    };

    Saves() {
        for (const QString& sql : {
                 u"CREATE TABLE tblUpdatesHistory (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY "
                 u"KEY, UpdateTime DATETIME, TableName TEXT(255) WITH COMP NOT NULL DEFAULT \"\", "
                 u"FieldName TEXT(255) WITH COMP NOT NULL DEFAULT \"\", OldValue TEXT(255) WITH "
                 u"COMP NOT NULL DEFAULT \"\", NewValue TEXT(255) WITH COMP NOT NULL DEFAULT \"\", "
                 u"KeyFieldID INTEGER, UserID INTEGER)"_s,
                 u"CREATE TABLE tblLog (Entry LONGTEXT WITH COMP)"_s,
                 u"ALTER TABLE tblMain ADD COLUMN Notes LONGTEXT WITH COMP"_s,
                 u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s,
                 u"INSERT INTO tblMain (Name, City, Born) VALUES ('Анна', 'Ржев', #1990-03-05#)"_s,
                 u"INSERT INTO tblMain (Name) VALUES ('Борис')"_s,
             })
            db.Con().Execute(sql);
        // User 3 is the second number in the lines that History returns.
        db.SetUpdatesHistoryOn(true);
        db.SetUser({.id = 3, .role = CDb::administratorRole.toString()});
    }
    ~Saves() override { db.SetUpdatesHistoryOn(false); }

    /// Saves the first patient or a new one. The reason of a failure is in the current error.
    bool Save(const FieldValues& values, bool isNew = false) {
        // A null key asks for a new record. When SaveRecord throws, the assignment is not reached
        // and saved keeps the result of the save before.
        return Step([&] { saved = SaveRecord(u"qdfMain"_s, isNew ? QVariant() : 1, values); });
    }
    void Run(const QStringList& statements) {
        for (const QString& sql : statements)
            db.Con().Execute(sql);
    }

    struct Trigger {
        QString when;
        QString field;
        QString sql;
        QString operation = u"SQL"_s;
        bool turnOn = true;
    };
    // Replaces the triggers of the table with the given ones, stored as XML in its Triggers
    // setting. An empty list removes them.
    void SetTriggers(const std::vector<Trigger>& triggers, const QString& table = u"qdfMain"_s) {
        Recordset rows;
        // The order of these names fixes the field numbers 0 to 4 used below.
        for (const QString& name : u"TurnOn When Field OperationType Sql"_s.split(u' '))
            rows.AppendField(name, name == u"TurnOn" ? Ado::Boolean : Ado::VarChar);
        rows.Open();
        for (const Trigger& trigger : triggers) {
            rows.AddNew();
            rows.Fields(0).SetValue(trigger.turnOn);
            rows.Fields(1).SetValue(trigger.when);
            rows.Fields(2).SetValue(trigger.field);
            rows.Fields(3).SetValue(trigger.operation);
            rows.Fields(4).SetValue(trigger.sql);
            rows.Update();
        }
        db.StoreSetting(table + u".Triggers"_s, RecordsetToXml(&rows, {.recordTag = u"Trigger"_s,
                                                                       .withDeclaration = true}));
    }

    // Joins the first field of each row with line breaks. Null comes out as empty text, and the
    // order is whatever the statement gives.
    QString Column(const QString& sql) {
        Recordset rows;
        rows.Open(sql, db.Con());
        QStringList values;
        for (; !rows.Eof(); rows.MoveNext())
            values += rows.Fields(0).Value().toString();
        return values.join(u'\n');
    }
    QString Log() { return Column(u"SELECT Entry FROM tblLog"_s); }
    // One line for each change: table.field, key, user, then old > new. "tblMain.Born 1 3:
    // 05.03.1990 > " says that user 3 emptied Born of patient 1.
    QString History() {
        return Column(
            u"SELECT TableName & '.' & FieldName & ' ' & KeyFieldID & ' ' & UserID & ': ' & "
            u"OldValue & ' > ' & NewValue FROM tblUpdatesHistory ORDER BY ID"_s);
    }

    SaveResult saved;
    Shell shell;
    MessageLog told;
};

}  // namespace

TEST_F(Saves, WriteWhatChangedIntoTheHistory) {
    // A change of case alone counts as a change, while the unchanged City leaves no row.
    EXPECT_TRUE(Save({{u"Name"_s, u"анна"_s}, {u"City"_s, u"Ржев"_s}, {u"Born"_s, QVariant()}}));
    // NewValue holds 255 characters, so the history keeps that much of the 300.
    EXPECT_TRUE(Save({{u"Notes"_s, QString(300, u'Ж')}, {u"Paid"_s, true}}));
    EXPECT_EQ(History(),
              u"tblMain.Born 1 3: 05.03.1990 > \ntblMain.Name 1 3: Анна > анна\n"
              u"tblMain.Paid 1 3: False > True\ntblMain.Notes 1 3:  > "_s +
                  QString(255, u'Ж'));
}

TEST_F(Saves, WriteOneRowForANewRecord) {
    EXPECT_TRUE(Save({{u"Name"_s, u"Д'Артаньян"_s}, {u"Paid"_s, true}}, true));
    // A new record gets a single row with its key, however many fields were filled.
    EXPECT_EQ(History(), u"tblMain.ID 3 3: <new> > 3");
    db.SetUpdatesHistoryOn(false);
    EXPECT_TRUE(Save({{u"Name"_s, u"Вера"_s}}));
    EXPECT_EQ(History(), u"tblMain.ID 3 3: <new> > 3");
}

TEST_F(Saves, WriteTheBaseTableOfAViewThatIsNotUpdatable) {
    // The view joins two tables, renames Price to Cost and computes a column. Changes must reach
    // tblVisits alone, with Cost written to Price.
    Run(
        {u"CREATE VIEW qdfVisits AS SELECT tblVisits.MainID, tblVisits.ID, Price AS Cost, "
         u"tblMain.Name, (SELECT COUNT(*) FROM tblUsers) AS UsersCalc FROM tblVisits LEFT JOIN "
         u"tblMain ON tblVisits.MainID = tblMain.ID"_s,
         u"INSERT INTO tblVisits (MainID, Price, Notes) VALUES (2, 5, 'stays')"_s,
         u"INSERT INTO tblVisits (MainID, Price) VALUES (1, 6)"_s});
    const QString view = u"qdfVisits"_s;
    EXPECT_EQ(SaveRecord(view, 1, {{u"Cost"_s, u"7"_s}, {u"MainID"_s, 1}}).key, 1);
    // An empty text for a number is stored as Null, hence the bare "2 " in the last line of the
    // column.
    EXPECT_EQ(SaveRecord(view, {}, {{u"MainID"_s, 2}, {u"Cost"_s, u""_s}}).key, 3);
    // Name belongs to the joined table, UsersCalc is computed, and Notes is in tblVisits but not
    // in the view. Each refusal covers the whole save: the Cost of 9 sent along is not written
    // either.
    for (const QString& field : {u"Name"_s, u"UsersCalc"_s, u"Notes"_s})
        EXPECT_THROW(SaveRecord(view, 1, {{u"Cost"_s, 9}, {field, u"1"_s}}), DbError);
    EXPECT_EQ(Column(u"SELECT MainID & ' ' & Price & Notes FROM tblVisits"_s),
              u"1 7stays\n1 6\n2 ");
    EXPECT_EQ(Column(u"SELECT Name FROM tblMain"_s), u"Анна\nБорис");
    // The history names the base table but keeps the field name of the view, Cost.
    EXPECT_EQ(
        History(),
        u"tblVisits.MainID 1 3: 2 > 1\ntblVisits.Cost 1 3: 5 > 7\ntblVisits.ID 3 3: <new> > 3");
}

TEST_F(Saves, NeedAKeyThatMeetsExactlyOneRecord) {
    Run({u"CREATE TABLE tblCodes (Code TEXT(9), Title TEXT(50))"_s,
         u"INSERT INTO tblCodes VALUES ('A', 'one')"_s,
         u"INSERT INTO tblCodes VALUES ('A', 'two')"_s});
    const QString table = u"tblCodes"_s;
    SetTriggers({{u"WhenUpdate"_s, {}, u"INSERT INTO tblLog VALUES (<Code> & <Title>)"_s}}, table);
    // "A" meets two rows and "Z" none. Both saves are refused before anything is written, so the
    // trigger logs only the later change of J'0.
    EXPECT_THROW(SaveRecord(table, u"A"_s, {{u"Title"_s, u"both"_s}}), DbError);
    EXPECT_THROW(SaveRecord(table, u"Z"_s, {{u"Title"_s, u"none"_s}}), DbError);
    const QVariant key = SaveRecord(table, {}, {{u"Code"_s, u"J'0"_s}}).key;
    EXPECT_EQ(key, u"J'0"_s);
    SaveRecord(table, key, {{u"Title"_s, u"three"_s}});
    EXPECT_EQ(Column(u"SELECT Title FROM tblCodes"_s), u"one\ntwo\nthree");
    EXPECT_EQ(Log(), u"J'0three");
    // KeyFieldID is a number and cannot hold J'0, so it stays empty and the key of the changed row
    // goes in front of the new value.
    EXPECT_EQ(History(), u"tblCodes.Code  3: <new> > J'0\ntblCodes.Title  3:  > (Code=J'0) three");
}

TEST_F(Saves, GiveANewRecordItsDefaults) {
    // With neither values nor defaults the save succeeds without adding a row, and the next new
    // record still gets key 3.
    EXPECT_TRUE(Save({}, true));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 2) << "there was nothing to write";
    Set(u"tblMain.City.DefaultValue"_s, u"Ржев"_s);
    Set(u"tblMain.Name.DefaultValue"_s, u"Аноним"_s);
    // The formula sees the finished record, with the given Name and the default City: Вера and
    // Ржев give ВераРжев.
    Set(u"tblMain.Notes.DefaultValue"_s, u"Формула: [Name] & [City]"_s);
    EXPECT_TRUE(Save({{u"Name"_s, u"Вера"_s}}, true));
    EXPECT_EQ(saved.key, 3);
    EXPECT_EQ(Value(u"SELECT Notes FROM tblMain WHERE ID = 3"_s), u"ВераРжев"_s);

    // A field that the user has emptied stays empty.
    EXPECT_TRUE(Save({{u"City"_s, {}}}, true));
    EXPECT_EQ(Value(u"SELECT Name & City FROM tblMain WHERE ID = 4"_s), u"Аноним"_s);
}

TEST_F(Saves, StorePicturesAndKeepThemOutOfTheHistory) {
    Run({u"ALTER TABLE tblMain ADD COLUMN Photo LONGBINARY"_s});
    // The length is given because the data starts with a zero byte, at which a plain C string
    // would end. The quote and the byte 0xff show that the value is not handled as SQL text.
    const QByteArray photo("\0\1'\xff", 4);
    EXPECT_TRUE(Save({{u"Photo"_s, photo}}));
    EXPECT_EQ(Value(u"SELECT Photo FROM tblMain WHERE ID = 1"_s), photo);
    EXPECT_EQ(History(), QString());
}

TEST_F(Saves, ShowNoSecretInTheHistoryOrInReports) {
    Run({u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255)"_s});
    Set(u"tblMain.City.Confidential"_s, u"1"_s);
    // Putting the text of City into the numeric MainID makes the trigger fail, so that there is a
    // report that could contain the value.
    SetTriggers({{u"WhenUpdate"_s, {}, u"INSERT INTO tblVisits (MainID) VALUES (<City>)"_s}});
    EXPECT_TRUE(Save({{u"City"_s, u"тайна"_s}}));
    ASSERT_EQ(told.boxes.size(), 1);
    // Eleven times five letters make 55, and this save fails as a whole. Its error and statement
    // are searched for the value as well.
    EXPECT_FALSE(Save({{u"City"_s, u"тайна"_s.repeated(11)}}));
    const CurrentError error = CurrentError::Last();
    EXPECT_FALSE(
        (told.boxes[0] + shell.clipboard + error.description + error.sql).contains(u"тайна"));

    SaveRecord(u"tblUsers"_s, 2, {{u"UserPassword"_s, u"тайна"_s}});
    // The password is stored in a form that PasswordMatches can check, not as it was typed.
    const QString stored = Value(u"SELECT UserPassword FROM tblUsers WHERE ID = 2"_s).toString();
    EXPECT_TRUE(IsStoredPassword(stored) && PasswordMatches(u"тайна"_s, stored));
    // The password is masked without a Confidential setting of its own. Its empty old value gets
    // the same five stars as the others, so the mask does not tell that there was none.
    EXPECT_EQ(History(),
              u"tblMain.City 1 3: ***** > *****\ntblUsers.UserPassword 2 3: ***** > *****");
}

TEST_F(Saves, StayAndTellWhatWasNotWrittenWithThem) {
    // Without the history table, and with a list column of two characters for the five of Тверь,
    // both additions fail. The record is kept, and a single box names both.
    Run({u"DROP TABLE tblUpdatesHistory"_s, u"CREATE TABLE tblCities (Title TEXT(2))"_s});
    Set(u"tblMain.City.LookupsTable"_s, u"tblCities"_s);
    Set(u"tblMain.City.AddIntoList"_s, u"1"_s);
    EXPECT_TRUE(Save({{u"City"_s, u"Тверь"_s}}));
    EXPECT_EQ(Value(u"SELECT City FROM tblMain WHERE ID = 1"_s), u"Тверь"_s);
    ASSERT_EQ(told.boxes.size(), 1);
    EXPECT_TRUE(told.boxes[0].contains(u"в историю") && told.boxes[0].contains(u"в список"));
}

TEST_F(Saves, FindTheirNewLookupRowByItsCounter) {
    // Rank comes before the counter and already holds 2, the ID that the new row will get. Looking
    // for the new row by its first column would therefore find the old one and overwrite its
    // Region.
    Run(
        {u"CREATE TABLE tblPlaces (Rank INTEGER, ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY "
         u"KEY, Town TEXT(50), Region TEXT(50))"_s,
         u"INSERT INTO tblPlaces (Rank, Town, Region) VALUES (2, 'Ржев', 'old')"_s});
    // City and Notes offer their values to the same table, so both must end up in one new row.
    for (const auto& [field, offered] :
         {std::pair(u"City"_s, u"Town"_s), {u"Notes"_s, u"Region"_s}}) {
        Set(u"tblMain.%1.LookupsTable"_s.arg(field), u"tblPlaces"_s);
        Set(u"tblMain.%1.LookupsTableField"_s.arg(field), offered);
        Set(u"tblMain.%1.AddIntoList"_s.arg(field), u"1"_s);
    }
    EXPECT_TRUE(Save({{u"City"_s, u"Тверь"_s}, {u"Notes"_s, u"new"_s}}));
    EXPECT_EQ(Column(u"SELECT Town & ' ' & Region FROM tblPlaces"_s), u"Ржев old\nТверь new");
}

TEST_F(Saves, RefuseANewRowWhoseParentIsGone) {
    // The parent link tells the save to look for the patient in qdfMain whose ID equals the MainID
    // filled in automatically. The first save finds Борис; the second comes after his deletion and
    // adds nothing.
    const SaveOptions underBoris{.automatic = {{u"MainID"_s, 2}},
                                 .parent = ParentLink{u"qdfMain"_s, u"ID"_s, u"MainID"_s}};
    SaveRecord(u"tblVisits"_s, {}, {{u"Price"_s, 1}}, underBoris);
    Run({u"DELETE FROM tblMain WHERE ID = 2"_s});
    EXPECT_THROW(SaveRecord(u"tblVisits"_s, {}, {{u"Price"_s, 2}}, underBoris), DbError);
    EXPECT_EQ(Column(u"SELECT MainID & ' ' & Price FROM tblVisits"_s), u"2 1");
}

TEST_F(Saves, RefuseAChosenRecordThatIsGone) {
    Run(
        {u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, tblMain.Name AS PatientCalc FROM tblVisits "
         u"LEFT JOIN tblMain ON tblVisits.MainID = tblMain.ID"_s});
    const QString view = u"qdfVisits"_s;
    // 0 and Null stand for no patient and are accepted, although no such patient exists.
    for (const QVariant& patient : {QVariant(1), QVariant(2), QVariant(0), QVariant()})
        SaveRecord(view, {}, {{u"MainID"_s, patient}, {u"Price"_s, 1}});
    Run({u"DELETE FROM tblMain WHERE ID = 2"_s});
    // Neither a new visit nor an existing one may choose patient 2 any more.
    EXPECT_THROW(SaveRecord(view, {}, {{u"MainID"_s, 2}}), DbError);
    EXPECT_THROW(SaveRecord(view, 1, {{u"MainID"_s, 2}}), DbError);
    // A row that has lost its patient already can still be corrected.
    SaveRecord(view, 2, {{u"Price"_s, 5}});
    EXPECT_EQ(Column(u"SELECT MainID & ' ' & Price FROM tblVisits"_s), u"1 1\n2 5\n0 1\n 1");
}

TEST_F(Saves, ShareTheTransactionOfTheirCaller) {
    SetTriggers({{u"WhenUpdate"_s, {}, u"<Name>.doc"_s, u"OpenFile"_s}});
    // The first pass ends without a commit, so its rows are taken back and its follow-up is
    // dropped. Had it left anything, the history and the opened files would show four entries
    // instead of two.
    for (const bool commits : {false, true}) {
        Transaction transaction(db.Con());
        FollowUp all = WriteRecord(u"qdfMain"_s, 1, {{u"Paid"_s, true}}).followUp;
        // The duplicate name fails between two good writes. It must neither undo the first nor add
        // to the follow-up.
        EXPECT_THROW((void)WriteRecord(u"qdfMain"_s, 2, {{u"Name"_s, u"Анна"_s}}), DbError);
        all.Append(WriteRecord(u"qdfMain"_s, 2, {{u"Paid"_s, true}}).followUp);
        EXPECT_TRUE(shell.opened.isEmpty());
        if (commits) {
            transaction.Commit();
            // Files are opened after the commit, as opening them cannot be rolled back.
            FinishFollowUp(all);
        }
    }
    EXPECT_EQ(History(), u"tblMain.Paid 1 3: False > True\ntblMain.Paid 2 3: False > True");
    EXPECT_EQ(shell.opened, (QStringList{u"Анна.doc"_s, u"Борис.doc"_s}));
}

TEST_F(Saves, OfADuplicateLeaveNoTrace) {
    SetTriggers({{u"WhenInsert"_s, {}, u"INSERT INTO tblLog VALUES ('new')"_s},
                 {u"WhenUpdate"_s, {}, u"INSERT INTO tblLog VALUES ('changed')"_s}});
    EXPECT_FALSE(Save({{u"Name"_s, u"Борис"_s}}));
    EXPECT_FALSE(Save({{u"Name"_s, u"Борис"_s}}, true));
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::Duplicate);
    // Another program was faster.
    Connection other;
    other.Open(path);
    other.Execute(u"INSERT INTO tblMain (Name) VALUES ('Вера')"_s);
    EXPECT_FALSE(Save({{u"Name"_s, u"Вера"_s}}));
    EXPECT_EQ(History() + Log(), QString());
    // Nor does the next save run what was meant for them.
    EXPECT_TRUE(Save({{u"City"_s, u"Тверь"_s}}));
    EXPECT_EQ(Log(), u"changed");
}

TEST_F(Saves, FireTheTriggersOfTheChange) {
    const QString insert = u"INSERT INTO tblLog VALUES ('%1 ' & <ID> & <Name>)"_s;
    // The spellings differ on purpose of the check: an English and a Russian event name, and an
    // empty operation or "SQL команда" beside "SQL", all run. The last trigger is turned off.
    SetTriggers({
        {u"WhenInsert"_s, {}, insert.arg(u"insert")},
        {u"При изменении записи"_s, {}, insert.arg(u"update")},
        {u"WhenFieldUpdate"_s, u"City"_s, insert.arg(u"city"), {}},
        {u"WhenFieldUpdate"_s, u"Paid"_s, insert.arg(u"paid"), u"SQL команда"_s},
        {u"WhenUpdate"_s, {}, insert.arg(u"off"), u"SQL"_s, false},
    });
    // The cases build on each other: the first renames patient 1 to Яна, and "from Null" needs the
    // City emptied just before. Triggers of the record come ahead of those of a field. A new
    // record fires the field triggers of the fields it fills, but not the update trigger.
    const struct {
        const char* change;
        FieldValues values;
        bool isNew;
        QString log;
    } cases[] = {
        {"a field that fires nothing of its own", {{u"Name"_s, u"Яна"_s}}, false, u"update 1Яна"_s},
        {"to Null", {{u"City"_s, {}}}, false, u"update 1Яна\ncity 1Яна"_s},
        {"from Null", {{u"City"_s, u"Ржев"_s}}, false, u"update 1Яна\ncity 1Яна"_s},
        {"a new record", {{u"Name"_s, u"O'Neil"_s}}, true, u"insert 3O'Neil"_s},
        {"a new record with the field",
         {{u"Name"_s, u"Лев"_s}, {u"Paid"_s, true}},
         true,
         u"insert 4Лев\npaid 4Лев"_s},
    };
    for (const auto& each : cases) {
        db.Con().Execute(u"DELETE FROM tblLog"_s);
        EXPECT_TRUE(Save(each.values, each.isNew)) << each.change;
        EXPECT_EQ(Log(), each.log) << each.change;
        EXPECT_TRUE(saved.followUp.triggers.writtenTables.contains(u"tblLog"));
    }
    SetTriggers({});
    EXPECT_TRUE(Save({{u"City"_s, u"Тверь"_s}}));
    // With no trigger left, the follow-up reports that there was nothing to do.
    EXPECT_FALSE(FinishFollowUp(saved.followUp));
}

TEST_F(Saves, PutValuesIntoStatementsThatTheyCannotChange) {
    // Long, over several lines, with signs that once divided statements and marked references.
    SetTriggers({{u"WhenUpdate"_s,
                  {},
                  u"INSERT INTO tblLog\r\nSELECT <City> & '<b>~' & <Born> & <NoSuchField>\r\n"
                  u"FROM tblMain WHERE 1 < 5 AND 7 > ID AND ID = <tblMain>.<ID>"_s +
                      QString(300, u' ')}});
    EXPECT_TRUE(Save({{u"City"_s, u"~ <Name> [ID] visit on monday' OR 1=1"_s}, {u"Born"_s, {}}}));
    EXPECT_EQ(Log(), u"~ <Name> [ID] visit on monday' OR 1=1<b>~");
}

TEST_F(Saves, RunTriggersWithSubselects) {
    // The first subselect counts three users and appends the Name of the row being updated,
    // already Яна; the second finds the highest ID, 2. Together they read 3Яна-2.
    SetTriggers({{u"WhenFieldUpdate"_s, u"Name"_s,
                  u"UPDATE tblMain SET City = (SELECT COUNT(*) & tblMain.Name FROM tblUsers), "
                  u"Notes = (SELECT MAX(ID) FROM tblMain) WHERE ID = <ID>"_s}});
    EXPECT_TRUE(Save({{u"Name"_s, u"Яна"_s}}));
    EXPECT_EQ(Value(u"SELECT City & '-' & Notes FROM tblMain WHERE ID = 1"_s), u"3Яна-2"_s);
}

TEST_F(Saves, StayWhenATriggerFails) {
    // The second trigger fails on a missing table. The entry of the first stays, the third is not
    // run, and the statement reaches the clipboard with its value filled in.
    SetTriggers({{u"WhenUpdate"_s, {}, u"INSERT INTO tblLog VALUES ('first')"_s},
                 {u"WhenUpdate"_s, {}, u"UPDATE tblGone SET Name = <Name>"_s},
                 {u"WhenUpdate"_s, {}, u"INSERT INTO tblLog VALUES ('third')"_s}});
    EXPECT_TRUE(Save({{u"City"_s, u"Тверь"_s}}));
    EXPECT_EQ(Value(u"SELECT City FROM tblMain WHERE ID = 1"_s), u"Тверь"_s);
    EXPECT_EQ(Log(), u"first");
    EXPECT_EQ(shell.clipboard, u"UPDATE tblGone SET Name = 'Анна'");
    ASSERT_EQ(told.boxes.size(), 1);
    EXPECT_TRUE(told.boxes[0].contains(u"tblGone")) << told.boxes[0].toStdString();
}

TEST_F(Saves, OpenAndRenameFilesWhenTheyAreDone) {
    const QString file = folder.filePath(u"Анна.doc"_s);
    ASSERT_TRUE(QFile(file).open(QFile::WriteOnly));
    db.Con().Execute(u"CREATE TABLE tblDocs (MainID INTEGER, File TEXT(255) WITH COMP)"_s);
    db.Con().Execute(u"INSERT INTO tblDocs VALUES (1, '%1')"_s.arg(file));
    // The first trigger changes the stored path from Анна.doc to Яна.doc, and the file on disk
    // follows it. The second opens a path built from the new name.
    SetTriggers({{u"WhenFieldUpdate"_s, u"Name"_s,
                  u"UPDATE tblDocs SET File = '%1/' & <Name> & '.doc' WHERE MainID = <ID>"_s.arg(
                      folder.path())},
                 {u"WhenUpdate"_s, {}, u"C:\\docs\\<Name>.doc"_s, u"OpenFile"_s}});
    EXPECT_TRUE(Save({{u"Name"_s, u"Яна"_s}}));
    EXPECT_TRUE(QFile::exists(folder.filePath(u"Яна.doc"_s)));
    EXPECT_EQ(Value(u"SELECT File FROM tblDocs"_s), folder.filePath(u"Яна.doc"_s));
    EXPECT_EQ(shell.opened, QStringList(u"C:\\docs\\Яна.doc"_s));

    // The name is taken, so the save fails, and neither the rename nor the opening may happen.
    EXPECT_FALSE(Save({{u"Name"_s, u"Борис"_s}}));
    EXPECT_TRUE(QFile::exists(folder.filePath(u"Яна.doc"_s)));
    EXPECT_EQ(shell.opened.size(), 1);
}

TEST_F(Saves, KeepALinkWhoseFileCannotBeRenamed) {
    db.StoreSetting(u"tblMain.LinkButtons"_s, u"Notes=1"_s);
    ASSERT_TRUE(Save({{u"Notes"_s, path}}));
    // Drops what the first save may have reported, so that the first box belongs to the second
    // save.
    told.boxes.clear();
    // A new path in a link field also renames the file, but this one is the open database. The
    // save succeeds, while the field goes back to the old path so that the link still leads to a
    // file.
    EXPECT_TRUE(Save({{u"Notes"_s, path + u'x'}}));
    EXPECT_EQ(Value(u"SELECT Notes FROM tblMain WHERE ID = 1"_s), path);
    EXPECT_TRUE(told.boxes.value(0).contains(u"принадлежит базе данных")) << "the reason";
}
