#pragma once

#include "commands/editors/usersettingdialog.h"
#include "db/permissionrules.h"

#include <map>

class PermissionsPanel;

/// Lets an administrator hide fields and records from a user, or make them read-only for him. The
/// rules take effect when that user next signs in. OK stores what was entered for all users.
class frmPermissions : public UserSettingDialog {
    Q_OBJECT

public:
    /// Shows the rules of this user, or of the first one listed when he can't be restricted.
    /// Returns when the dialog is closed.
    static void FormOpen(int userId);

private:
    frmPermissions();

    QLayout* MakeContent();

    PermissionRules ShownRules() const;

    bool CheckSetting() override;
    bool LeaveSetting() override;
    void ShowSetting(int userId) override;
    void StoreSetting(int userId) override;
    void CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) override;
    void RefreshProgram() override;
    void Unloading() override;

    PermissionsPanel* const m_fields;
    PermissionsPanel* const m_records;
    /// What was entered for users who are not shown now.
    std::map<int, PermissionRules> m_entered;
    /// The shown user's rules before anything was entered, as text.
    QString m_before;
};
