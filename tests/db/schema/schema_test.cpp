#include "db/currenterror.h"
#include "db/formulas/subselects.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/schema/columns.h"
#include "db/schema/dropping.h"
#include "db/schema/indexes.h"
#include "db/settings/cleanup.h"
#include "db/tables/tables.h"

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

struct DatabaseSchema : Practice {
    struct Grids : SilentHost {
        Grids() { Install(this); }
        void CloseCurrentGrid() override {
            ++closed;
            whenClosed();
        }
        int closed = 0;
        std::function<void()> whenClosed = [] {};
    };

    DatabaseSchema() { db.SetCompactNeeded(false); }

    Grids grids;
    MessageLog told;
};

}  // namespace

TEST_F(DatabaseSchema, DropsTablesAndViews) {
    EXPECT_TRUE(DropDbTable(u"qdfMain"_s));
    EXPECT_FALSE(db.CompactNeeded());
    EXPECT_TRUE(DropDbTable(u"tblVisits"_s));
    EXPECT_TRUE(db.CompactNeeded());
    EXPECT_FALSE(TableExists(u"qdfMain"_s));
    EXPECT_FALSE(TableExists(u"tblVisits"_s));
    EXPECT_TRUE(DropDbTable(u"tblVisits"_s));
    EXPECT_FALSE(DropDbTable(u"Visits"_s));
    EXPECT_EQ(told.errors, QStringList());

    Connection other;
    other.Open(path);
    other.Begin();
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    EXPECT_FALSE(DropDbTable(u"tblMain"_s));
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::Locked);
    EXPECT_EQ(told.errors.size(), 1);
    EXPECT_TRUE(TableExists(u"tblMain"_s));
}

TEST_F(DatabaseSchema, DropsAColumnOnceNothingDependsOnIt) {
    db.Con().Execute(u"CREATE UNIQUE INDEX City ON tblMain (City)"_s);
    EXPECT_FALSE(DropDbColumn(u"tblMain"_s, u"City"_s));
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::Syntax);
    EXPECT_EQ(grids.closed, 1);
    EXPECT_FALSE(db.CompactNeeded());

    grids.whenClosed = [&] { db.Cat().DeleteIndex(u"tblMain"_s, u"City"_s); };
    EXPECT_TRUE(DropDbColumn(u"tblMain"_s, u"City"_s));
    EXPECT_TRUE(db.CompactNeeded());
    EXPECT_FALSE(DropDbColumn(u"tblMain"_s, u"City"_s));
    EXPECT_FALSE(DropDbColumn(u"qdfMain"_s, u"Name"_s));
    EXPECT_EQ(grids.closed, 2);
}

TEST_F(DatabaseSchema, TellsColumnsAndIndexes) {
    db.Con().Execute(
        u"CREATE TABLE tblCards (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        "Code TEXT(20) WITH COMP NOT NULL DEFAULT \"\", Shelf INTEGER, Room INTEGER)"_s);
    db.Con().Execute(
        u"CREATE VIEW qdfCards AS SELECT Room, Code, LEN(Code) AS LenCalc FROM tblCards"_s);
    db.Con().Execute(u"CREATE INDEX Room ON tblCards (Room)"_s);
    EXPECT_FALSE(HasUniqueIndex(u"tblCards"_s, u"Shelf"_s));
    db.Con().Execute(
        u"CREATE UNIQUE INDEX Shelf_Code ON tblCards (Shelf, Code) WITH IGNORE NULL"_s);

    EXPECT_TRUE(HasUniqueIndex(u"qdfCards"_s, u"Code"_s));
    EXPECT_EQ(FindFieldIndex(u"tblCards"_s, u"Shelf"_s)->name, u"Shelf_Code");
    EXPECT_FALSE(FindFieldIndex(u"tblCards"_s, u"Room"_s));
    EXPECT_FALSE(HasUniqueIndex(u"tblMissing"_s, u"ID"_s));
    EXPECT_EQ(GetUniqueIndexFields(u"qdfCards"_s), QStringList({u"ID"_s, u"Shelf"_s, u"Code"_s}));
    EXPECT_EQ(GetUniqueIndexFields(u"tblCards"_s, true), QStringList({u"Shelf"_s, u"Code"_s}));

    EXPECT_FALSE(IsFieldNullable(u"qdfCards"_s, u"Code"_s));
    db.Cat().SetNullable(u"tblCards"_s, u"Code"_s, true);
    EXPECT_TRUE(IsFieldNullable(u"tblCards"_s, u"Code"_s));
    EXPECT_FALSE(IsFieldNullable(u"qdfCards"_s, u"LenCalc"_s));
    EXPECT_EQ(FindTableColumn(u"tblCards"_s, u"Code"_s)->defaultValue, u"\"\"");
    EXPECT_EQ(GetFieldPosition(u"tblCards"_s, u"Room"_s), 3);
    EXPECT_EQ(GetFieldPosition(u"tblCards"_s, u"Missing"_s), 0);
}

TEST_F(DatabaseSchema, CopiesAStructure) {
    EXPECT_EQ(GetUserFieldType(u"qdfMain"_s, u"Born"_s), u"Дата и время");
    EXPECT_EQ(GetUserFieldType(u"tblVisits"_s, u"Notes"_s), u"Большой текст");
    EXPECT_EQ(GetUserFieldType(u"tblVisits"_s, u"Missing"_s), u"");

    db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN Gen_Notes INTEGER"_s);
    const TableStructure visits =
        CopyTableStructureSql(u"tblVisits"_s, u"tblCopy"_s, true, Engine::File);
    EXPECT_EQ(visits.fields.join(u' '), u"ID MainID Price Notes");
    ASSERT_NO_THROW(db.Con().Execute(visits.createSql)) << visits.createSql.toStdString();
    EXPECT_EQ(GetUniqueIndexFields(u"tblCopy"_s), QStringList(u"ID"_s));
    EXPECT_EQ(GetUserFieldType(u"tblCopy"_s, u"Notes"_s), u"Большой текст");
    EXPECT_EQ(CopyTableStructureSql(u"tblMissing"_s, u"tblX"_s, true, Engine::File).createSql, u"");
}

TEST_F(DatabaseSchema, WorksOutWhatAnUpdateAssigns) {
    db.Con().Execute(u"INSERT INTO tblVisits (MainID, Price, Notes) VALUES (5, 12.5, 'a (b')"_s);
    EXPECT_EQ(InlineUpdateSubselects(
                  u"update tblMain set Name = (select Notes from tblVisits where MainID = 5), "
                  "City = (SELECT Notes FROM tblVisits WHERE MainID = 6), "
                  "Born = (SELECT Price FROM tblVisits WHERE MainID = 6) WHERE ID = 1"_s),
              u"UPDATE tblMain SET Name = 'a (b', City = '', Born = NULL WHERE ID = 1");
    EXPECT_EQ(InlineUpdateSubselects(u"UPDATE tblMain SET Born = (SELECT #2024-03-05#)"_s),
              u"UPDATE tblMain SET Born = #2024-03-05#");
    EXPECT_EQ(InlineUpdateSubselects(u"select 'on monday' from tblMain"_s),
              u"SELECT 'on monday' FROM tblMain");
    EXPECT_EQ(
        InlineUpdateSubselects(u"UPDATE tblMain SET City = (SELECT Missing FROM tblVisits)"_s),
        std::nullopt);
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::NoField);
}

TEST_F(DatabaseSchema, CleansSettingsButNotThoseOfTheMainTable) {
    for (const QString& name : {u"5.qdfMain.GridColOrder"_s, u"5.qdfVisits.GridColOrder"_s,
                                u"5.qdfVisits.ToolbarFullString"_s, u"5.tblVisits.GridColWidth"_s})
        db.StoreSetting(name, u"10 20"_s);
    EXPECT_EQ(ExecuteSettingsCleanup(
                  u"DELETE FROM tblSettings WHERE SettingName LIKE '%.GridColOrder'"_s),
              1);
    EXPECT_EQ(Stored(u"5.qdfMain.GridColOrder"_s), u"10 20");
    EXPECT_EQ(ExecuteSettingsCleanup(
                  u"DELETE FROM tblSettings WHERE SettingName LIKE '%.ToolbarFullString'"_s),
              0);
    EXPECT_EQ(Stored(u"5.qdfVisits.ToolbarFullString"_s), u"10 20");
    EXPECT_EQ(
        ExecuteSettingsCleanup(u"DELETE FROM tblSettings WHERE SettingName LIKE '%GridColWidth' "
                               "AND SettingValue LIKE '%[0-9] [0-9]%'"_s),
        1);
    EXPECT_EQ(ExecuteSettingsCleanup(u"DELETE FROM tblSettings"_s), 0);
    EXPECT_EQ(db.CountTotal(u"tblSettings"_s), 2);
}

TEST_F(DatabaseSchema, KeepsFieldsUniqueOrLeavesThemAsTheyWere) {
    for (const QString& city : {u"Ржев"_s, u"РЖЕВ"_s, u""_s, u""_s})
        db.Con().Execute(u"INSERT INTO tblMain (City) VALUES ('%1')"_s.arg(city));
    const QString table = u"tblMain"_s;
    const QString field = u"City"_s;
    const QString countEmpty = u"SELECT COUNT(*) FROM tblMain WHERE City = ''"_s;
    EXPECT_TRUE(SetFieldNullable(table, field, false));
    EXPECT_EQ(FindTableColumn(table, field)->defaultValue, u"\"\"");
    EXPECT_THROW(AddUniqueIndex(table, {field}), DbError);
    EXPECT_EQ(Value(countEmpty), 2);
    EXPECT_FALSE(IsFieldNullable(table, field));

    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 2"_s);
    AddUniqueIndex(table, {field});
    EXPECT_TRUE(HasUniqueIndex(table, field));
    EXPECT_EQ(Value(countEmpty), 0);
    // Two empty texts would be equal.
    EXPECT_FALSE(SetFieldNullable(table, field, false));
    EXPECT_TRUE(IsFieldNullable(table, field));
    // A date may always be missing.
    EXPECT_TRUE(SetFieldNullable(table, u"Born"_s, false));
    EXPECT_TRUE(IsFieldNullable(table, u"Born"_s));
}
