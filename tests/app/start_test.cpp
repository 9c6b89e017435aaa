/*
 * Runs the real start of the program in an event loop and checks how it ends: running without a
 * database, or stopped because its data folder can't be used. Another test changes the database
 * under an open main window. The fixture closes the connection that Shell's base opened, so each
 * test decides for itself what is connected.
 */
#include "app/startapp.h"
#include "app/tabs.h"
#include "db/settings/visibletabs.h"
#include "demo/demodatabase.h"
#include "grid/table/mygrid.h"
#include "shell.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"

#include <QCoreApplication>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

/// Starts the program as `main` does, and comes back when it is idle or has ended.
void Start() {
    Program::Instance() = {};
    // The timer fires once exec() is running, so StartApp works inside a live event loop. A start
    // that is ending has to leave the loop by itself.
    QTimer::singleShot(0, qApp, [] {
        StartApp();
        if (!Program::Instance().IsEnding())
            QCoreApplication::exit();
    });
    QCoreApplication::exec();
}

struct StartTest : Shell {
    StartTest() {
        db.Con().Close();
        OpeningScreen::Install(&screen);
    }
    ~StartTest() override {
        db.CloseConnection();
        // These settings are kept outside the database and would otherwise reach the next test.
        DeleteRegSetting(u"Db"_s);
        DeleteRegSetting(u"DbList"_s);
    }

    ProgramOpeningScreen screen;
    QTemporaryDir dataFolder;
};

}  // namespace

TEST_F(StartTest, GoesOnWithoutADatabaseThatIsGone) {
    const DataFolderForTests data(dataFolder.path());
    // The folder is new and empty, so the file named here doesn't exist.
    SaveRegSetting(u"Db"_s, dataFolder.filePath(u"Пациенты.mdb"_s));
    Start();
    EXPECT_EQ(told.errors.size(), 1) << told.errors.join(u'\n').toStdString();
    EXPECT_FALSE(db.IsOpen());
    EXPECT_FALSE(MainWindow().isHidden());
    EXPECT_FALSE(IsFormLoaded(u"frmSplash"_s));
    EXPECT_EQ(Program::Instance().phase, Program::Phase::Running);
}

TEST_F(StartTest, ShowsAnotherDatabaseOnItsOwnTabs) {
    db.Con().Open(path);
    SaveVisibleTabs({.others = {u"tblVisits"_s, u"tblUsers"_s}});
    RefreshTabs();
    // Leaves the first tab, so that the return to tab 0 with the new database can be seen.
    MainWindow().sstMain->SetTab(2);
    const QString demo = folder.filePath(u"Демо.mdb"_s);
    MakeDemoDatabase(demo);
    db.ConnectToDb({.path = demo});
    EXPECT_EQ(TabTexts().join(u' '), u"Пациенты Осмотры Заключения");
    EXPECT_EQ(MainWindow().sstMain->Tab(), 0);
    EXPECT_EQ(GetTabGrid(0)->RecordCount(), GetTabGrid(0)->TotalCount());
    db.CloseConnection();
    EXPECT_TRUE(GetTabGrid(0)->IsClosed());
    EXPECT_EQ(told.errors + told.boxes, QStringList());
}

TEST_F(StartTest, EndsWhenItCantBegin) {
    // No folder can be created under /proc, so the start must fail.
    const DataFolderForTests data(u"/proc/none"_s);
    Start();
    EXPECT_EQ(told.errors.size(), 1) << told.errors.join(u'\n').toStdString();
    EXPECT_TRUE(LoadedWindows().isEmpty());
    EXPECT_EQ(Program::Instance().phase, Program::Phase::Ended);
}
