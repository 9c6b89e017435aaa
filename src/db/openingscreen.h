#pragma once

#include "db/cdb.h"

#include <QString>

#include <optional>

/// What the program above shows and asks while a database is opened and closed. The program
/// installs its own when it starts, tests install theirs; until then nothing is shown, and every
/// question is cancelled.
class OpeningScreen {
public:
    OpeningScreen() = default;
    virtual ~OpeningScreen();
    Q_DISABLE_COPY_MOVE(OpeningScreen)

    static OpeningScreen& Installed();
    /// Nothing installs the silent one again. Gives back the one that was installed.
    static OpeningScreen* Install(OpeningScreen* screen);

    /// On the splash while the program starts, else in the status bar.
    virtual void ShowProgressStep(const QString& text);

    /// The file dialog "Открыть базу данных". Empty when it was cancelled.
    virtual QString ChooseDatabase();
    /// The sign-in window: lists `GetAccounts`, takes whom `CheckPassword` lets in. Nothing when
    /// it was cancelled.
    virtual std::optional<CDb::User> SignIn();

    /// The connection is about to close. All windows go but the main one and those that open
    /// databases (splash, chooser, sign-in); then the grids of the main window close and save their
    /// layouts, as the user who is still signed in.
    virtual void CloseTables();
    /// Shows the main table, after the start on the tabs that this user sees, the first one in
    /// front. While the program starts, it makes the tabs itself.
    virtual void OpenTables();

    /// Menus and the status bar follow what `CDb` holds now. Also called when it was closed.
    virtual void ReviewMenuItems();
    virtual void RefreshStatusBarPanels();
};
