#pragma once

#include "db/cdb.h"
#include "db/opening/serverconnection.h"
#include "util/service.h"

#include <QString>

#include <optional>

/// What the program shows and asks while a database is opened or closed. The default shows nothing
/// and cancels every dialog.
class OpeningScreen : public Service<OpeningScreen> {
public:
    static OpeningScreen& Default();

    /// Shows the text on the splash window while the program starts, later in the status bar.
    virtual void ShowProgressStep(const QString& text) = 0;

    /// Shows how much of an old database has been converted; 100 ends that. Returns false once the
    /// user has cancelled it.
    virtual bool ShowConversion(int /*percent*/, const QString& /*table*/) { return true; }

    /// Asks for a database file. Returns an empty text when the user cancels.
    virtual QString ChooseDatabase() = 0;
    /// Shows the dialog for the connection to SQL Server. Returns no value when it is cancelled.
    virtual std::optional<ServerAccess> AskServerAccess() = 0;
    /// Shows the sign-in window and returns the user whose password was accepted, or no value when
    /// the window is cancelled.
    virtual std::optional<CDb::User> SignIn() = 0;

    /// Closes all grids, and all windows except the main one and those that open databases. It is
    /// called while the user is still signed in, so that the grids can save that user's layouts.
    virtual void CloseTables() = 0;
    /// Shows the user's tabs with the first one in front. Does nothing during start-up, which makes
    /// the tabs itself.
    virtual void OpenTables() = 0;

    // These bring the main window up to date after a database was opened or closed.

    virtual void ReviewMenuItems() = 0;
    virtual void RefreshStatusBarPanels() = 0;
};
