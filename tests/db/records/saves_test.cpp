#include "db/currenterror.h"
#include "db/fakeview.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/records/history.h"
#include "db/records/triggers.h"
#include "db/rows/formstate.h"
#include "db/statements.h"
#include "util/values/adotype.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace {

/// Patients in a grid that saves them with their history and triggers, as the program's grids do.
struct Saves : Practice, RecordsetGuard {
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
        db.SetUpdatesHistoryOn(true);
        db.SetUser({.id = 3});
        grid.table = u"qdfMain"_s;
        grid.baseTable = u"tblMain"_s;
        OpenRecordset(grid.rows, u"SELECT * FROM qdfMain"_s);
        grid.rows.SetGuard(this);
    }
    ~Saves() override { db.SetUpdatesHistoryOn(false); }

    bool MayLeaveRow() override { return true; }
    void RowWritten() override {
        change.key = GetRecordKey(grid.rows);
        EXPECT_TRUE(WriteUpdateHistory(change));
        run = RunTriggers(change);
    }

    /// Sets the fields of the current row, or of a new one, and saves it.
    bool Save(const std::vector<std::pair<QString, QVariant>>& values, bool isNew = false) {
        if (isNew)
            grid.rows.AddNew();
        for (const auto& [field, value] : values)
            grid.rows.Fields(field).SetValue(value);
        change = GetRecordChange(grid);
        run = {};
        if (!Step([&] { grid.rows.Update(); })) {
            grid.rows.CancelUpdate();
            return false;
        }
        rowsAreOld = FinishTriggers(run);
        return true;
    }

    struct Trigger {
        QString when;
        QString field;
        QString sql;
        QString operation = u"SQL"_s;
        bool turnOn = true;
    };
    void SetTriggers(const std::vector<Trigger>& triggers) {
        Recordset rows;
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
        db.UpdateDbSetting(u"qdfMain.Triggers"_s, RecordsetToXml(&rows, {.recordTag = u"Trigger"_s,
                                                                         .withDeclaration = true}));
    }

    QString Column(const QString& sql) {
        Recordset rows;
        rows.Open(sql, db.Con());
        QStringList values;
        for (; !rows.Eof(); rows.MoveNext())
            values += rows.Fields(0).Value().toString();
        return values.join(u'\n');
    }
    QString Log() { return Column(u"SELECT Entry FROM tblLog"_s); }
    QString History() {
        return Column(
            u"SELECT TableName & '.' & FieldName & ' ' & KeyFieldID & ' ' & UserID & ': ' & "
            u"OldValue & ' > ' & NewValue FROM tblUpdatesHistory ORDER BY ID"_s);
    }

    FakeView grid;
    RecordChange change;
    TriggerRun run;
    bool rowsAreOld = false;
    Shell shell;
    MessageLog told;
};

}  // namespace

TEST_F(Saves, WriteWhatChangedIntoTheHistory) {
    EXPECT_TRUE(Save({{u"Name"_s, u"анна"_s}, {u"City"_s, u"Ржев"_s}, {u"Born"_s, QVariant()}}));
    EXPECT_TRUE(Save({{u"Notes"_s, QString(300, u'Ж')}, {u"Paid"_s, true}}));
    EXPECT_EQ(History(),
              u"tblMain.Born 1 3: 05.03.1990 > \ntblMain.Name 1 3: Анна > анна\n"
              u"tblMain.Paid 1 3: False > True\ntblMain.Notes 1 3:  > "_s +
                  QString(255, u'Ж'));
}

TEST_F(Saves, WriteOneRowForANewRecord) {
    EXPECT_TRUE(Save({{u"Name"_s, u"Д'Артаньян"_s}, {u"Paid"_s, true}}, true));
    EXPECT_EQ(History(), u"tblMain.ID 3 3: <new> > 3");
    db.SetUpdatesHistoryOn(false);
    EXPECT_TRUE(Save({{u"Name"_s, u"Вера"_s}}));
    EXPECT_EQ(History(), u"tblMain.ID 3 3: <new> > 3");
}

TEST_F(Saves, KnowTheirRecordBehindAnotherKey) {
    OpenRecordset(grid.rows, u"SELECT ID + 40 AS DoctorID, * FROM qdfMain"_s);
    EXPECT_TRUE(Save({{u"City"_s, u"Тверь"_s}}));
    EXPECT_EQ(History(), u"tblMain.City 1 3: Ржев > Тверь");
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
    SetTriggers({
        {u"WhenInsert"_s, {}, insert.arg(u"insert")},
        {u"При изменении записи"_s, {}, insert.arg(u"update")},
        {u"WhenFieldUpdate"_s, u"City"_s, insert.arg(u"city"), {}},
        {u"WhenFieldUpdate"_s, u"Paid"_s, insert.arg(u"paid"), u"SQL команда"_s},
        {u"WhenUpdate"_s, {}, insert.arg(u"off"), u"SQL"_s, false},
    });
    const struct {
        const char* change;
        std::vector<std::pair<QString, QVariant>> values;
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
        EXPECT_TRUE(rowsAreOld);
    }
    SetTriggers({});
    EXPECT_TRUE(Save({{u"City"_s, u"Тверь"_s}}));
    EXPECT_FALSE(rowsAreOld);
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
    SetTriggers({{u"WhenFieldUpdate"_s, u"Name"_s,
                  u"UPDATE tblMain SET City = (SELECT COUNT(*) & tblMain.Name FROM tblUsers), "
                  u"Notes = (SELECT MAX(ID) FROM tblMain) WHERE ID = <ID>"_s}});
    EXPECT_TRUE(Save({{u"Name"_s, u"Яна"_s}}));
    EXPECT_EQ(Value(u"SELECT City & '-' & Notes FROM tblMain WHERE ID = 1"_s), u"3Яна-2"_s);
}

TEST_F(Saves, StayWhenATriggerFails) {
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
    SetTriggers({{u"WhenFieldUpdate"_s, u"Name"_s,
                  u"UPDATE tblDocs SET File = '%1/' & <Name> & '.doc' WHERE MainID = <ID>"_s.arg(
                      folder.path())},
                 {u"WhenUpdate"_s, {}, u"C:\\docs\\<Name>.doc"_s, u"OpenFile"_s}});
    EXPECT_TRUE(Save({{u"Name"_s, u"Яна"_s}}));
    EXPECT_TRUE(QFile::exists(folder.filePath(u"Яна.doc"_s)));
    EXPECT_EQ(Value(u"SELECT File FROM tblDocs"_s), folder.filePath(u"Яна.doc"_s));
    EXPECT_EQ(shell.opened, QStringList(u"C:\\docs\\Яна.doc"_s));

    EXPECT_FALSE(Save({{u"Name"_s, u"Борис"_s}}));
    EXPECT_TRUE(QFile::exists(folder.filePath(u"Яна.doc"_s)));
    EXPECT_EQ(shell.opened.size(), 1);
}
