#include "app/tabs.h"

#include "db/visibletabs.h"
#include "grid/mygrid.h"
#include "shell.h"
#include "ui/controls/listbox.h"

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
    db.UpdateTableCaption(u"qdfMain"_s, u"Пациенты"_s);
    db.UpdateTableCaption(u"tblVisits"_s, u"Визиты"_s);
    Choose({.others = {u"tblVisits"_s, u"tblUsers"_s}});
    EXPECT_EQ(TabTexts().join(u' '), u"Пациенты Визиты tblUsers");
    EXPECT_FALSE(GetTabGrid(0)->IsClosed());
    EXPECT_TRUE(GetTabGrid(1)->IsClosed());

    GoTo(1);
    EXPECT_FALSE(GetTabGrid(1)->IsClosed());
    const MyGrid* visits = GetTabGrid(1);
    db.UpdateTableCaption(u"tblVisits"_s, u"Приёмы"_s);
    Choose({.mainShown = false, .others = {u"tblVisits"_s}});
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

TEST_F(Tabs, OfMissingTablesAreToldOnceAndForgotten) {
    db.Con().Execute(u"CREATE VIEW qdfVisits AS SELECT * FROM tblVisits"_s);
    Choose({.others = {u"tblGone"_s, u"qdfVisits"_s, u"qdfUsers"_s}});
    EXPECT_EQ(told.boxes, QStringList(u"Таблица 'tblGone' в базе данных не найдена!"_s));
    EXPECT_EQ(GetTabGrid(2)->DbTable(), u"tblUsers");
    db.Con().Execute(u"DROP VIEW qdfVisits"_s);
    RefreshTabs();
    EXPECT_EQ(GetTabGrid(1)->DbTable(), u"tblVisits");
    EXPECT_EQ(told.boxes.size(), 1);
    EXPECT_EQ(Stored(u"1.VisibleTabs"_s), u"qdfMain|1~qdfVisits|1~qdfUsers|1");
}

TEST_F(Tabs, AreChosenFromAListOfCaptions) {
    db.UpdateTableCaption(u"qdfMain"_s, u"Пациенты"_s);
    db.UpdateTableCaption(u"tblVisits"_s, u"Визиты"_s);
    Choose({.others = {u"tblVisits"_s}});
    told.answer = false;
    ListBox list;
    list.SetEntries({{.text = u"Пациенты"_s}, {.text = u"Визиты"_s, .ticked = true}});
    EXPECT_TRUE(SaveVisibleTabs(list));
    EXPECT_EQ(TabTexts().join(u' '), u"- Визиты");
    EXPECT_TRUE(IsTabVisible(u"qdfMain"_s));
    EXPECT_TRUE(told.questions.isEmpty());

    list.SetTicked(1, false);
    EXPECT_TRUE(SaveVisibleTabs(list));
    EXPECT_EQ(TabTexts().join(u' '), u"Пациенты -") << "never all hidden";
    EXPECT_EQ(Current(), 0);
    EXPECT_EQ(told.boxes.size(), 1);
    list.SetTicked(1, true);
    EXPECT_TRUE(SaveVisibleTabs(list));
    EXPECT_EQ(Current(), 1);

    list.Insert(2, {.text = u"tblUsers"_s, .ticked = true});
    EXPECT_TRUE(SaveVisibleTabs(list, 7));
    EXPECT_TRUE(told.questions.isEmpty()) << "another user's";
    EXPECT_TRUE(SaveVisibleTabs(list));
    EXPECT_EQ(told.questions.size(), 1);
    EXPECT_EQ(Stored(u"1.VisibleTabs"_s), u"qdfMain|0~tblVisits|1~tblUsers|1");
    EXPECT_FALSE(IsTabVisible(u"tblUsers"_s));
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

TEST_F(Tabs, GiveWayWhenTheirTableIsDropped) {
    Choose({.others = {u"tblVisits"_s, u"tblUsers"_s}});
    GoTo(2);
    CloseTable(u"tblVisits"_s);
    EXPECT_EQ(MainWindow().sstMain->count(), 1);
    EXPECT_EQ(Current(), 0);
    db.Con().Execute(u"DROP TABLE tblVisits"_s);
    Choose({.others = {u"tblUsers"_s}});
    EXPECT_EQ(TabTexts().join(u' '), u"qdfMain tblUsers");
}

TEST_F(Tabs, TakeTurnsByKey) {
    Choose({.mainShown = false, .others = {u"tblVisits"_s, u"tblUsers"_s}});
    EXPECT_EQ(Current(), 1);
    SelectNextMainTab();
    EXPECT_EQ(Current(), 2);
    SelectNextMainTab();
    EXPECT_EQ(Current(), 1);
}
