/*
 * Tests the menu bar, and the menus that show and hide tabs and status bar panels. The fixture
 * fills the command table with commands that only write down how they were called, so a test
 * builds a bar, clicks items by caption and compares the recorded calls. What a bar shows follows
 * from the installed commands, the stored menu and the state of the database. A test therefore
 * changes these before it builds a bar, or calls ReviewMenuItems on a bar that exists.
 */
#include "commands/mainmenu.h"

#include "commands/barmenus.h"
#include "commands/commandtable.h"
#include "commands/usermenu.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/settings/visibletabs.h"
#include "grid/table/mygrid.h"
#include "ui/controls/maintabs.h"
#include "ui/controls/statusbar.h"
#include "ui/menus/shownmenu.h"

#include <QApplication>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

struct MainMenuTest : Practice {
    MainMenuTest() {
        db.StoreTableCaption(u"tblMain"_s, u"Пациенты"_s, true);
        // The inner lambda copies the name, because the list that the loop below runs over is gone
        // when a command is called. A call is noted as "OpenTable(qdfMain, Больные)": name,
        // parameter, caption.
        const auto run = [this](const QString& name) {
            return [this, name](const CommandCall& call) {
                calls += name + u'(' + call.parameter + u", "_s + call.caption + u')';
            };
        };
        // These two have a name but nothing to run, so the default bar shows no items for them.
        QList<Command> commands{{u"Settings"_s}, {u"OpenFile"_s}};
        for (const QString& name :
             {u"OpenDb"_s, u"BackupDb"_s, u"ChangeUser"_s, u"EndApp"_s, u"OpenTable"_s, u"About"_s})
            commands += {name, run(name)};
        InstallCommands(commands);
    }
    // The installed commands hold a pointer to this fixture, so the table is emptied before the
    // fixture dies.
    ~MainMenuTest() override { InstallCommands({}); }

    /// The whole bar: a line for each menu that shows.
    static QStringList Shown(const MainMenu& bar) {
        QStringList menus;
        for (const QAction* menu : bar.actions()) {
            if (menu->isVisible())
                menus += menu->text() + u": "_s + ::Shown(*menu->menu());
        }
        return menus;
    }
    // The caption must match the whole text, access key ampersand included. Only the first match
    // is triggered, and a missing one fails the test instead of passing unnoticed.
    static void Click(const MainMenu& bar, const QString& caption) {
        for (const QAction* menu : bar.actions()) {
            for (QAction* item : menu->menu()->actions()) {
                if (item->text() == caption)
                    return item->trigger();
            }
        }
        ADD_FAILURE() << "no item " << caption.toStdString();
    }

    MessageLog messages;
    QStringList calls;
};

TEST_F(MainMenuTest, ShowsOnlyWhatCanRun) {
    MainMenu bar;
    EXPECT_EQ(
        Shown(bar),
        QStringList({u"&Файл: Открыть базу данных... - Создать резервную копию... - Выход"_s,
                     u"&Таблицы: tblVisits Пациенты tblUsers"_s, u"&Помощь: О программе..."_s}));
    db.SetMultiuserOn(true);
    bar.ReviewMenuItems();
    EXPECT_TRUE(Shown(bar).first().endsWith(u"Смена пользователя... Выход"));

    // Without a connection the tables menu goes away, while file menu items that need a database
    // stay in brackets.
    db.Con().Close();
    bar.ReviewMenuItems();
    EXPECT_EQ(Shown(bar),
              QStringList({u"&Файл: Открыть базу данных... - (Создать резервную копию...) - "
                           u"(Смена пользователя...) Выход"_s,
                           u"&Помощь: О программе..."_s}));
}

TEST_F(MainMenuTest, HidesOnAServerWhatNeedsAFile) {
    QList<Command> commands;
    for (const QString& name : {u"CompactDb"_s, u"CreateReplica"_s, u"Synchronize"_s, u"EndApp"_s})
        commands += {name, [](const CommandCall&) {}};
    InstallCommands(commands);
    EXPECT_TRUE(Shown(MainMenu()).first().contains(u"Сжать"));
    db.SetDbEngine(Engine::SqlServer);
    EXPECT_EQ(Shown(MainMenu()).first(), u"&Файл: Выход");
    db.SetDbEngine(Engine::File);
}

TEST_F(MainMenuTest, RunsTheCommandThatAnItemNames) {
    // The fields are name, visible, enabled, caption, command and parameter. So mnuFile is visible
    // but disabled, which the isEnabled check below relies on.
    UpdateMenu(
        MenuFromText(uR"(mnuFile|1|0|Мой файл||
mnuFileItems1|1|1|&Больные|opentable|qdfMain
mnuFileItems2|1|1|О программе...|Settings|
mnuFileItems3|1|1|Открыть базу данных...||
mnuUserMenu|1|1|Своё||
mnuUserMenuItems1|1|1|-||
mnuUserMenuItems2|1|1|Опечатка|OpenTabel|qdfMain
mnuUserMenuItems3|1|1|Выход|EndApp|)"_s));
    MainMenu bar;
    // The bar keeps its own "&Файл" instead of the stored "Мой файл", and finds "opentable" in
    // spite of its letter case.
    EXPECT_EQ(Shown(bar).first(), u"&Файл: &Больные О программе... Открыть базу данных..."_s);
    // The unknown command OpenTabel is left out, and so is the separator that would have come
    // first.
    EXPECT_EQ(Shown(bar).last(), u"Своё: Выход"_s);
    EXPECT_FALSE(bar.actions().first()->isEnabled());
    for (const QString& caption : {u"&Больные"_s, u"О программе..."_s, u"Открыть базу данных..."_s})
        Click(bar, caption);
    // Items whose command is empty or has nothing to run are resolved by their caption: "О
    // программе..." names Settings but runs About.
    EXPECT_EQ(calls, QStringList({u"OpenTable(qdfMain, Больные)"_s, u"About(, О программе...)"_s,
                                  u"OpenDb(, Открыть базу данных...)"_s}));
}

TEST_F(MainMenuTest, AnAmpersandInANameIsNoAccessKey) {
    db.StoreTableCaption(u"tblMain"_s, u"Мать & дитя"_s, true);
    const MainMenu bar;
    // Qt shows "&&" as one ampersand; the command must still get the plain caption.
    Click(bar, u"Мать && дитя"_s);
    EXPECT_EQ(calls.size(), 1);
    EXPECT_TRUE(calls.value(0).endsWith(u", Мать & дитя)")) << calls.join(u' ').toStdString();
}

TEST_F(MainMenuTest, TabsAndPanelsAreSwitchedByMenus) {
    MainTabs tabs;
    tabs.SetTabs(2);
    for (const int tab : {0, 1}) {
        tabs.setTabText(tab, tab ? u"Визиты"_s : u"Пациенты"_s);
        auto* grid = new MyGrid(tabs.widget(tab));
        grid->SetDbTable(tab ? u"tblVisits"_s : u"qdfMain"_s);
    }
    EXPECT_TRUE(MakeTabsMenu(tabs).Run(u"qdfMain"_s));
    EXPECT_FALSE(tabs.isTabVisible(0));
    // Pairs of table and 0 or 1, joined by "~": the first tab is hidden, the second shown.
    EXPECT_EQ(Stored(u"1.VisibleTabs"_s), u"qdfMain|0~tblVisits|1"_s);
    EXPECT_EQ(MakeTabsMenu(tabs).Find(u"qdfMain"_s)->checked, false);
    EXPECT_FALSE(MakeTabsMenu(tabs).Run(u"tblVisits"_s)) << "the last one stays";

    StatusBar bar;
    bar.AddPanel(u"Main"_s, u"Статус"_s);
    bar.AddPanel(u"User"_s, u"Пользователь"_s);
    EXPECT_FALSE(MakeStatusBarMenu(bar).Run(u"Main"_s));
    EXPECT_TRUE(MakeStatusBarMenu(bar).Run(u"User"_s));
    EXPECT_EQ(Stored(u"1.StatusBarPanels"_s), u"1 0"_s);

    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    for (const PopupMenu& menu : {MakeTabsMenu(tabs), MakeStatusBarMenu(bar)}) {
        // Items without an id are passed over; the others must be disabled for this role.
        for (const PopupItem& item : menu.Items())
            EXPECT_FALSE(!item.id.isEmpty() && item.enabled) << item.id.toStdString();
    }
}
