/*
 * Opens the program's windows one after another and expects FaultsOf to find nothing in them. The
 * fixture starts the program on a temporary folder; Open runs an action, a look at the windows and
 * their unloading as steps of RunProgram, while Look gathers class names in seen and messages in
 * faults. The test goes through the commands, the grid windows and some direct calls, then
 * compares seen with the form headers in the source folder. Faults are asserted once at the end,
 * so one run reports those of all windows.
 */
#include "app/builtincommands.h"
#include "app/builtinwindows.h"
#include "app/frmlogin.h"
#include "app/frmmain.h"
#include "app/frmselectdb.h"
#include "app/frmsplash.h"
#include "app/gridhost.h"
#include "app/program.h"
#include "app/programhost.h"
#include "app/startapp.h"
#include "app/tabs.h"
#include "commands/editors/frmstatusbar.h"
#include "db/host.h"
#include "db/messagelog.h"
#include "db/users/accounts.h"
#include "grid/table/commands/gridcommands.h"
#include "grid/table/mygrid.h"
#include "screens/faults.h"
#include "settings/program/frmconn.h"
#include "ui/boxes/frmmsgbox.h"
#include "ui/boxes/frmtip.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/paths.h"

#include <QApplication>
#include <QDirIterator>
#include <QRegularExpression>
#include <QSet>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

/// The program with its demonstration database, as on the first day.
struct Screens : testing::Test {
    Screens() {
        // Unset or not a number, the variable counts as 0 and the font stays as it is. The size is
        // set before StartApp runs, so that the windows are made with it.
        if (const int points = qEnvironmentVariableIntValue("SYSTEM_FONT_POINTS")) {
            QFont font = QApplication::font();
            font.setPointSize(points);
            QApplication::setFont(font);
        }
        // What StartApp runs relies on these, so they are installed first. They are members of the
        // fixture and must stay alive until its windows are gone.
        Host::Install(&host);
        OpeningScreen::Install(&screen);
        GridHost::Install(&gridHost);
        InstallCommands(BuiltInCommands());
        InstallGridWindows(BuiltInGridWindows());
        RunProgram({StartApp});
        // Several dialogs then have a row more.
        CreateUsersTable();
        CDb::Instance().Con().Execute(
            u"INSERT INTO tblUsers (UserName, UserRole) VALUES ('Ольга', 'Пользователь')"_s);
        CDb::Instance().SetMultiuserOn(true);
    }
    ~Screens() override {
        // The forms go while the connection they may read from is still open. The last line gives
        // the shared Program a fresh value, so that nothing of this run reaches the next test.
        RunProgram({[] { UnloadFormsExcept({u"frmMain"_s}); }});
        CDb::Instance().CloseConnection();
        MainWindow().End();
        Program::Instance() = {};
    }

    /// Opens something, notes the faults of the window that appeared, and closes it.
    void Open(const QString& how, const std::function<void()>& open) {
        // The look is a step of its own because a dialog may return from open only after it is
        // closed. Unloading everything but the main window then ends that wait and leaves a clean
        // start for the next case.
        RunProgram({open, [&] { Look(how); }, [] { UnloadFormsExcept({u"frmMain"_s}); }});
    }

    void Look(const QString& how) {
        for (AppWindow* window : LoadedWindows()) {
            // The main window stays loaded through all cases, so it is examined only until seen
            // holds its name. The first case, with its empty action, is there for it.
            if (window->isHidden() || (window == &MainWindow() && seen.contains(u"frmMain"_s)))
                continue;
            seen += QString::fromLatin1(window->metaObject()->className());
            for (const QString& fault : FaultsOf(*window))
                faults += how + u": "_s + fault;
        }
        // A modal dialog that isn't an AppWindow is not among the loaded windows: it is closed
        // unexamined, or it would stay open over the following cases.
        if (QWidget* modal = QApplication::activeModalWidget();
            modal && !qobject_cast<AppWindow*>(modal))
            modal->close();
    }

    // The order matters: data takes the path of folder, and as members are destroyed in reverse,
    // the folder is deleted after everything that was declared below it.
    const QTemporaryDir folder;
    const DataFolderForTests data{folder.path()};
    ProgramHost host;
    ProgramOpeningScreen screen;
    ProgramGridHost gridHost;
    MessageLog told;
    QStringList seen;
    QStringList faults;
};

}  // namespace

TEST_F(Screens, EveryWindowFitsAndShowsAllItsTexts) {
    Open(u"the program"_s, [] {});
    for (const Command& command : BuiltInCommands()) {
        // These end the program or start another one.
        static const QStringList openNothing = {u"EndApp"_s, u"NewProgramExample"_s, u"OpenHelp"_s,
                                                u"OpenSite"_s};
        const QString parameter = command.name == u"OpenReport" ? u"Report1"_s : u"tblMain"_s;
        if (command.run && !openNothing.contains(command.name))
            Open(command.name, [&] { command.run({.parameter = parameter}); });
    }
    for (const GridWindow& window : BuiltInGridWindows()) {
        Open(window.key, [&] {
            MyGrid& grid = *GetTabGrid(0);
            // MakeSequential renumbers a key, so it is given ID; the other windows get an ordinary
            // field.
            const bool takesKey = window.key == u"MakeSequential";
            window.open({.owner = grid,
                         .grid = grid.MainGrid(),
                         .field = takesKey ? u"ID"_s : u"LastName"_s});
        });
    }
    Open(u"preview"_s, [] { PressToolbarButton(*GetTabGrid(0), u"Preview"_s); });
    Open(u"start"_s, [] { TheForm<frmSplash>().Open(); });
    Open(u"login"_s, [] { frmLogin::Ask(); });
    Open(u"new password"_s, [] { IntroduceAdministrator(u"admin"_s); });
    Open(u"databases"_s, [] { frmSelectDb::Ask(); });
    Open(u"connection"_s, [] { frmConn::FormOpen(&MainWindow()); });
    Open(u"status line"_s, [] { frmStatusBar::FormOpen(*MainWindow().staMain); });
    Open(u"question"_s, [] {
        frmMsgBox::FormOpen({.caption = u"Вопрос"_s,
                             .message = u"Сохранить изменения в карточке пациента?"_s,
                             .showCancelButton = true,
                             .showDefaultButton = true,
                             .showClearButton = true,
                             .question = true,
                             .showCheckBox = true});
    });
    // The same form without question and check box, which gives it another set of parts to lay
    // out.
    Open(u"text"_s, [] {
        frmMsgBox::FormOpen({.caption = u"Текст"_s,
                             .message = u"Стили отчета"_s,
                             .showCancelButton = true,
                             .showDefaultButton = true,
                             .showClearButton = true});
    });
    Open(u"examples"_s, [] { frmTip::Show(MainWindow(), FormulaExamples({})); });

    // A new window must be opened here as well.
    const QSet<QString> opened(seen.cbegin(), seen.cend());
    QDirIterator headers(QStringLiteral(SOURCE_FOLDER), {u"frm*.h"_s}, QDir::Files,
                         QDirIterator::Subdirectories);
    while (headers.hasNext()) {
        QFile header(headers.next());
        ASSERT_TRUE(header.open(QFile::ReadOnly));
        static const QRegularExpression name(u"class (frm\\w+)"_s);
        // The first match in the header counts: "class frmTip" gives frmTip. A header must
        // therefore name its own form before any other one. Without a match the name is empty,
        // which seen doesn't hold, so the test fails then too.
        const QString window = name.match(QString::fromUtf8(header.readAll())).captured(1);
        EXPECT_TRUE(opened.contains(window)) << window.toStdString() << " was not opened";
    }
    EXPECT_TRUE(faults.isEmpty()) << faults.join(u'\n').toStdString();
}
