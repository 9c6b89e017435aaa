/*
 * Works the settings window with mouse and keyboard and checks the stored settings, the tabs of
 * the main window and the grids already open. The fixture signs in Anna as administrator and gives
 * her three tabs, qdfMain, tblVisits and tblUsers. Questions and boxes land in the shared message
 * log, while the nested host supplies the table to be added and counts requests to exit. Tests
 * tell apart what Apply shows at once, what only OK stores, and what must stay as it was for other
 * users or tables.
 */
#include "app/builtincommands.h"
#include "app/tabs.h"
#include "db/settings/visibletabs.h"
#include "db/users/rights.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablepage.h"
#include "shell.h"
#include "ui/controls/combobox.h"
#include "ui/controls/listbox.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"
#include "util/machine/regstore.h"

#include <QAbstractButton>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

// These ids are also the prefixes of each user's settings, as in "2.VisibleTabs" for Anna.
constexpr int guest = 1, anna = 2, petr = 3;

struct SettingsDialog : Shell {
    /// Answers the list of tables, and counts the exits instead of ending the tests.
    struct Program : ProgramHost {
        // Members are built after the Shell base, so this host is installed later than the one of
        // Shell.
        Program() { Install(this); }
        QString ChooseFromList(const ListChoice&) override { return chosen; }
        void ExitApp(bool) override { ++exits; }
        QString chosen;
        int exits = 0;
    };

    // The user has to be set before SaveVisibleTabs, since the tabs are stored under her id.
    // RefreshTabs comes last, when captions, rights and tabs are all in place.
    SettingsDialog() {
        InstallCommands(BuiltInCommands());
        db.Con().Execute(u"CREATE VIEW qdfVisits AS SELECT * FROM tblVisits"_s);
        db.StoreTableCaption(u"tblMain"_s, u"Пациенты"_s, true);
        db.StoreTableCaption(u"tblVisits"_s, u"Визиты (все)"_s, true);
        db.SetUser({.id = anna, .role = CDb::administratorRole.toString()});
        LoadPermissions();
        SaveVisibleTabs({.others = {u"tblVisits"_s, u"tblUsers"_s}});
        RefreshTabs();
    }
    // The body runs before the Shell base is destroyed, so the other windows close while the main
    // window still exists. The history switch is turned off because one test leaves it on.
    ~SettingsDialog() override {
        UnloadFormsExcept({u"frmMain"_s});
        InstallCommands({});
        db.SetUpdatesHistoryOn(false);
    }

    static void Open() { RunCommand(u"Settings"_s, {.parameter = u"VisibleTabs"_s}); }
    static bool IsOpen() { return IsFormLoaded(u"frmSettings"_s); }
    template <class T = QWidget>
    static T& Control(const char* name) {
        // The window must be open and hold a control of this name and type; the result of the
        // search is used without a check.
        return *FindWindow(u"frmSettings"_s)->findChild<T*>(QLatin1String(name));
    }
    static void Click(const char* name) {
        user.Click({Control(name), {8, Control(name).height() / 2}});
    }
    // Ctrl+A selects the old text so that typing replaces it. A "\n" at the end of the text serves
    // as Enter.
    static void Retype(const char* name, const QString& text) {
        Click(name);
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(text);
    }

    Program program;
};

}  // namespace

TEST_F(SettingsDialog, HidesAndBringsBackOwnTabsAtOnce) {
    Open();
    // Unticks all three tabs, one after the other. OK is refused, and the next Space ticks the
    // third again because the list still stands on it.
    user.Keys(u"Space Down Space Down Space"_s);
    Click("cmdOK");
    EXPECT_EQ(told.boxes, QStringList(u"Как минимум одна вкладка должна быть показана!"_s));
    user.Keys(u"Space Enter"_s);
    EXPECT_FALSE(IsOpen());
    EXPECT_EQ(TabTexts().join(u'|'), u"-|-|tblUsers");
    EXPECT_EQ(MainWindow().sstMain->Tab(), 2);
    EXPECT_TRUE(IsTabVisible(u"qdfMain"_s));

    Open();
    user.Keys(u"Down Space"_s);
    Click("cmdApply");
    EXPECT_EQ(TabTexts().join(u'|'), u"-|Визиты (все)|tblUsers");
    // The first answer names a table that doesn't exist and adds the second box to the log. The
    // second has two pairs of brackets, and the table name is in the last.
    for (const QString& answer : {u"Нет (tblGone)"_s, u"Визиты (все) (qdfVisits)"_s}) {
        program.chosen = answer;
        Click("cmdVisibleTabsAdd");
    }
    Click("cmdCancel");
    EXPECT_EQ(told.boxes.size(), 2);
    // The added tab is stored although the dialog was left with Cancel.
    EXPECT_EQ(Stored(u"2.VisibleTabs"_s), u"qdfMain|0~tblVisits|1~tblUsers|1~qdfVisits|1");
    EXPECT_EQ(GetTabGrid(3)->DbTable(), u"qdfVisits");
    EXPECT_TRUE(told.questions.isEmpty());
}

TEST_F(SettingsDialog, EditsAnotherUserAndLeavesTheMainWindowAlone) {
    Set(u"Multiuser"_s, u"1"_s);
    told.answer = true;
    Open();
    auto& users = Control<ComboBox>("cboUser");
    users.setCurrentIndex(users.findData(petr));
    Control<ListBox>("lstVisibleTabs").SetListIndex(2);
    Click("cmdVisibleTabsDelete");
    EXPECT_EQ(told.questions,
              QStringList(u"Удалить вкладку \"tblUsers\" у пользователя \"Пётр\"?"_s));
    Click("chkAllowGrouping");
    Click("cmdApply");
    EXPECT_EQ(Stored(u"3.AllowGrouping"_s), u"1");
    // The box was ticked for Petr, so Anna's open grid must not change, nor may her last tab
    // disappear.
    EXPECT_FALSE(GetTabGrid(0)->AllowGrouping());
    EXPECT_EQ(TabTexts().last(), u"tblUsers");

    Click("cmdVisibleTabsSetForAll");
    // Petr's list, now without tblUsers, replaces the lists of all three users, his own included.
    for (const int id : {guest, anna, petr})
        EXPECT_EQ(Stored(u"%1.VisibleTabs"_s.arg(id)), u"qdfMain|1~tblVisits|1");
    EXPECT_TRUE(told.boxes.last().endsWith(u"всех 3 пользователей."));
    EXPECT_EQ(program.exits, 0);
}

TEST_F(SettingsDialog, StoresEverythingBeforeItOffersARestart) {
    told.answer = true;
    Open();
    user.Keys(u"Down Down"_s);
    Click("cmdVisibleTabsMoveUp");
    // tblUsers has moved from the third place to the second and can go no higher, as qdfMain keeps
    // the first.
    EXPECT_FALSE(Control("cmdVisibleTabsMoveUp").isEnabled());
    Click("chkMultiuser");
    Click("cmdApply");
    // The host only counts exits, so the dialog is still there for the OK that follows. Apply asks
    // for the first exit because of the tabs, OK for the second.
    EXPECT_EQ(program.exits, 1);
    EXPECT_EQ(Stored(u"Multiuser"_s), u"") << "only OK switches it";
    Click("cmdOK");
    EXPECT_EQ(program.exits, 2);
    EXPECT_EQ(Stored(u"Multiuser"_s), u"1");
    EXPECT_EQ(Stored(u"2.VisibleTabs"_s), u"qdfMain|1~tblUsers|1~tblVisits|1");
}

TEST_F(SettingsDialog, ReachesOpenGridsButKeepsTheirOwnWayOfEditing) {
    Set(u"qdfMain.EditInForm"_s, u"1"_s);
    // The grid has to be opened again to take up the setting just stored.
    GetTabGrid(0)->CloseGrid();
    GetTabGrid(0)->OpenGrid();
    Open();
    for (const char* name : {"chkFilterButtonsVisible", "chkAllowGrouping", "cmdApply"})
        Click(name);
    const MyGrid& grid = *GetTabGrid(0);
    EXPECT_TRUE(grid.FilterButtonsVisible() && grid.AllowGrouping() && grid.EditInForm());
    // Switches the general setting over and back, applying it each time. The table has its own
    // EditInForm, so its grid must not follow.
    for (const char* name : {"chkEditInForm", "cmdApply", "chkEditInForm", "cmdApply"})
        Click(name);
    EXPECT_TRUE(grid.EditInForm()) << "trying it out changes nothing";
}

TEST_F(SettingsDialog, ChangesTheWayOfEditingInOpenTablesAndSubTables) {
    Set(u"EditInForm"_s, u"1"_s);
    Set(u"qdfMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s);
    Set(u"qdfMain.City.LookupsTable"_s, u"tblMain"_s);
    Set(u"qdfMain.City.LookupsTableField"_s, u"Name"_s);
    const MyGrid& grid = *GetTabGrid(0);
    GetTabGrid(0)->CloseGrid();
    GetTabGrid(0)->OpenGrid();
    Open();
    // The setting starts as 1, so the first click turns it off and the second on. Cells can be
    // edited in the grid only while the form is not used, hence AllowUpdate is the opposite; the
    // lookup list of City stays in both cases.
    for (const bool inForm : {false, true}) {
        Click("chkEditInForm");
        Click("cmdApply");
        EXPECT_EQ(grid.EditInForm(), inForm);
        EXPECT_EQ(grid.MainGrid().AllowUpdate(), !inForm);
        EXPECT_TRUE(grid.MainGrid().FindColumn(u"City"_s)->DropDown());
        EXPECT_EQ(SubTablePage::Of(*grid.GetCurrentSubGrid())->EditInForm(), inForm);
    }
}

TEST_F(SettingsDialog, StartsTheHistoryOnlyWithItsTable) {
    Open();
    // With the answer no, the box must untick itself again; only then does the click of the second
    // pass turn it on.
    for (const bool answer : {false, true}) {
        told.answer = answer;
        Click("chkUpdatesHistory");
        Click("cmdApply");
        EXPECT_EQ(db.UpdatesHistoryOn(), answer);
        EXPECT_EQ(Control<QAbstractButton>("chkUpdatesHistory").isChecked(), answer);
    }
}

TEST_F(SettingsDialog, StaysOpenWhenNothingCouldBeStored) {
    Open();
    Click("chkRefreshByTimer");
    // The letter is not accepted, so "12a0" ends up as 120, the value checked at the end.
    Retype("txtRefreshByTimerSeconds", u"12a0"_s);
    Retype("txtDocumentsFolder", u"/proc\n"_s);
    EXPECT_EQ(told.boxes.size(), 1);
    EXPECT_TRUE(Control("txtDocumentsFolder").hasFocus());
    Retype("txtDocumentsFolder", folder.path());
    Connection other;
    other.Open(path);
    // An open transaction of a second connection keeps the dialog from storing. After the rollback
    // the same entries go through with another OK.
    other.Begin();
    Click("cmdOK");
    other.Rollback();
    EXPECT_EQ(told.errors.size(), 1);
    EXPECT_EQ(Stored(u"RefreshByTimer"_s), u"");
    ASSERT_TRUE(IsOpen());
    Click("cmdOK");
    EXPECT_EQ(Stored(u"RefreshByTimerSeconds"_s), u"120");
}

TEST_F(SettingsDialog, OffersAGuestHisOwnSwitchesOnly) {
    Set(u"Multiuser"_s, u"1"_s);
    db.SetUser({.id = guest, .role = CDb::guestRole.toString()});
    Open();
    for (const char* name : {"chkMultiuser", "txtConn", "cmdFormula", "cboUser", "lstVisibleTabs"})
        EXPECT_FALSE(Control(name).isEnabled()) << name;
    Click("chkKeepPoz");
    Click("cmdOK");
    EXPECT_TRUE(db.KeepPoz());
    EXPECT_TRUE((told.errors + told.questions).isEmpty());
}

TEST_F(SettingsDialog, MendsTheConnectionStringWithoutADatabase) {
    SaveRegSetting(u"ConnectionString"_s, u"Data Source=/нет.mdb"_s);
    CloseAllGrids();
    db.CloseConnection();
    // The path given here is a good one, yet the connection string in the registry goes first, so
    // the error names its missing file.
    db.ConnectToDb({.path = path});
    ASSERT_FALSE(db.IsOpen());
    EXPECT_TRUE(told.errors.join(u' ').contains(u"/нет.mdb"));
    Open();
    Retype("txtConn", u"Data Source=%1\n"_s.arg(path));
    EXPECT_EQ(GetRegSetting(u"ConnectionString"_s), u"Data Source="_s + path);
    EXPECT_EQ(told.questions.size(), 1);
}
