#include "app/exitapp.h"

#include "app/frmmain.h"
#include "app/maintenance.h"
#include "app/program.h"
#include "app/statusline.h"
#include "db/currenterror.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "ui/windows/runlater.h"
#include "util/files/tempfiles.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QThread>
#include <QTimer>

#include <csignal>
#include <sys/socket.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

void CloseWindows() {
    if (!IsFormLoaded(u"frmMain"_s))
        return;
    ShowStatus(u"Завершение..."_s);
    if (!MainWindow().isHidden())
        SaveFormPosition(MainWindow());
    UnloadFormsExcept({u"frmMain"_s});
}

/// The program ends even when a step fails.
void CloseAll(bool maintenance) {
    if (std::exchange(Program::Instance().phase, Program::Phase::Ended) == Program::Phase::Ended)
        return;
    Step(CloseWindows);
    Step([=] { CloseDatabase(maintenance); });
    Step(DeleteTempFiles);
    if (IsFormLoaded(u"frmMain"_s))
        MainWindow().End();
}

/// Whoever waits for a menu, a box or a modal window goes on, as if the user had cancelled it.
void CancelWhatIsOpen() {
    if (QWidget* popup = QApplication::activePopupWidget())
        popup->close();
    else if (QWidget* modal = QApplication::activeModalWidget())
        modal->close();
}

/// How long running handlers may keep the program from ending: they may use whatever would close.
QDeadlineTimer patience(QDeadlineTimer::Forever);

void EndWhenIdle(bool maintenance) {
    if (QThread::currentThread()->loopLevel() > 1 && !patience.hasExpired()) {
        QTimer::singleShot(20, qApp, [=] { EndWhenIdle(maintenance); });
        return;
    }
    CloseAll(maintenance);
    QCoreApplication::exit();
}

void EndAtOnce() {
    patience.setRemainingTime(5000);
    auto* cancelling = new QTimer(qApp);
    cancelling->callOnTimeout(CancelWhatIsOpen);
    cancelling->start(20);
    ExitApp(false);
    // The session may be gone when this handler returns.
    EndWhenIdle(false);
}

/// A signal may do little more than write to a file: the event loop hears of it there.
int signalled[2];

void OnSignal(int) {
    const char byte = 0;
    [[maybe_unused]] const ssize_t written = write(signalled[0], &byte, 1);
}

}  // namespace

void ExitApp(bool maintenance) {
    Program& program = Program::Instance();
    if (program.IsEnding())
        return;
    program.phase = Program::Phase::Ending;
    RunLater(qApp, [=] { EndWhenIdle(maintenance); });
}

void ExitOnRequestOfSystem() {
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, signalled) == 0) {
        auto* notifier = new QSocketNotifier(signalled[1], QSocketNotifier::Read, qApp);
        QObject::connect(notifier, &QSocketNotifier::activated, [notifier] {
            // Nobody reads the byte, so it would be told again and again.
            notifier->setEnabled(false);
            EndAtOnce();
        });
        for (const int signal : {SIGINT, SIGTERM, SIGHUP})
            std::signal(signal, OnSignal);
    }
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, EndAtOnce);
}

bool IsAskedToEnd() {
    char byte = 0;
    return recv(signalled[1], &byte, 1, MSG_PEEK | MSG_DONTWAIT) > 0;
}

void FinishExit() {
    CloseAll(false);
}
