/*
 * Sets up the program's services, then runs the event loop until the program ends. The services
 * are locals of `main` installed by address, so they have to outlive the loop and `FinishExit`,
 * and they do. The zero timer puts `StartApp` off until the loop is running, when all of them are
 * in place.
 */
#include "app/autorefresh.h"
#include "app/builtincommands.h"
#include "app/builtinwindows.h"
#include "app/exitapp.h"
#include "app/gridhost.h"
#include "app/newday.h"
#include "app/programhost.h"
#include "app/programpatience.h"
#include "app/startapp.h"
#include "app/testdrive.h"
#include "ui/services/keyring.h"
#include "ui/windows/application.h"

#include <QIcon>
#include <QTimer>

int main(int argc, char** argv) {
    const Application application(argc, argv);
    QApplication::setWindowIcon(QIcon(QStringLiteral(":/pictures/orlanda.svg")));
    ProgramMessages messages;
    Messages::Install(&messages);
    Keyring keyring;
    Secrets::Install(&keyring);
    ProgramHost host;
    Host::Install(&host);
    ProgramOpeningScreen screen;
    OpeningScreen::Install(&screen);
    ProgramPatience patience;
    Patience::Install(&patience);
    InstallCommands(BuiltInCommands());
    InstallGridWindows(BuiltInGridWindows());
    ProgramGridHost gridHost;
    GridHost::Install(&gridHost);

    ExitOnRequestOfSystem();
    AutoRefresh autoRefresh;
    NewDay newDay;
    QTimer::singleShot(0, qApp, [] {
        StartApp();
        DriveForTest();
    });
    const int code = QApplication::exec();
    FinishExit();
    return code;
}
