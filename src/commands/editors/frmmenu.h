#pragma once

#include "commands/editors/editedmenu.h"
#include "commands/editors/usersettingdialog.h"
#include "util/text/textrows.h"

class GridColumn;
class ListEditor;
class MainMenu;
class QLabel;
struct GridStyle;

/// The editor of a user's main menu.
class frmMenu : public UserSettingDialog {
    Q_OBJECT

public:
    /// Shows the editor and returns at once. One that is open already is replaced.
    static void FormOpen(MainMenu& menu);

private:
    explicit frmMenu(MainMenu& menu);

    QLayout* MakeContent();
    QPushButton* MakeButton(const char* name, const QString& caption, bool MenuRowRules::*rule,
                            const std::function<int(int row)>& change);
    void SetUpList();

    void ShowMenu(const MenuRecords& menu);
    TextRows ShownRows() const;
    void TakeTypedRows();
    int DeleteRows(int currentRow);
    void FollowRow();
    void StyleCell(const GridColumn& column, int row, GridStyle& style) const;
    void ChooseFile(const GridColumn& column);

    void ShowSetting(int userId) override;
    void StoreSetting(int userId) override;
    void CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) override;
    void RefreshProgram() override;
    void Unloading() override;

    MainMenu& m_mainMenu;
    ListEditor* const m_list;
    QLabel* const lblRecordsCount;
    EditedMenu m_menu;
};
