#pragma once

#include "commands/editors/usersettingdialog.h"

class PermissionsPanel;

/// Lets an administrator hide fields and records from a user, or make them read-only for him. The
/// rules take effect when that user next signs in.
class frmPermissions : public UserSettingDialog {
    Q_OBJECT

public:
    /// Shows the rules of this user, or of the first one listed when he can't be restricted.
    /// Returns when the dialog is closed.
    static void FormOpen(int userId);

private:
    frmPermissions();

    QLayout* MakeContent();

    bool CheckSetting() override;
    void ShowSetting(int userId) override;
    void StoreSetting(int userId) override;
    void CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) override;
    void RefreshProgram() override;
    void Unloading() override;

    PermissionsPanel* const m_fields;
    PermissionsPanel* const m_records;
};
