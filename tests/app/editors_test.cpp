/*
 * Works the editors of the menu, the toolbar and the status bar as a user does, with clicks and
 * keys, then compares the stored settings and the rebuilt bars. RunProgram gets its steps in
 * order: the first opens an editor, the next works in it and closes it with cmdOK. Settings of one
 * user start with the user's number, so "2.Menu" is Anna's menu. The fixture signs in Anna as
 * administrator; SignIn changes the user in the middle of a test.
 */
#include "app/builtincommands.h"
#include "app/builtinwindows.h"
#include "app/tabs.h"
#include "commands/editors/frmstatusbar.h"
#include "commands/editors/frmtoolbar.h"
#include "commands/mainmenu.h"
#include "commands/statuspanels.h"
#include "commands/usermenu.h"
#include "db/users/rights.h"
#include "grid/dialogs/listeditor.h"
#include "grid/table/commands/gridcommands.h"
#include "grid/table/commands/toolbarmenu.h"
#include "grid/table/mygrid.h"
#include "shell.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QPushButton>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

// These numbers are also the prefixes of the settings: 1 in "1.Menu", 2 in "2.StatusBarPanels".
constexpr int guest = 1, anna = 2, petr = 3;

struct Editors : Shell {
    Editors() {
        InstallCommands(BuiltInCommands());
        InstallGridWindows(BuiltInGridWindows());
        db.StoreTableCaption(u"tblMain"_s, u"Пациенты"_s, true);
        SignIn(anna, CDb::administratorRole);
    }
    // The editors go first, while the commands and grid windows they were opened with are still
    // installed.
    ~Editors() override {
        UnloadFormsExcept({u"frmMain"_s});
        InstallGridWindows({});
        InstallCommands({});
    }

    // The order matters: LoadPermissions is given no user, so the user must be set before it, and
    // the tabs and toolbars are rebuilt last to show what the new rights allow.
    void SignIn(int id, QStringView role) {
        db.SetUser({.id = id, .role = role.toString()});
        LoadPermissions();
        RefreshTabs();
        RebuildAllToolbars();
    }

    // Takes the last of the loaded windows, so List, Press and ClickCell work only while an editor
    // is open.
    static QWidget& Editor() { return *LoadedWindows().last(); }
    static ListEditor& List() { return *Editor().findChild<ListEditor*>(); }
    static void Press(const QString& button) {
        user.Click(*Editor().findChild<QPushButton*>(button));
    }
    /// Clicks a cell in the last row that holds the text.
    static void ClickCell(const QString& text, const QString& field) {
        const TextRows rows = List().Rows();
        for (int row = int(rows.size()) - 1; row >= 0; --row) {
            if (rows[row].contains(text))
                return user.Click(CellOf(List().Grid(), row, field));
        }
        // Marks the test as failed but lets it go on, so the steps that follow can still close the
        // editor.
        ADD_FAILURE() << "no row " << text.toStdString();
    }
    static QAction* Button(const QString& key) {
        return GetTabGrid(0)->MainToolbar().findChild<QAction*>(key);
    }
    /// Returns the parameters or else the captions of a stored menu's visible items.
    static QString ItemsOf(const QString& title) {
        QStringList items;
        for (const MenuItemRecord& record : GetUserMenu()) {
            if (record.IsItemOf(title) && record.visible && !record.IsSeparator())
                items += record.parameter.isEmpty() ? record.caption : record.parameter;
        }
        return items.join(u',');
    }
};

}  // namespace

// Hides one table, moves another to the top, adds and deletes an item and adds one that stays. A
// table created after that must still turn up in the menu without disturbing these choices.
TEST_F(Editors, HiddenMovedAndOwnItemsSurviveANewTable) {
    db.Con().Execute(u"CREATE TABLE tblDrugs (ID INTEGER)"_s);
    told.answer = true;
    RunProgram({[] { RunCommand(u"SetMenu"_s); },
                [] {
                    ClickCell(u"tblDrugs"_s, u"Visible"_s);
                    ClickCell(u"tblVisits"_s, u"Name"_s);
                    // Nine steps are meant to bring tblVisits to the top of its menu; the check
                    // below wants it first.
                    for (int step = 0; step < 9; ++step)
                        Press(u"cmdMoveUp"_s);
                    // The selected row decides where cmdAdd puts the new item: in mnuUserMenu.
                    ClickCell(u"mnuUserMenu"_s, u"Name"_s);
                    Press(u"cmdAdd"_s);
                    user.Type(u"Лишний"_s);
                    Press(u"cmdDelete"_s);
                    Press(u"cmdAdd"_s);
                    // The three tabs lead from the caption to the command, where "sett" is enough
                    // to choose Settings.
                    user.Type(u"Касса\t\t\tsett"_s);
                    Press(u"cmdOK"_s);
                }});
    // Deleting the added item is the one step that asks.
    EXPECT_EQ(told.questions.size(), 1);
    db.Con().Execute(u"CREATE TABLE tblAids (ID INTEGER)"_s);
    const QString tables = ItemsOf(u"mnuTables"_s);
    EXPECT_TRUE(tables.startsWith(u"tblVisits,") && tables.contains(u"tblAids") &&
                !tables.contains(u"tblDrugs"))
        << tables.toStdString();
    EXPECT_TRUE(ItemsOf(u"mnuUserMenu"_s).endsWith(u"Касса"));
    EXPECT_EQ(GetUserMenu().last().command, u"Settings");
    EXPECT_FALSE(Stored(u"2.Menu"_s).contains(u"Лишний"));
}

// In the stored text "~" divides the buttons and "|" the fields of a button, so a caption with "|"
// would shift the fields behind it. The editor has to refuse it, stay open and store nothing until
// the caption is changed.
TEST_F(Editors, ToolbarRefusesSeparatorsAndStoresALongOpenCell) {
    Set(u"2.qdfMain.ToolbarFullString"_s, u"Add||Новая||1|1|||~Print||Печать||0|1|||"_s);
    // With 305 characters the path is longer than the 255 that a short text column holds, and it
    // must be stored uncut.
    const QString path = u"/bin/"_s + QString(300, u'x');
    RunProgram({[&] {
                    frmToolbar::FormOpen(
                        *GetTabGrid(0), {{.key = {}, .command = u"OpenFile"_s, .parameter = path}});
                },
                [&] {
                    user.Type(u"А|Б"_s);
                    Press(u"cmdOK"_s);
                    EXPECT_FALSE(told.boxes.isEmpty());
                    EXPECT_FALSE(Stored(u"2.qdfMain.ToolbarFullString"_s).contains(u"UDB1"));
                    user.Type(u"А"_s);
                    Press(u"cmdOK"_s);
                }});
    const QString stored = Stored(u"2.qdfMain.ToolbarFullString"_s);
    // Section -1 is the text behind the last "~", which is the button just added.
    EXPECT_EQ(stored.section(u'~', -1), u"UDB1||А|UNDEFINED|1|1|OpenFile|"_s + path + u'|');
    EXPECT_TRUE(stored.contains(u"~TableProp|")) << "a button without a row was lost";
    // The setting above left the third field of Add empty; the editor writes the button's own
    // image, ADD, into it.
    EXPECT_TRUE(stored.startsWith(u"Add||Новая|ADD|")) << "the default image was lost";
    EXPECT_TRUE(Button(u"UDB1"_s));
}

TEST_F(Editors, ToolbarListsItsButtonsAsShownAndAddsSeparatorsOfItsOwn) {
    Set(u"2.qdfMain.ToolbarFullString"_s, u"Print||Печать||1|1|||~Add||Новая||1|1|||"_s);
    RunProgram({[&] { frmToolbar::FormOpen(*GetTabGrid(0)); },
                [&] {
                    // The setting names Print first, but the list follows the toolbar on screen,
                    // where Add comes first.
                    EXPECT_EQ(List().Rows().first().first(), u"Add");
                    // The separator is added before the button, so it must end up last but one.
                    Press(u"cmdAddSeparator"_s);
                    Press(u"cmdAdd"_s);
                    Press(u"cmdOK"_s);
                }});
    const QList<QAction*> buttons = GetTabGrid(0)->MainToolbar().actions();
    EXPECT_EQ(buttons.last()->objectName(), u"UDB1");
    EXPECT_TRUE(buttons.at(buttons.size() - 2)->isSeparator());
}

TEST_F(Editors, ToolbarMenuHidesAButtonAndKeepsTheCaptions) {
    Set(u"2.qdfMain.ToolbarCaptionsVisible"_s, u"2"_s);
    // Running the item of a visible button hides it. The grids are then closed and reopened, so
    // that the button's state comes from the settings and not from the old toolbar.
    EXPECT_TRUE(MakeToolbarMenu(*GetTabGrid(0)).Run(u"Refresh"_s));
    CloseAllGrids();
    ReopenAllGrids();
    EXPECT_FALSE(Button(u"Refresh"_s)->isVisible());
    EXPECT_EQ(Stored(u"2.qdfMain.ToolbarCaptionsVisible"_s), u"2");

    Set(u"3.tblMain.ToolbarFullString"_s, u"a~b"_s);
    Set(u"3.tblVisits.ToolbarFullString"_s, u"a~b"_s);
    // Neither of the two settings above belongs to Anna or names qdfMain, yet at most one of them
    // may be left: the deletion reaches other users and another name of the table.
    DeleteStoredToolbars(u"qdfMain"_s);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings WHERE SettingName LIKE '%FullString'"_s), 1);
}

// Copied bars bring their look but no rights. The guest sees the hidden button hidden, yet can
// neither delete, nor edit the menu or the toolbar, nor store or copy bars for anybody.
TEST_F(Editors, CopiesOfTheAdministratorsBarsGiveAGuestNothing) {
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    MakeToolbarMenu(*GetTabGrid(0)).Run(u"Refresh"_s);
    CopyUserToolbar(anna, {guest}, u"qdfMain"_s, 0);
    CopyUserMenu(anna, {guest});
    const QString menu = Stored(u"1.Menu"_s);
    // Makes sure that the copy does hold the command, so its refusal below comes from the rights
    // and not from a missing item.
    ASSERT_TRUE(menu.contains(u"SetMenu"));

    SignIn(guest, CDb::guestRole);
    EXPECT_FALSE(Button(u"Refresh"_s)->isVisible());
    // A question would be answered Yes, so only the missing rights protect the record.
    told.answer = true;
    for (const QString& key : {u"Duplicate"_s, u"Delete"_s, u"DeleteAll"_s}) {
        EXPECT_FALSE(Button(key)->isEnabled()) << key.toStdString();
        // The call names the key and doesn't go through the disabled button, so the command itself
        // has to refuse.
        PressToolbarButton(*GetTabGrid(0), key);
    }
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 1);
    RunCommand(u"SetMenu"_s);
    EXPECT_FALSE(IsFormLoaded(u"frmMenu"_s));
    EXPECT_FALSE(MakeToolbarMenu(*GetTabGrid(0)).Run(u"Refresh"_s));
    EXPECT_THROW(StoreUserMenu(guest, {}), DbError);
    EXPECT_THROW(StoreUserToolbar(guest, {u"qdfMain"_s}, {}), DbError);
    EXPECT_THROW(CopyStatusPanels(anna, {guest}), DbError);
    EXPECT_EQ(Stored(u"1.Menu"_s), menu);
}

TEST_F(Editors, StatusPanelsAreCompletedAndCopiedEvenWhenUnset) {
    Set(u"2.StatusBarPanels"_s, u"1 0 -1"_s);
    RunProgram({[] { frmStatusBar::FormOpen(*MainWindow().staMain); }, [] { Press(u"cmdOK"_s); }});
    // The -1 is written back as 1, and five zeros fill the three stored panels up to eight.
    EXPECT_EQ(Stored(u"2.StatusBarPanels"_s), u"1 0 1 0 0 0 0 0");
    // Anna is among the receivers of her own panels, which must not cost her the setting.
    CopyStatusPanels(anna, {guest, anna});
    EXPECT_EQ(Stored(u"1.StatusBarPanels"_s), u"1 0 1 0 0 0 0 0");
    // Petr has stored no panels. Copying that takes the guest's setting away and does not leave
    // the earlier copy.
    CopyStatusPanels(petr, {guest});
    EXPECT_EQ(Stored(u"1.StatusBarPanels"_s), QString());
    EXPECT_NE(Stored(u"2.StatusBarPanels"_s), QString());
}
