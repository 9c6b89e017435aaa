#pragma once

#include "commands/editors/usersettingdialog.h"
#include "settings/columns/configuredgrid.h"

class ColumnListPanel;
class ColumnOptionsPanel;
class VisibilityRulesPanel;
struct GridWindowCall;

/// Lets an administrator arrange the columns of one grid for any user, and edit the table's
/// visibility rules. It is modeless, and there is one at a time.
class frmSetFields : public UserSettingDialog {
    Q_OBJECT

public:
    /// `call.page` may name the list that gets the focus.
    static void FormOpen(const GridWindowCall& call);

private:
    explicit frmSetFields(const ConfiguredGrid& grid);

    QLayout* MakeContent();
    ColumnSettings Edited() const;
    void LoadFile();
    void SaveFile();

    bool CheckSetting() override;
    void ShowSetting(int userId) override;
    void StoreSetting(int userId) override;
    void CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) override;
    void RefreshProgram() override;
    void Unloading() override;

    ConfiguredGrid m_grid;
    ColumnListPanel* const m_columns;
    ColumnOptionsPanel* const m_options;
    VisibilityRulesPanel* const m_rules;
    /// What the dialog held when it was last filled or stored.
    ColumnSettings m_stored;
};
