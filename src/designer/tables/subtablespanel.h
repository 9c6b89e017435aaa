#pragma once

#include "db/settings/tableproperties.h"
#include "designer/tables/editedtable.h"
#include "designer/tables/listpanel.h"

class ComboBox;
class GridDropDown;
class QCheckBox;

/// Edits the list of a table's sub-tables, and says whose list it is.
class SubTablesPanel : public ListPanel {
    Q_OBJECT

public:
    explicit SubTablesPanel(const EditedTable& table);

    /// Throws when the users can't be read.
    void SetSubTables(const UserSubTables& subTables);
    /// Leaves out rows that name no table. A shared list counts as the signed-in user's.
    UserSubTables SubTables() const;
    /// Puts the user whose list is shown back into the box of users.
    void ShowUser();
    /// Returns false when a link that is not among the stored ones can't work. The user was told
    /// why, and the cursor stands on the row.
    bool CheckLinks(const std::vector<SubTableDefinition>& stored);

    // The widths of the columns are kept on this machine, under the window's name.

    void LoadLayout();
    void SaveLayout();

Q_SIGNALS:
    /// Also emitted when the lists are made personal or shared.
    void UserChosen(int userId);
    void CopyWanted();

private:
    QWidget* MakeUserRow();
    /// Returns the name of the current row's table, which older lists give by its caption.
    QString CurrentTable() const;
    bool IsManyToMany() const;
    void FillListOf(GridColumn& column);
    void FollowCursor();
    void FollowTable();
    void FollowRelation();
    void FollowMainField();
    void FillEmptyCells();
    QString GuessForeignKey(const QString& table) const;
    void ShowLinkColumns(bool show);
    /// Returns the link of the current row. The rest of its definition has its default.
    SubTableDefinition CurrentLink() const;
    /// Returns false after telling the user why the current row's tables can't be linked so.
    bool CheckCurrentLink();

    const EditedTable m_table;
    ComboBox* const cboUser;
    QCheckBox* const chkPersonateSubtables;
    GridDropDown* const m_tables;
    GridDropDown* const m_boundFields;
    GridDropDown* const m_mainFields;
    /// A many-to-many row that shows its link columns, because its link can't work.
    QVariant m_rowToMend;
    int m_userId = 0;
};
