#pragma once

#include "commands/mainmenu.h"
#include "ui/controls/maintabs.h"
#include "ui/controls/statusbar.h"
#include "ui/windows/appwindow.h"

/// The main window, with the menu, the main tables on tabs and the status bar. There is one
/// instance.
class frmMain : public AppWindow {
    Q_OBJECT

public:
    frmMain();

    MainMenu* const mnuMain;
    MainTabs* const sstMain;
    StatusBar* const staMain;

    /// Really closes the window. Its close box only asks the program to end.
    void End();

protected:
    bool AboutToClose() override;
    bool KeyDown(QKeyEvent& event) override;

private:
    bool m_ended = false;
};

frmMain& MainWindow();
