#pragma once

#include "commands/editors/usersettingdialog.h"

class ListBox;
class StatusBar;

/// The dialog that chooses which panels of the status bar a user sees.
class frmStatusBar : public UserSettingDialog {
    Q_OBJECT

public:
    /// Returns when the dialog is closed.
    static void FormOpen(StatusBar& bar);

private:
    explicit frmStatusBar(StatusBar& bar);

    void ShowSetting(int userId) override;
    void StoreSetting(int userId) override;
    void CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) override;
    void RefreshProgram() override;

    StatusBar& m_bar;
    ListBox* const lstPanels;
};
