#include "db/messagelog.h"
#include "db/passwords.h"
#include "db/practice.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"

using namespace Qt::StringLiterals;

namespace {

/// A table whose rows are edited where they are shown.
struct EditedTable : Practice {
    void Open(const QString& table) {
        grid.SetDbTable(table);
        grid.resize(600, 300);
        grid.show();
        grid.OpenGrid();
    }
    bool Type(const QString& field, const QString& text) {
        rows.SetCol(rows.FindColumn(field)->ColIndex());
        if (!rows.SetEditActive(true))
            return false;
        rows.SetEditText(text);
        return rows.SetEditActive(false);
    }

    MessageLog told;
    MyGrid grid;
    GridControl& rows = grid.MainGrid();
};

}  // namespace

TEST_F(EditedTable, WritesWhatBelongsToARowWithIt) {
    db.Con().Execute(
        u"CREATE TABLE tblUpdatesHistory (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        "UpdateTime DATETIME, TableName TEXT(50), FieldName TEXT(50), OldValue LONGTEXT, NewValue "
        "LONGTEXT, KeyFieldID INTEGER, UserID INTEGER)"_s);
    db.SetUpdatesHistoryOn(true);
    db.UpdateDbSetting(u"tblMain.City.DefaultValue"_s, u"Ржев"_s);
    db.UpdateDbSetting(u"tblMain.Name.Required"_s, u"1"_s);
    Open(u"tblMain"_s);

    ASSERT_TRUE(rows.GoToNewLine());
    EXPECT_TRUE(Type(u"Born"_s, u"01.02.2003"_s));
    EXPECT_FALSE(grid.CommitPending());
    EXPECT_EQ(told.boxes.size(), 1) << "the name is missing";
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 0);

    EXPECT_TRUE(Type(u"Name"_s, u"Анна"_s));
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT City FROM tblMain WHERE Name = 'Анна'"_s), u"Ржев"_s);
    EXPECT_EQ(grid.TotalCount(), 1);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblUpdatesHistory"_s), 1);

    EXPECT_TRUE(Type(u"Name"_s, u"Ольга"_s));
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT OldValue FROM tblUpdatesHistory WHERE NewValue = 'Ольга'"_s),
              u"Анна"_s);
    db.SetUpdatesHistoryOn(false);
}

TEST_F(EditedTable, KeepsADateWhenSomethingElseIsTyped) {
    db.Con().Execute(u"INSERT INTO tblMain (Name, Born) VALUES ('Анна', #1990-03-05#)"_s);
    Open(u"tblMain"_s);
    EXPECT_FALSE(Type(u"Born"_s, u"завтра"_s));
    EXPECT_EQ(told.boxes, QStringList(u"Введенное значение не является датой!"_s));
    rows.DiscardRow();
    EXPECT_FALSE(Value(u"SELECT Born FROM tblMain"_s).isNull());
}

TEST_F(EditedTable, GivesAWebAddressASchemeOnlyWhenItHasNone) {
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    db.UpdateLinkButton(u"tblMain"_s, u"City"_s, 2);
    Open(u"tblMain"_s);
    const std::pair<QString, QString> cases[] = {{u"ftp://a"_s, u"ftp://a"_s},
                                                 {u"a:80/?b=c://d"_s, u"http://a:80/?b=c://d"_s}};
    for (const auto& [typed, stored] : cases) {
        EXPECT_TRUE(Type(u"City"_s, typed) && grid.CommitPending());
        EXPECT_EQ(Value(u"SELECT City FROM tblMain"_s), stored);
    }
}

TEST_F(EditedTable, KeepsPasswordsFromReaders) {
    db.Con().Execute(u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255)"_s);
    Open(u"tblUsers"_s);
    EXPECT_TRUE(Type(u"UserPassword"_s, u"тайна"_s));
    EXPECT_TRUE(grid.CommitPending());
    const QString stored = Value(u"SELECT UserPassword FROM tblUsers WHERE ID = 1"_s).toString();
    EXPECT_NE(stored, u"тайна");
    EXPECT_TRUE(PasswordMatches(u"тайна"_s, stored));
}

TEST_F(EditedTable, ChangesNothingForThoseWhoMayNot) {
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions(
        {.records = {{u"tblMain"_s, u"Name"_s, u"="_s, u"Анна"_s, Permission::ReadOnly}}});
    Open(u"tblMain"_s);
    EXPECT_FALSE(Type(u"Name"_s, u"Вера"_s));
    db.SetPermissions({});
    EXPECT_TRUE(Type(u"Name"_s, u"Вера"_s));
    grid.CommitPending();

    db.SetUser({.id = 1, .name = u"Гость"_s, .role = CDb::guestRole.toString()});
    grid.OpenGrid();
    EXPECT_FALSE(Type(u"Name"_s, u"Нина"_s));
}
