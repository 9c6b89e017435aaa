#include "grid/editing/records.h"
#include "grid/editing/rowactions.h"
#include "grid/filters/filterbar.h"
#include "grid/table/commands/rowcommands.h"
#include "grid/table/subtables/subtablespane.h"
#include "grid/toolbar/gridtoolbar.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

const QString everything = u"1 2 3|1 2 3|11 12 22"_s;
const QString changingButtons = u"Add Edit Duplicate Delete DeleteAll"_s;

struct GridRights : Records {
    void SignIn(QStringView role) { db.SetUser({.id = 7, .role = role.toString()}); }
    /// Stores a toolbar on which every button is on but the named ones.
    void StoreToolbar(const QString& table, const QStringList& switchedOff = {}) {
        ToolbarText buttons = {{.key = u"ShowSQL"_s, .hotKey = u"F8"_s}};
        for (const QString& key : changingButtons.split(u' '))
            buttons.push_back({.key = key, .enabled = !switchedOff.contains(key)});
        buttons.back().hotKey = u"F9"_s;
        EXPECT_TRUE(SaveToolbarString(db.UserID(), table, ToolbarToText(buttons), 0));
    }
    QString EnabledButtons() const {
        QStringList keys = changingButtons.split(u' ');
        erase_if(keys, [&](const QString& key) {
            return !grid.MainToolbar().findChild<QAction*>(key)->isEnabled();
        });
        return keys.join(u' ');
    }
    bool Run(const QString& sql) {
        grid.SetSqlVisible(true);
        grid.Filters().SetSql(sql);
        return grid.Refresh();
    }
    static void TypeInto(GridControl& rows, const QString& field, const QString& keys) {
        rows.setFocus();
        rows.SetCol(rows.FindColumn(field)->ColIndex());
        user.Keys(keys);
    }
    void TryEveryRowCommand() {
        for (const QString& key : changingButtons.split(u' '))
            Press(key);
        DuplicateRow(grid);
        DeleteRows(grid);
        DeleteAllRows(grid);
    }
};

}  // namespace

TEST_F(GridRights, RowsOfAnotherTableAreOnlyShown) {
    Set(u"1.qdfMain.GridColVisible"_s, u"ID=0 Name=1"_s);
    Open(u"qdfMain"_s);
    ASSERT_TRUE(Run(u"SELECT * FROM tblVisits"_s));
    EXPECT_TRUE(grid.MainGrid().FindColumn(u"ID"_s)->Visible());
    EXPECT_EQ(Current(u"MainID"_s), u"1");
    // Neither a query that fails nor closing the box makes the rows on screen the table's own.
    EXPECT_FALSE(Run(u"SELECT Gone FROM tblMain"_s));
    grid.SetSqlVisible(false);
    grid.MoveNext();
    EXPECT_EQ(EnabledButtons(), u"");
    EXPECT_EQ(grid.KeyField(), u"");
    EXPECT_FALSE(grid.SubTablesBelow().isVisible());
    TypeInto(grid.MainGrid(), u"Price"_s, u"'77' Down"_s);
    TryEveryRowCommand();
    EXPECT_EQ(Left(), everything);
    EXPECT_EQ(Value(u"SELECT SUM(Price) FROM tblVisits"_s).toInt(), 60);

    grid.Refresh();
    EXPECT_EQ(EnabledButtons(), changingButtons);
    EXPECT_TRUE(grid.SubTablesBelow().isVisible());
    EXPECT_TRUE(grid.MainGrid().AllowAddNew());
}

TEST_F(GridRights, TypedRowsAreChangedOnlyByAdministrators) {
    for (const QStringView role : {CDb::userRole, CDb::administratorRole}) {
        SignIn(role);
        StoreToolbar(u"qdfMain"_s);
        Open(u"qdfMain"_s);
        ASSERT_TRUE(Run(u"SELECT * FROM tblMain WHERE ID > 1"_s));
        EXPECT_TRUE(grid.SubTablesBelow().isVisible());
        TypeInto(grid.MainGrid(), u"Name"_s, u"'Ия' Down"_s);
        if (role == CDb::userRole)
            TryEveryRowCommand();
        EXPECT_EQ(Left(), everything);
        EXPECT_EQ(Value(u"SELECT Name FROM tblMain WHERE ID = 2"_s),
                  role == CDb::userRole ? u"Анна"_s : u"Ия"_s);
    }
}

TEST_F(GridRights, AStoredToolbarOpensNothingToAGuest) {
    SignIn(CDb::guestRole);
    StoreToolbar(u"qdfMain"_s);
    Open(u"qdfMain"_s);
    TypeInto(grid.MainGrid(), u"Name"_s, u"Down"_s);
    EXPECT_EQ(EnabledButtons(), u"");
    for (const Qt::Key key : {Qt::Key_F8, Qt::Key_F9, Qt::Key_F11})
        RunGridKey(grid, QKeyEvent(QEvent::KeyPress, key, {}));
    EXPECT_FALSE(grid.SqlVisible());
    EXPECT_EQ(Left(), everything);
}

TEST_F(GridRights, NoCellIsSavedWhileEditIsSwitchedOff) {
    for (const QString& sql : {
             u"ALTER TABLE tblVisits ADD COLUMN Paid YESNO"_s,
             u"ALTER TABLE tblVisits ADD COLUMN Name TEXT(50)"_s,
             u"ALTER TABLE tblVisits ADD COLUMN City TEXT(50)"_s,
         })
        db.Con().Execute(sql);
    const QStringList tables{u"tblMain"_s, u"tblVisits"_s};
    for (const QString& table : tables) {
        Set(table + u".City.Lookups"_s, u"Кимры\rТверь"_s);
        Set(table + u".City.MultipleCheck"_s, u"1"_s);
    }
    for (const bool isOn : {false, true}) {
        for (const QString& table : {u"qdfMain"_s, u"tblVisits"_s})
            StoreToolbar(table, isOn ? QStringList{u"Add"_s} : QStringList{u"Edit"_s});
        Open(u"qdfMain"_s);
        for (GridControl* rows : {grid.GetCurrentSubGrid(), &grid.MainGrid()}) {
            EXPECT_EQ(rows->AllowAddNew(), !isOn);
            TypeInto(*rows, u"Name"_s, u"'Ия' Enter"_s);
            TypeInto(*rows, u"Paid"_s, u"Space"_s);
            TypeInto(*rows, u"City"_s, u"F4"_s);
            if (QApplication::activePopupWidget())
                user.Keys(u"Space Enter"_s);
            EXPECT_TRUE(grid.CommitPending());
        }
        for (const QString& table : tables)
            for (const QString& changed : {u"Name = 'Ия'"_s, u"Paid"_s, u"City LIKE '%Кимры%'"_s})
                EXPECT_EQ(Value(u"SELECT COUNT(*) FROM %1 WHERE %2"_s.arg(table, changed)),
                          int(isOn))
                    << qPrintable(table + u' ' + changed);
    }
}
