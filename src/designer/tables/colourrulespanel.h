#pragma once

#include "db/settings/colourrule.h"
#include "designer/tables/editedtable.h"
#include "designer/tables/listpanel.h"

/// Edits the rules that colour the rows of a table.
class ColourRulesPanel : public ListPanel {
public:
    explicit ColourRulesPanel(const EditedTable& table);

    void SetRules(const ColourRules& rules);
    /// Leaves out rules that name no column.
    ColourRules Rules() const;

    /// Returns false when a rule has a value that its field can't be compared with, and the user
    /// has been told. Rules that are `stored` already are not judged.
    [[nodiscard]] bool Check(const ColourRules& stored);

    // The widths and the choice of columns are kept on this machine, under the window's name.

    void LoadLayout();
    void SaveLayout();

private:
    void OpenCell(GridColumn& column, QChar key, bool& cancel);
    void FillList(GridColumn& column);
    void FollowChange(const GridColumn& column);
    void FollowCursor();
    void ChooseColour();
    void StyleColourCell(int row, GridStyle& style) const;

    const EditedTable m_table;
};
