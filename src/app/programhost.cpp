/*
 * Answers the requests of the lower libraries with this program's windows, mostly by forwarding
 * them to the global functions for tabs, status line and dialogs. Little state is kept here: the
 * flags reported come from the one Program instance, and only the conversion dialog lives on
 * between calls. While a database is opened, CloseTables clears away what showed the former one
 * and OpenTables brings the tabs back. Both depend on the changingTabs flag, which makes ShowTab
 * return without doing anything.
 */
#include "app/programhost.h"

#include "app/errors.h"
#include "app/exitapp.h"
#include "app/frmlogin.h"
#include "app/frmmain.h"
#include "app/frmnewpassword.h"
#include "app/frmsplash.h"
#include "app/program.h"
#include "app/statusline.h"
#include "app/tabs.h"
#include "commands/settingscopies.h"
#include "db/choices.h"
#include "grid/dialogs/frmlist.h"
#include "grid/dialogs/frmlistchecked.h"
#include "grid/table/mygrid.h"
#include "settings/program/frmconn.h"
#include "ui/boxes/filedialogs.h"
#include "ui/boxes/inputbox.h"
#include "ui/services/shell.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/paths.h"

#include <QApplication>
#include <QClipboard>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace {

// One mapping for the open and the save dialog, so a field added here reaches both.
FileDialog DialogOf(const FileChoice& choice) {
    return {.title = choice.title,
            .fileName = choice.fileName,
            .filter = choice.filter,
            .filterIndex = choice.filterIndex,
            .initialFolder = choice.folder};
}

}  // namespace

// The base is given the global ShowStatus for its status texts, so they need no override as
// notices and errors do.
ProgramMessages::ProgramMessages() : BoxMessages(::ShowStatus) {}

// The :: matters in this forwarder and in those like it: the plain name would find the member
// itself and recurse without end.
void ProgramMessages::ShowNotice(const QString& text, double seconds) {
    ::ShowNotice(text, seconds);
}

void ProgramMessages::ShowErrorMessage(const QString& place, const std::exception& error,
                                       const ErrorReport& report) {
    ::ShowErrorMessage(place, error, report);
}

RecordView* ProgramHost::GetGridByDbTable(const QString& table) {
    return ::GetGridByDbTable(table);
}

RecordView* ProgramHost::GetCurrentGrid() {
    const MyGrid* grid = ::GetCurrentGrid();
    // A grid without views gives null, just as having no grid does, because value(0) doesn't fail
    // on an empty list.
    return grid ? grid->Views().value(0) : nullptr;
}

// Looks in the current grid only. Unlike GetGridByDbTable it doesn't go on to the other tabs.
RecordView* ProgramHost::GetGridByField(const QString& fieldOrCaption) {
    const MyGrid* grid = ::GetCurrentGrid();
    return grid ? ::GetGridByField(*grid, fieldOrCaption) : nullptr;
}

QString ProgramHost::ProfilePath() const {
    return Program::Instance().profilePath;
}

QString ProgramHost::ChooseFileToOpen(const FileChoice& choice) {
    return ShowDialogOpen(DialogOf(choice));
}

QString ProgramHost::ChooseFileToSave(const FileChoice& choice) {
    return ShowDialogSave(DialogOf(choice));
}

QString ProgramHost::AskText(const TextChoice& choice) {
    return InputBox({.prompt = choice.prompt, .title = choice.title, .text = choice.text});
}

QString ProgramHost::AskNewPassword(const QString& text) {
    return frmNewPassword::Ask(text);
}

QString ProgramHost::ChooseFromList(const ListChoice& choice) {
    return frmList::Ask(choice);
}

std::optional<Checked> ProgramHost::ChooseChecked(const ChecklistChoice& choice) {
    return frmListChecked::Ask(choice);
}

bool ProgramHost::CommitAllGrids() {
    return ::CommitAllGrids();
}

// Closes the grids on all tabs and in all table windows, not just the current one. OpenCurrentGrid
// is the counterpart.
void ProgramHost::CloseCurrentGrid() {
    CloseAllGrids();
}

void ProgramHost::CloseGridsShowingTable(const QString& table) {
    ::CloseGridsShowingTable(table);
}

void ProgramHost::OpenCurrentGrid() {
    ReopenAllGrids();
}

void ProgramHost::CloseTable(const QString& table) {
    ::CloseTable(table);
}

void ProgramHost::RefreshTabs() {
    ::RefreshTabs();
}

// Ends in the same review of the main menu as RefreshReportsMenu, so one of the two calls is
// enough.
void ProgramHost::RefreshTablesMenu() {
    MainWindow().mnuMain->ReviewMenuItems();
}

void ProgramHost::RefreshReportsMenu() {
    MainWindow().mnuMain->ReviewMenuItems();
}

void ProgramHost::SetTotalsText(const QString& text) {
    ::SetStatusPanel(u"Totals"_s, text);
}

void ProgramHost::SetStatusPanel(const QString& key, const QString& text, const QString& tip) {
    ::SetStatusPanel(key, text, tip);
}

void ProgramHost::ShowStatusPanel(const QString& key, bool show) {
    ::ShowStatusPanel(key, show);
}

void ProgramHost::OpenFileInShell(const QString& path, const QString& messageTitle) {
    ::OpenFileInShell(path, {.messageTitle = messageTitle});
}

void ProgramHost::OpenAddress(const QString& address) {
    ::OpenAddress(address);
}

void ProgramHost::CopyToClipboard(const QString& text) {
    QGuiApplication::clipboard()->setText(text);
}

bool ProgramHost::IsStarting() const {
    return Program::Instance().IsStarting();
}

// True during any work under changingTabs, so also while tabs are added or enabled, or pending
// rows are committed, not just while tabs close.
bool ProgramHost::IsClosingTabs() const {
    return Program::Instance().changingTabs;
}

bool ProgramHost::IsShuttingDown() const {
    return Program::Instance().IsEnding();
}

void ProgramHost::OfferOwnSettings(const std::vector<int>& userIds) {
    ::OfferOwnSettings(userIds);
}

void ProgramHost::ExitApp(bool maintenance) {
    ::ExitApp(maintenance);
}

void ProgramOpeningScreen::ShowProgressStep(const QString& text) {
    if (Program::Instance().IsStarting())
        ShowSplashStep(text);
    else
        ShowStatus(text);
}

bool ProgramOpeningScreen::ShowConversion(int percent, const QString& table) {
    // At 100 the dialog goes and the pointer to it becomes null, so another conversion starts with
    // a new one. Deleting is harmless if none was ever shown.
    if (percent == 100) {
        delete m_conversion;
        return true;
    }
    if (!m_conversion) {
        m_conversion = new QProgressDialog({}, u"Отмена"_s, 0, 100, QApplication::activeWindow());
        m_conversion->setWindowTitle(u"Преобразование базы данных"_s);
        m_conversion->setWindowModality(Qt::ApplicationModal);
        // Without this Qt waits before it shows the dialog.
        m_conversion->setMinimumDuration(0);
        m_conversion->setMinimumWidth(400);
    }
    m_conversion->setLabelText(table.isEmpty() ? u"Чтение старой базы данных..."_s
                                               : u"Таблица \"%1\""_s.arg(table));
    // Also lets the user press the button.
    m_conversion->setValue(percent);
    QApplication::processEvents();
    // The dialog may have been destroyed with its parent window while events ran, so the pointer
    // is tested again before use. False asks the caller to stop.
    return m_conversion && !m_conversion->wasCanceled() && !Program::Instance().IsEnding();
}

QString ProgramOpeningScreen::ChooseDatabase() {
    CDb& db = CDb::Instance();
    // Only a file has a folder to start in. On a server the name isn't taken for a path.
    const QString openFile = db.Con().IsOnServer() ? QString() : db.DbName();
    return ShowDialogOpen({.title = u"Открыть базу данных"_s,
                           .filter = u"Файлы баз данных (*.mdb)|*.mdb|Все файлы (*.*)|*.*"_s,
                           .initialFolder = GetFolderOfPath(openFile, true)});
}

std::optional<ServerAccess> ProgramOpeningScreen::AskServerAccess() {
    return frmConn::FormOpen(QApplication::activeWindow());
}

std::optional<CDb::User> ProgramOpeningScreen::SignIn() {
    return frmLogin::Ask();
}

void ProgramOpeningScreen::CloseTables() {
    UnloadTableWindows();
    // Spares the main window and those that may be in use while a database is being chosen and
    // opened.
    UnloadFormsExcept({u"frmMain"_s, u"frmSplash"_s, u"frmSelectDb"_s, u"frmLogin"_s});
    CloseAllGrids();
}

void ProgramOpeningScreen::OpenTables() {
    // During the start LoadMainWindow refreshes the tabs itself once the database is open.
    if (Program::Instance().IsStarting())
        return;
    {
        // Keeps the switch to the first tab from opening its grid before the tabs are rebuilt. The
        // block must end before RefreshTabs: with the flag still set, the ShowTab at its end would
        // do nothing.
        const QScopedValueRollback changing(Program::Instance().changingTabs, true);
        MainWindow().sstMain->SetTab(0);
    }
    ::RefreshTabs();
}

void ProgramOpeningScreen::ReviewMenuItems() {
    MainWindow().mnuMain->ReviewMenuItems();
}

void ProgramOpeningScreen::RefreshStatusBarPanels() {
    ::RefreshStatusBarPanels();
}
