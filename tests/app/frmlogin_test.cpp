/*
 * Signs in through the login window and checks who is let in and what a change of user does to the
 * open program. The window blocks its caller until it is closed, so RunWhile schedules the user's
 * actions before it opens the window. AskWhile adds the result to that: the user signed in, or
 * nothing after Cancel.
 */
#include "app/frmlogin.h"

#include "app/builtincommands.h"
#include "app/tabs.h"
#include "commands/commandtable.h"
#include "db/passwords.h"
#include "grid/table/mygrid.h"
#include "shell.h"
#include "ui/menus/menuarray.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"
#include "util/text/quote.h"

#include <QDialogButtonBox>
#include <QEventLoop>
#include <QPushButton>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

struct Login : Shell {
    // All users get the same password, so a test can sign in as anyone with "тайна".
    Login() {
        db.Con().Execute(u"ALTER TABLE tblUsers ADD COLUMN UserPassword TEXT(255) WITH COMP"_s);
        db.Con().Execute(u"UPDATE tblUsers SET UserPassword = "_s +
                         QuoteValue(ToStoredPassword(u"тайна"_s)));
    }

    static void Press(AppWindow& window, QDialogButtonBox::StandardButton button) {
        window.findChild<QDialogButtonBox*>()->button(button)->click();
    }
    /// What the user does when the window is there.
    static void RunWhile(const std::function<void(AppWindow&)>& user,
                         const std::function<void()>& ask) {
        QEventLoop program;
        QTimer::singleShot(0, &program, [&] {
            // This has to be scheduled before ask(), which returns only when the window closes.
            // The timer fires in the window's own event loop, when FindWindow can find it.
            QTimer::singleShot(0, &program, [&] { user(*FindWindow(u"frmLogin"_s)); });
            ask();
            // Reached once the window is closed; it ends the exec() below and with it RunWhile.
            program.quit();
        });
        program.exec();
    }
    static std::optional<CDb::User> AskWhile(const std::function<void(AppWindow&)>& user) {
        std::optional<CDb::User> signedIn;
        RunWhile(user, [&] { signedIn = frmLogin::Ask(); });
        return signedIn;
    }
};

}  // namespace

TEST_F(Login, LetsInWhoKnowsThePassword) {
    const std::optional<CDb::User> signedIn = AskWhile([&](AppWindow& window) {
        auto* users = window.findChild<QComboBox*>();
        user.Click(*users);
        // The index is read once, before the first key, because the open list only takes over the
        // choice with Return. From index 0 to index 2 that makes two presses.
        for (int i = users->currentIndex(); i < users->findText(u"Пётр"_s); ++i)
            user.Press(Qt::Key_Down);
        user.Press(Qt::Key_Return);
        auto* password = window.findChild<QLineEdit*>(u"txtPassword"_s);
        // Typed into the list of users, which has just closed, these letters would choose "Гость".
        user.Type(u"гроза\n"_s);
        // A wrong password opens a box but leaves the window open, so the same window takes the
        // second try.
        EXPECT_EQ(told.boxes, QStringList(u"Неверное имя пользователя или пароль!"_s));
        password->setText(u"тайна"_s);
        Press(window, QDialogButtonBox::Ok);
    });
    ASSERT_TRUE(signedIn);
    EXPECT_EQ(signedIn->name, u"Пётр");
    EXPECT_FALSE(IsFormLoaded(u"frmLogin"_s));
}

TEST_F(Login, LetsNobodyInWhoCancels) {
    EXPECT_FALSE(AskWhile([](AppWindow& window) { Press(window, QDialogButtonBox::Cancel); }));
    // Closing the window by its frame counts as Cancel.
    EXPECT_FALSE(AskWhile([](AppWindow& window) { window.close(); }));
}

TEST_F(Login, AsAnotherUserBringsHisTabsAndMenu) {
    ProgramOpeningScreen screen;
    OpeningScreen::Install(&screen);
    InstallCommands(BuiltInCommands());
    db.StoreOwnSetting(u"AppTitle"_s, u"Orlanda"_s);
    db.StoreOwnSetting(u"Multiuser"_s, u"1"_s);
    // Each user has tabs of his own: the last one is tblVisits for user 1 and tblUsers for user 2,
    // which tells them apart on screen.
    db.StoreOwnSetting(u"1.VisibleTabs"_s, u"qdfMain|1~tblVisits|1"_s);
    db.StoreOwnSetting(u"2.VisibleTabs"_s, u"qdfMain|1~tblUsers|1"_s);
    db.ConnectToDb({.path = path, .user = CDb::User{2, u"Анна"_s, u"Администратор"_s}});
    QMenu& file = *MainWindow().findChild<QMenu*>(u"mnuFile"_s);
    // Sums up what depends on the user: the name, the last tab and whether compacting is offered.
    // The menu item is looked up on each call, since a change of user may replace it.
    const auto state = [&] {
        const QAction* compact = FindMenuItemByCaption(file, u"Сжать текущую базу данных..."_s);
        return QStringList{db.UserName(), TabTexts().last(),
                           compact && compact->isEnabled() ? u"compacts"_s : u"-"_s};
    };
    const auto change = [&] { FindMenuItemByCaption(file, u"Смена пользователя..."_s)->trigger(); };
    const QStringList ofAnna{u"Анна"_s, u"tblUsers"_s, u"compacts"_s};
    ASSERT_EQ(state(), ofAnna) << told.errors.join(u'\n').toStdString();

    const std::shared_ptr<Recordset> rows = GetTabGrid(0)->MainRecordset();
    RunWhile([](AppWindow& window) { Press(window, QDialogButtonBox::Cancel); }, change);
    EXPECT_EQ(state(), ofAnna);
    // The same recordset, not just an equal one: a cancelled change must not reload the tabs.
    EXPECT_EQ(GetTabGrid(0)->MainRecordset(), rows);

    RunWhile(
        [](AppWindow& window) {
            window.findChild<QComboBox*>()->setCurrentText(u"Гость"_s);
            window.findChild<QLineEdit*>(u"txtPassword"_s)->setText(u"тайна"_s);
            Press(window, QDialogButtonBox::Ok);
        },
        change);
    // The guest gets his own tab and loses the command that compacts the database.
    EXPECT_EQ(state(), QStringList({u"Гость"_s, u"tblVisits"_s, u"-"_s}));
    db.CloseConnection();
    InstallCommands({});
}
