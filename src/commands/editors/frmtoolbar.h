#pragma once

#include "commands/editors/usersettingdialog.h"
#include "grid/toolbar/usertoolbar.h"

#include <optional>

class GridColumn;
class ListEditor;
class MyGrid;

/// The editor of a user's toolbar for one table. It stays usable when its grid is closed.
class frmToolbar : public UserSettingDialog {
    Q_OBJECT

public:
    /// Shows the editor and returns at once. One that is open already is replaced. `newButton` is
    /// added to the list under the next free key, and is stored only when the user saves.
    static void FormOpen(const MyGrid& grid,
                         const std::optional<ToolbarButtonRecord>& newButton = {});

private:
    explicit frmToolbar(const MyGrid& grid);

    QLayout* MakeContent();
    QPushButton* MakeButton(const char* name, const QString& caption,
                            const std::function<void()>& run);
    void SetUpList();

    QString CurrentKey() const;
    void FollowRow();
    bool AddRow(const QString& keyPrefix);
    void AddButton(const ToolbarButtonRecord& button);
    void DeleteRows();
    void ChooseImageFile(const GridColumn& column);
    void ChooseParameterFile();

    UserToolbar Edited() const;
    void ResetToolbars();
    void CopyToOtherTables();

    void ShowSetting(int userId) override;
    void StoreSetting(int userId) override;
    void CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) override;
    void RefreshProgram() override;
    bool KeyDown(QKeyEvent& event) override;
    void Unloading() override;

    const QString m_table;
    const QString m_tableCaption;
    /// The buttons of the grid, which are shown for a user without a stored toolbar.
    const ToolbarText m_gridButtons;
    ToolbarText m_loaded;
    ListEditor* const m_list;
    ComboBox* const cboToolbarCaptionsVisible;
};
