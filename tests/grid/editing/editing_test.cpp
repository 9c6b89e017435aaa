#include "db/messagelog.h"
#include "db/passwords.h"
#include "db/practice.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>

using namespace Qt::StringLiterals;

namespace {

/// A table whose rows are edited where they are shown.
struct EditedTable : Practice {
    EditedTable() { colleague.Open(path); }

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

    void TurnHistoryOn() {
        db.Con().Execute(
            u"CREATE TABLE tblUpdatesHistory (UpdateTime DATETIME, TableName TEXT(50), FieldName "
            "TEXT(50), OldValue LONGTEXT, NewValue LONGTEXT, KeyFieldID INTEGER, UserID INTEGER)"_s);
        db.SetUpdatesHistoryOn(true);
    }
    ~EditedTable() override {
        db.SetUpdatesHistoryOn(false);
        db.SetPermissions({});
    }

    Connection colleague;
    MessageLog told;
    MyGrid grid;
    GridControl& rows = grid.MainGrid();
};

}  // namespace

TEST_F(EditedTable, WritesWhatBelongsToARowWithIt) {
    TurnHistoryOn();
    db.StoreSetting(u"tblMain.City.DefaultValue"_s, u"Ржев"_s);
    db.StoreSetting(u"tblMain.Name.Required"_s, u"1"_s);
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
}

TEST_F(EditedTable, KeepsADateWhenSomethingElseIsTyped) {
    db.Con().Execute(u"INSERT INTO tblMain (Name, Born) VALUES ('Анна', #1990-03-05#)"_s);
    Open(u"tblMain"_s);
    EXPECT_FALSE(Type(u"Born"_s, u"завтра"_s));
    EXPECT_EQ(rows.EditText(), u"завтра"_s);
    rows.DiscardRow();
    EXPECT_FALSE(Value(u"SELECT Born FROM tblMain"_s).isNull());
}

// Else he would type the next birthday into the same row.
TEST_F(EditedTable, TellsWhoLeavesARefusedText) {
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Вера')"_s);
    Open(u"tblMain"_s);
    grid.SetFilterBarVisible(true);
    QCoreApplication::processEvents();
    user.Click(CellOf(rows, 0, u"Born"_s));
    user.Type(u"31.02.1990"_s);
    user.Press(Qt::Key_Return);
    QCoreApplication::processEvents();
    EXPECT_TRUE(told.boxes.isEmpty()) << "he still looks at the cell";

    const std::function<void()> ways[] = {
        [&] { user.Press(Qt::Key_Down); },
        [&] { user.Click(CellOf(rows, 1, u"Born"_s)); },
        [&] { user.Click(*grid.findChild<GridControl*>(u"grdFilters"_s)); },
    };
    for (const auto& leave : ways) {
        leave();
        const QDeadlineTimer deadline(10'000);
        while (told.boxes.isEmpty() && !deadline.hasExpired())
            QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        EXPECT_EQ(std::exchange(told.boxes, {}).size(), 1);
    }
    user.Type(u"28.02.1990"_s);
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT Name FROM tblMain WHERE Born = #1990-02-28#"_s), u"Анна"_s);
}

TEST_F(EditedTable, ReplacesARefusedNumberByWhatIsTypedNext) {
    db.Con().Execute(u"INSERT INTO tblVisits (Price) VALUES (10)"_s);
    Open(u"tblVisits"_s);
    user.Click(CellOf(rows, 0, u"Price"_s));
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Tab}) {
        user.Type(u"1.500"_s);
        user.Press(key);
        ASSERT_TRUE(rows.EditActive());
    }
    user.Type(u"950"_s);
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT Price FROM tblVisits"_s), 950);
}

TEST_F(EditedTable, GivesAWebAddressASchemeOnlyWhenItHasNone) {
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    db.StoreLinkButton(u"tblMain"_s, u"City"_s, 2);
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
    EXPECT_TRUE(Type(u"UserPassword"_s, u" тайна "_s));
    EXPECT_TRUE(grid.CommitPending());
    const QString stored = Value(u"SELECT UserPassword FROM tblUsers WHERE ID = 1"_s).toString();
    EXPECT_FALSE(stored.contains(u"тайна"));
    EXPECT_TRUE(PasswordMatches(u" тайна "_s, stored));

    // Neither the keys of somebody who looks into the cell nor Delete touch it.
    user.Click(CellOf(rows, 0, u"UserPassword"_s));
    for (const int key : {Qt::Key_F2, Qt::Key_End, Qt::Key_Tab})
        user.Press(Qt::Key(key));
    user.Click(CellOf(rows, 0, u"UserPassword"_s));
    user.Press(Qt::Key_Delete);
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT UserPassword FROM tblUsers WHERE ID = 1"_s), stored);

    user.Click(CellOf(rows, 0, u"UserPassword"_s));
    for (const int key : {Qt::Key_F2, Qt::Key_End})
        user.Press(Qt::Key(key));
    user.Type(u"9"_s);
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_TRUE(PasswordMatches(
        u"9"_s, Value(u"SELECT UserPassword FROM tblUsers WHERE ID = 1"_s).toString()));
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

TEST_F(EditedTable, RefusesWhatCodeWritesPastTheRights) {
    db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Анна', 'Ржев')"_s);
    Set(u"tblMain.City.DefaultValue"_s, u"Тверь"_s);
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    const PermissionRules cases[] = {
        {.records = {{u"tblMain"_s, u"Name"_s, u"="_s, u"Анна"_s, Permission::ReadOnly}}},
        {.fields = {{u"tblMain"_s, u"City"_s, Permission::ReadOnly}}}};
    for (const PermissionRules& rules : cases) {
        db.SetPermissions(rules);
        Open(u"qdfMain"_s);
        rows.FindColumn(u"City"_s)->SetText(u"Клин"_s);
        EXPECT_FALSE(grid.CommitPending());
        rows.DiscardRow();
    }
    // The default of a read-only field is not the user's change.
    ASSERT_TRUE(rows.GoToNewLine());
    EXPECT_TRUE(Type(u"Name"_s, u"Вера"_s) && grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT MIN(City) & MAX(City) FROM tblMain"_s), u"РжевТверь"_s);
}

TEST_F(EditedTable, OverwritesNothingThatItsUserHasNotSeen) {
    TurnHistoryOn();
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    Open(u"tblMain"_s);
    user.Click(CellOf(rows, 0, u"City"_s));
    colleague.Execute(u"UPDATE tblMain SET City = 'Ржев'"_s);
    user.Press(Qt::Key_F2);
    EXPECT_FALSE(rows.EditActive()) << "his text was meant for an empty cell";
    user.Press(Qt::Key_F2);
    user.Press(Qt::Key_End);
    user.Type(u"-2"_s);
    colleague.Execute(u"UPDATE tblMain SET Born = #1990-03-05#, City = 'Клин'"_s);
    // Opening the next cell reads the row again.
    user.Press(Qt::Key_Tab);
    user.Press(Qt::Key_F2);
    EXPECT_FALSE(grid.CommitPending());
    EXPECT_TRUE(told.boxes.join(u'|').contains(u": Клин\n"));
    EXPECT_EQ(Value(u"SELECT City FROM tblMain"_s), u"Клин"_s);
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT City & ' ' & Year(Born) FROM tblMain"_s), u"Ржев-2 1990"_s);
    EXPECT_EQ(Value(u"SELECT COUNT(*) & MAX(OldValue) FROM tblUpdatesHistory"_s), u"1Клин"_s);

    colleague.Execute(u"UPDATE tblMain SET Paid = 1"_s);
    user.Click(CellOf(rows, 0, u"Paid"_s));
    EXPECT_EQ(Value(u"SELECT Paid FROM tblMain"_s), true) << "the click was meant to set the tick";

    // Leaving a changed row reads all rows again before the click counts.
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Вера')"_s);
    grid.OpenGrid();
    EXPECT_TRUE(Type(u"City"_s, u"Тверь"_s));
    colleague.Execute(u"UPDATE tblMain SET Paid = 1 WHERE Name = 'Вера'"_s);
    user.Click(CellOf(rows, 1, u"Paid"_s));
    EXPECT_EQ(Value(u"SELECT Paid FROM tblMain WHERE Name = 'Вера'"_s), true);
    user.Click(CellOf(rows, 1, u"Paid"_s));
    EXPECT_EQ(Value(u"SELECT Paid FROM tblMain WHERE Name = 'Вера'"_s), false);
}

TEST_F(EditedTable, BeginsARowWithAValueThatIsAlsoTheDefault) {
    Set(u"tblMain.Paid.DefaultValue"_s, u"Да"_s);
    Open(u"tblMain"_s);
    user.Click(CellOf(rows, 0, u"Paid"_s));
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain WHERE Paid"_s), 1);
}

TEST_F(EditedTable, WaitsOnceForALockedDatabase) {
    db.Con().Execute(u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255)"_s);
    Set(u"tblUsers.UserPassword.Unique"_s, u"2"_s);
    Open(u"tblUsers"_s);
    rows.SetCol(rows.FindColumn(u"UserPassword"_s)->ColIndex());
    ASSERT_TRUE(rows.SetEditActive(true));
    rows.SetEditText(u"тайна"_s);

    colleague.File().Run("BEGIN EXCLUSIVE");
    QElapsedTimer clock;
    clock.start();
    EXPECT_FALSE(grid.CommitPending());
    EXPECT_LT(clock.elapsed(), 9500);
    EXPECT_EQ(told.boxes.size() + told.errors.size(), 1);

    colleague.File().Run("ROLLBACK");
    EXPECT_TRUE(grid.CommitPending());
    const QString stored = Value(u"SELECT UserPassword FROM tblUsers WHERE ID = 1"_s).toString();
    EXPECT_TRUE(IsStoredPassword(stored) && PasswordMatches(u"тайна"_s, stored));
}
