/*
 * Builds the table that ties the names of commands to the functions that run them and, where
 * given, to the users who may use them. A function gets the call, from which it takes what it
 * needs: the parameter, the grid or the caption. Short commands are lambdas in the table, while
 * those with checks or several steps have functions of their own above it.
 */
#include "app/builtincommands.h"

#include "app/frmabout.h"
#include "app/frmlogin.h"
#include "app/frmmain.h"
#include "app/tabs.h"
#include "commands/duplicates.h"
#include "commands/editors/frmmenu.h"
#include "commands/globalconstants.h"
#include "commands/storedreports.h"
#include "db/schema/deletion.h"
#include "db/upkeep/backup.h"
#include "db/upkeep/compaction.h"
#include "db/upkeep/folders.h"
#include "designer/tables/frmaddtable.h"
#include "grid/table/frmtable.h"
#include "office/windows/officewindows.h"
#include "reports/windows/frmreport.h"
#include "settings/permissions/frmpermissions.h"
#include "settings/program/frmsettings.h"
#include "settings/upkeep/frmcreatereplica.h"
#include "settings/upkeep/frmnewdb.h"
#include "settings/upkeep/frmsynchronize.h"
#include "ui/services/shell.h"
#include "ui/windows/loadedwindows.h"
#include "ui/windows/wait.h"
#include "util/files/oldpaths.h"
#include "util/messages.h"
#include "util/product.h"

#include <QApplication>
#include <QDir>

using namespace Qt::StringLiterals;

namespace {

/// The database is opened anew for him, with his rights, tabs and menu.
void ChangeUser() {
    CDb& db = CDb::Instance();
    // Connecting replaces what the grids show, so pending edits are saved first. If that fails,
    // the login is not even asked for.
    if (!CommitAllGrids())
        return;
    // Without a user from the login window, the present connection stays as it is. Otherwise the
    // same database is connected to again.
    if (const std::optional<CDb::User> user = frmLogin::Ask())
        db.ConnectToDb({.path = db.DbName(), .user = user});
}

void OpenDocumentsFolder() {
    const QString folder = GetDocumentsFolder();
    // The check stands before mkpath(), so that a refused path leaves no new folder behind.
    if (const QString refusal = RefuseOldPath(folder); !refusal.isEmpty())
        return Messages::Installed().ShowMessage(refusal, Messages::Icon::Warning);
    // Makes missing parent folders too and accepts a folder that exists, so the shell has
    // something to open even at the first use.
    QDir().mkpath(folder);
    OpenFileInShell(folder);
}

// A call that brings no grid works on the current one. The interval of a double click is in
// milliseconds and is divided by 1000.0 to get seconds: 400 gives 0.4, where a whole-number
// division would give 0.
void MakeDocument(const CommandCall& call) {
    DocumentByTemplate(call.parameter, call.grid ? call.grid : GetCurrentGrid());
    // The rest of a double click is dropped meanwhile. It would ask about replacing the document.
    Pause(QApplication::doubleClickInterval() / 1000.0);
}

// Just the parameter "VisibleTabs" passes true to the window; an empty or different one passes
// false.
void OpenSettings(const CommandCall& call) {
    frmSettings::FormOpen(*MainWindow().sstMain, call.parameter == u"VisibleTabs");
}

// Without a name nothing happens. An empty name is what AddReport passes to the same window, and
// that command is kept for administrators.
void OpenReport(const CommandCall& call) {
    if (!call.parameter.isEmpty())
        frmReport::FormOpen(&MainWindow(), call.parameter);
}

/// A program without web pages leaves the command out.
std::function<void(const CommandCall&)> PageOnSite(const QString& page) {
    // The empty function leaves the entry with its name alone, like "Import" in the table.
    if (!HasProductSite)
        return {};
    // The page is captured by value, because the function is called long after the argument of
    // PageOnSite() is gone. An empty page opens the site's own address.
    return [page](const CommandCall&) { OpenAddress(ProductSite + page); };
}

void OpenFile(const CommandCall& call) {
    RunStoredCommand(call.parameter, {.messageTitle = u"Запуск файла"_s, .seconds = 2});
}

}  // namespace

QList<Command> BuiltInCommands() {
    using Call = const CommandCall&;
    using enum UsableBy;
    // The names also stand as text in stored toolbars: ToolbarText() writes "DocumentByTemplate"
    // with the template's file as its parameter. Renaming a command here therefore needs the same
    // change there. The lambdas ask for the main window when they run, so building the list
    // doesn't need it. For "Permissions", a parameter that is empty or not a number arrives as 0.
    return {
        {u"NewDb"_s, [](Call) { frmNewDb::FormOpen(false); }, Administrators},
        {u"OpenDb"_s, [](Call) { CDb::Instance().ConnectToDb({.showDialog = true}); }},
        {u"ClearDb"_s, [](Call) { frmNewDb::FormOpen(true); }, Administrators},
        {u"BackupDb"_s, [](Call) { DoBackup({.showDialog = true}); }},
        {u"RestoreDb"_s, [](Call) { RestoreBackup(); }, Administrators},
        {u"CompactDb"_s, [](Call) { CompactDb({.confirm = true, .tellSuccess = true}); },
         AllButGuests},
        {u"Import"_s},
        {u"CreateReplica"_s, [](Call) { frmCreateReplica::FormOpen(); }, Administrators},
        {u"Synchronize"_s, [](Call) { frmSynchronize::FormOpen(); }, Administrators},
        {u"NewProgramExample"_s,
         [](Call) { StartProgram(QCoreApplication::applicationFilePath()); }},
        {u"ChangeUser"_s, [](Call) { ChangeUser(); }},
        {u"EndApp"_s, [](Call) { MainWindow().Unload(); }},

        {u"OpenTable"_s, [](Call call) { OpenTableWindow({.dbTable = call.parameter}); }},
        {u"AddTable"_s, [](Call) { frmAddTable::FormOpen(&MainWindow()); }, Administrators},
        {u"DeleteTable"_s, [](Call) { DeleteTableCommand(); }, Administrators},
        {u"OpenReport"_s, OpenReport},
        {u"AddReport"_s, [](Call) { frmReport::FormOpen(&MainWindow(), {}); }, Administrators},
        {u"DeleteReport"_s, [](Call) { DeleteStoredReports(); }, Administrators},

        {u"Mailing"_s},
        {u"FindDuplicates"_s},
        {u"DeDuplicate"_s, [](Call call) { DeleteDuplicateAds(call.caption); }, Administrators},
        {u"OpenScanPath"_s},
        {u"BulkUpdate"_s},
        {u"RemindRools"_s},
        {u"SetMenu"_s, [](Call) { frmMenu::FormOpen(*MainWindow().mnuMain); }, Administrators},
        {u"OpenDocumentsFolder"_s, [](Call) { OpenDocumentsFolder(); }},
        {u"OpenTemplatesFolder"_s, [](Call) { OpenTemplatesFolder(); }},
        {u"ShowGlobalConstants"_s, [](Call) { ShowGlobalConstants(&MainWindow()); },
         Administrators},
        {u"Settings"_s, OpenSettings},
        {u"Permissions"_s, [](Call call) { frmPermissions::FormOpen(call.parameter.toInt()); },
         Administrators},

        {u"OpenHelp"_s, PageOnSite({})},
        {u"OpenSite"_s, PageOnSite(u'/' + ApplicationName + u".htm"_s)},
        {u"About"_s, [](Call) { TheForm<frmAbout>().Open(); }},

        {u"OpenFile"_s, OpenFile},
        {u"ShowTooth"_s},
        {u"DocumentByTemplate"_s, MakeDocument},
    };
}
