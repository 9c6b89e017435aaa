/*
 * Brings the program from the splash window to the main window. LoadMainWindow finds the profile,
 * opens the first database and fills the tabs; StartApp around it reports errors, closes the
 * splash window and either enters the running phase or ends the program. Ending is only asked for
 * along the way, so the steps after it check IsEnding before they go on.
 */
#include "app/startapp.h"

#include "app/exitapp.h"
#include "app/frmmain.h"
#include "app/frmselectdb.h"
#include "app/frmsplash.h"
#include "app/producttexts.h"
#include "app/program.h"
#include "app/tabs.h"
#include "db/cdb.h"
#include "db/opening/knowndatabases.h"
#include "db/opening/serveropening.h"
#include "db/settings/knownsettings.h"
#include "demo/demodatabase.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/paths.h"
#include "util/files/profile.h"
#include "util/machine/regstore.h"
#include "util/messages.h"
#include "util/product.h"
#include "util/text/numbers.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QFontDatabase>
#include <QIcon>
#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace {

QString FindProfile() {
    // Skips the program name and joins the rest, so an unquoted path with spaces stays whole: the
    // arguments "/home/my" and "files/a.ini" give "/home/my files/a.ini".
    const QString arguments = QCoreApplication::arguments().mid(1).join(u' ');
    if (!arguments.isEmpty())
        return GetProfileFileFromCommandLine(arguments);
    return CombinePath(GetDataFolder(), GetRegSetting(u"Profile"_s, u"Settings.ini"_s));
}

/// What the program can't show itself without. Told until it was once closed in order.
void CheckComponents() {
    if (RegSettingExists(u"frmMain"_s))
        return;
    QStringList missing;
    if (!QIcon::hasThemeIcon(u"document-open"_s))
        missing += u"Отсутствуют значки Breeze (пакет breeze-icon-theme)"_s;
    if (QFontDatabase::families(QFontDatabase::Cyrillic).isEmpty())
        missing += u"Отсутствует шрифт с кириллицей (пакет fonts-liberation)"_s;
    if (!missing.isEmpty())
        Messages::Installed().ShowMessage(missing.join(u'\n'), Messages::Icon::Critical);
}

/// On a new machine there is something to look at. One that was there and is gone is told missing:
/// it may have held patients.
void MakeFirstDatabase() {
    const QString path = GetDemoDatabasePath();
    // The demo database is made only if its path is the one in force, no Db setting was saved and
    // no file is there, so an existing file is not overwritten.
    if (GetDatabasePath() != path || RegSettingExists(u"Db"_s) || QFileInfo::exists(path))
        return;
    ShowSplashStep(u"Создание демонстрационной базы данных..."_s);
    MakeDemoDatabase(path);
    SetUpMachineForDemo();
}

/// Until one is open, or the user wants none.
void OpenChosenDatabase() {
    frmSplash& splash = TheForm<frmSplash>();
    do {
        splash.hide();
        const QString path = frmSelectDb::Ask();
        if (path.isEmpty())
            return ExitApp(false);
        splash.Open();
        // If this leaves no database open, the loop asks again.
        CDb::Instance().ConnectToDb({.path = path});
    } while (!CDb::Instance().IsOpen() && !Program::Instance().IsEnding());
}

void OpenFirstDatabase() {
    if (UsesServer())
        return CDb::Instance().ConnectToDb({});
    MakeFirstDatabase();
    const bool asks = TextToBoolean(GetMachineSetting(u"ShowDbList"_s));
    // With a single known database there is nothing to choose, even if the list is switched on.
    if (asks && GetDbList().size() > 1)
        OpenChosenDatabase();
    else
        CDb::Instance().ConnectToDb({});
}

void LoadMainWindow() {
    ShowSplashStep(u"Загрузка главной формы..."_s);
    Program::Instance().profilePath = FindProfile();
    SaveRegSetting(u"AppVersion"_s, ProductVersion);
    CheckComponents();
    LoadFormPosition(MainWindow(),
                     {.defaultValue = u"2"_s, .defaultWidth = 15000, .defaultHeight = 10500});
    OpenFirstDatabase();
    // The user may have left the choice of a database empty, which called ExitApp.
    if (Program::Instance().IsEnding())
        return;
    ShowSplashStep(u"Обновление основных вкладок..."_s);
    RefreshTabs();
    MainWindow().Open();
}

}  // namespace

void StartApp() {
    TheForm<frmSplash>().Open();
    try {
        LoadMainWindow();
    } catch (const std::exception& error) {
        Messages::Installed().ShowErrorMessage(u"StartApp"_s, error);
    }
    TheForm<frmSplash>().Unload();
    Program& program = Program::Instance();
    if (program.IsEnding())
        return;
    // Must precede the idle text below, which ShowStatus drops while the program is starting.
    program.phase = Program::Phase::Running;
    // An exception before Open() leaves the main window hidden. Without this the program would run
    // on with no window.
    if (MainWindow().isHidden())
        return ExitApp(false);
    Messages::Installed().ShowStatus(u"Готово"_s);
    // A greeting that few ever see.
    if (QRandomGenerator::global()->bounded(100) == 33)
        Messages::Installed().ShowNotice(ProductCopyright() + u", "_s + ProductSite, 5);
}
