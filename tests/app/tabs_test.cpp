/*
 * Checks how the tabs of the main window follow the stored choice of tables, and when the grid
 * behind each tab is opened, requeried, closed or given up. Choose saves a list and refreshes the
 * tabs, which is the path most tests take; others change the database directly, as another user
 * would, and then switch tabs to see whether the change is noticed. Position 0 belongs to the main
 * table even while it is hidden, so the other tables count from 1.
 */
#include "app/tabs.h"

#include "app/gridhost.h"
#include "db/settings/visibletabs.h"
#include "grid/table/commands/showrecord.h"
#include "grid/table/frmtable.h"
#include "grid/table/menus/gridmenus.h"
#include "grid/table/mygrid.h"
#include "shell.h"
#include "ui/grid/gridcontrol.h"

using namespace Qt::StringLiterals;

namespace {

struct Tabs : Shell {
    void Choose(const VisibleTabs& tabs) {
        SaveVisibleTabs(tabs);
        RefreshTabs();
    }
    int Current() const { return MainWindow().sstMain->Tab(); }
    void GoTo(int tab) { MainWindow().sstMain->SetTab(tab); }
};

}  // namespace

TEST_F(Tabs, FollowTheUsersChoice) {
    db.StoreTableCaption(u"qdfMain"_s, u"Пациенты"_s);
    db.StoreTableCaption(u"tblVisits"_s, u"Визиты"_s);
    Choose({.others = {u"tblVisits"_s, u"tblUsers"_s}});
    EXPECT_EQ(TabTexts().join(u' '), u"Пациенты Визиты tblUsers");
    EXPECT_FALSE(GetTabGrid(0)->IsClosed());
    EXPECT_TRUE(GetTabGrid(1)->IsClosed());

    GoTo(1);
    EXPECT_FALSE(GetTabGrid(1)->IsClosed());
    // Kept to show that a new caption and a hidden main tab leave the same grid object in place.
    const MyGrid* visits = GetTabGrid(1);
    db.StoreTableCaption(u"tblVisits"_s, u"Приёмы"_s);
    Choose({.mainShown = false, .others = {u"tblVisits"_s}});
    // TabTexts gives a dash for a hidden tab, here the main one, which keeps its position.
    EXPECT_EQ(TabTexts().join(u' '), u"- Приёмы");
    EXPECT_EQ(GetTabGrid(1), visits);
    EXPECT_EQ(Current(), 1);

    Choose({.others = {u"tblUsers"_s, u"tblVisits"_s}});
    EXPECT_EQ(TabTexts().join(u' '), u"Пациенты tblUsers Приёмы");
    EXPECT_EQ(GetTabGrid(1)->DbTable(), u"tblUsers");
    EXPECT_EQ(GetTabGrid(2)->objectName(), u"mgrd2");

    // One user hid it, the next one wants it.
    MainWindow().sstMain->setTabVisible(1, false);
    RefreshTabs();
    EXPECT_EQ(TabTexts().join(u' '), u"Пациенты tblUsers Приёмы");
}

TEST_F(Tabs, AreStoredOnlyWhenTheirListWasRepaired) {
    RefreshTabs();
    EXPECT_EQ(Stored(u"1.VisibleTabs"_s), u"");

    // A caption would lose its table as soon as somebody renames it.
    db.StoreTableCaption(u"tblVisits"_s, u"Визиты"_s);
    // Needs several repairs at once: the empty first entry goes, the caption Визиты becomes
    // tblVisits, qdfMain moves to the front, and tblUsers, which is marked 0, is dropped.
    db.StoreSetting(u"1.VisibleTabs"_s, u"~Визиты|1~qdfMain|1~tblUsers|0"_s);
    RefreshTabs();
    EXPECT_EQ(Stored(u"1.VisibleTabs"_s), u"qdfMain|1~tblVisits|1");
}

TEST_F(Tabs, OfMissingTablesAreToldOnceAndForgotten) {
    db.Con().Execute(u"CREATE VIEW qdfVisits AS SELECT * FROM tblVisits"_s);
    // Three cases: tblGone has nothing to show and is reported, qdfVisits exists, and qdfUsers is
    // replaced by its table tblUsers without a message. The stored list keeps the name qdfUsers,
    // and it loses tblGone, so the next refresh has nothing to report.
    Choose({.others = {u"tblGone"_s, u"qdfVisits"_s, u"qdfUsers"_s}});
    EXPECT_EQ(told.boxes, QStringList(u"Таблица 'tblGone' в базе данных не найдена!"_s));
    EXPECT_EQ(GetTabGrid(2)->DbTable(), u"tblUsers");
    db.Con().Execute(u"DROP VIEW qdfVisits"_s);
    RefreshTabs();
    EXPECT_EQ(GetTabGrid(1)->DbTable(), u"tblVisits");
    EXPECT_EQ(told.boxes.size(), 1);
    EXPECT_EQ(Stored(u"1.VisibleTabs"_s), u"qdfMain|1~qdfVisits|1~qdfUsers|1");
}

TEST_F(Tabs, AreNeverAllHidden) {
    Choose({.mainShown = false});
    EXPECT_EQ(told.boxes.size(), 1);
    EXPECT_EQ(TabTexts(), QStringList(u"qdfMain"_s));
}

TEST_F(Tabs, ShowWhatOthersAdded) {
    Choose({.others = {u"tblVisits"_s}});
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    GoTo(1);
    EXPECT_EQ(GetTabGrid(0)->RecordCount(), 0);
    GoTo(0);
    EXPECT_EQ(GetTabGrid(0)->RecordCount(), 1);
}

TEST_F(Tabs, ShowWhatWasAddedInAWindowOverThem) {
    MainWindow().show();
    RefreshTabs();
    frmTable& window = *OpenTableWindow({.dbTable = u"tblMain"_s});
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    EXPECT_EQ(GetTabGrid(0)->RecordCount(), 0);
    window.Unload();
    // Gives a refresh that the closing window has queued its turn before the count is read.
    QCoreApplication::processEvents();
    EXPECT_EQ(GetTabGrid(0)->RecordCount(), 1);
}

TEST_F(Tabs, GiveWayWhenTheirTableIsDropped) {
    Choose({.others = {u"tblVisits"_s, u"tblUsers"_s}});
    GoTo(2);
    // Takes down the tab of tblUsers as well, although only tblVisits is named. The next refresh
    // builds the tabs again from the stored list.
    CloseTable(u"tblVisits"_s);
    EXPECT_EQ(MainWindow().sstMain->count(), 1);
    EXPECT_EQ(Current(), 0);
    db.Con().Execute(u"DROP TABLE tblVisits"_s);
    Choose({.others = {u"tblUsers"_s}});
    EXPECT_EQ(TabTexts().join(u' '), u"qdfMain tblUsers");

    // The only one that showed.
    Choose({.mainShown = false, .others = {u"tblUsers"_s}});
    CloseTable(u"tblUsers"_s);
    ShowTab();
    EXPECT_EQ(GetCurrentGrid(), nullptr);
    RefreshTabs();
    EXPECT_EQ(TabTexts().join(u' '), u"- tblUsers");
}

TEST_F(Tabs, TakeTurnsByKey) {
    Choose({.mainShown = false, .others = {u"tblVisits"_s, u"tblUsers"_s}});
    EXPECT_EQ(Current(), 1);
    SelectNextMainTab();
    EXPECT_EQ(Current(), 2);
    SelectNextMainTab();
    EXPECT_EQ(Current(), 1);
}

TEST_F(Tabs, OfTablesThatOthersDeletedWaitForThem) {
    Choose({.others = {u"tblVisits"_s, u"tblUsers"_s}});
    const auto enabled = [] { return MainWindow().sstMain->isTabEnabled(1); };
    db.Con().Execute(u"DROP TABLE tblVisits"_s);
    // The missing table is noticed only on the way to its tab. The tab is disabled and the
    // selection moves on to 2; a later switch finds the new table and enables it again.
    GoTo(1);
    EXPECT_FALSE(enabled());
    EXPECT_EQ(Current(), 2);
    EXPECT_FALSE(GetTabGrid(2)->IsClosed());
    db.Con().Execute(u"CREATE TABLE tblVisits (ID INTEGER)"_s);
    GoTo(0);
    EXPECT_TRUE(enabled());
}

TEST_F(Tabs, LetGoOfATableThatWillChange) {
    // Only some of these views read tblMain. The name tblMainOld merely begins like it, so qdfOld
    // must stay open, while qdfLast names the table in brackets after a comma and qdfInside only
    // in a subquery; both must be closed.
    for (const QString& sql :
         {u"CREATE TABLE tblMainOld (ID INTEGER)"_s,
          u"CREATE VIEW qdfOld AS SELECT * FROM tblMainOld"_s,
          u"CREATE VIEW qdfLast AS SELECT v.ID FROM tblVisits AS v, [tblMain]"_s,
          u"CREATE VIEW qdfInside AS SELECT v.ID FROM tblVisits AS v "
          "WHERE v.MainID IN (SELECT ID FROM tblMain)"_s})
        db.Con().Execute(sql);
    const QStringList tables{u"qdfOld"_s, u"qdfLast"_s, u"qdfInside"_s, u"tblVisits"_s};
    Choose({.others = tables});
    const frmTable* window = OpenTableWindow({.dbTable = u"tblMain"_s});
    // Visits each tab so that its grid is open, and ends on tab 0, the only one ReopenAllGrids
    // should open again.
    for (int tab = tables.size(); tab >= 0; --tab)
        GoTo(tab);
    CloseGridsShowingTable(u"qdfMain"_s);
    QStringList open;
    for (int tab = 0; tab <= tables.size(); ++tab) {
        if (!GetTabGrid(tab)->IsClosed())
            open += GetTabGrid(tab)->DbTable();
    }
    EXPECT_EQ(open.join(u' '), u"qdfOld tblVisits");
    EXPECT_TRUE(window->Grid().IsClosed());

    ReopenAllGrids();
    EXPECT_FALSE(GetTabGrid(0)->IsClosed());
    EXPECT_TRUE(GetTabGrid(2)->IsClosed()) << "nobody looks at it";
    EXPECT_FALSE(window->Grid().IsClosed());
}

TEST_F(Tabs, AreKeptByARowThatCantBeSaved) {
    for (const QString& name : {u"Анна"_s, u"Вера"_s})
        db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('%1')"_s.arg(name));
    db.Con().Execute(u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s);
    Choose({.others = {u"tblVisits"_s}});
    GridControl& rows = GetTabGrid(0)->MainGrid();
    const auto type = [&](const QString& name) {
        rows.SetAllowUpdate(true);
        rows.SetCol(rows.FindColumn(u"Name"_s)->ColIndex());
        rows.SetEditActive(true);
        rows.SetEditText(name);
    };
    // The first row is Анна, and Вера already exists under the unique index, so the row can't be
    // saved. Both leaving the tab and closing the main window try to save it, and each must give
    // up with one message.
    type(u"Вера"_s);
    GoTo(1);
    EXPECT_EQ(Current(), 0);
    EXPECT_EQ(told.boxes.size(), 1);
    EXPECT_FALSE(MainWindow().Unload());
    EXPECT_FALSE(Program::Instance().IsEnding());
    EXPECT_EQ(told.boxes.size(), 2);
    EXPECT_EQ(rows.Columns(rows.Col()).Text(), u"Вера") << "the user can still mend it";

    type(u"Ольга"_s);
    GoTo(1);
    EXPECT_EQ(Current(), 1);
    EXPECT_EQ(Value(u"SELECT Name FROM tblMain WHERE ID = 1"_s), u"Ольга"_s);
}

TEST_F(Tabs, RecordMenuLeadsToTheTabsThatShowTheRecord) {
    ProgramGridHost gridHost;
    GridHost::Install(&gridHost);
    for (const QString& name : {u"Анна"_s, u"Вера"_s, u"Глеб"_s})
        db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('%1')"_s.arg(name));
    db.Con().Execute(u"CREATE VIEW qdfLate AS SELECT * FROM tblMain WHERE ID > 1"_s);
    Choose({.others = {u"qdfLate"_s}});
    GoTo(1);
    GoTo(0);
    MyGrid& all = *GetTabGrid(0);
    // The first record has ID 1, which qdfLate leaves out, so the menu must not offer that tab.
    EXPECT_FALSE(MakeRecordMenu(all, all.MainGrid()).Find(u"GoToTab.qdfLate"_s));
    all.MoveLast();
    EXPECT_TRUE(MakeRecordMenu(all, all.MainGrid()).Run(u"GoToTab.qdfLate"_s));
    EXPECT_EQ(Current(), 1);
    EXPECT_EQ(GetTabGrid(1)->KeyFieldValue(), 3);

    // Record 2 is in both tabs, but the one that shows the whole table is chosen, although the
    // other is current.
    ShowRecordInMainWindow(u"tblMain"_s, 2);
    EXPECT_EQ(Current(), 0);
    EXPECT_EQ(all.KeyFieldValue(), 2);
}
