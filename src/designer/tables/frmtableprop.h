#pragma once

#include "db/settings/tableproperties.h"
#include "designer/tables/editedtable.h"
#include "designer/tables/tabledialog.h"

class ColourRulesPanel;
class GeneralPanel;
class QLabel;
class SubTablesPanel;
class TotalsPanel;
class TreeLevelsPanel;
struct GridWindowCall;

/// The properties of a table or view: its caption and looks, colour rules, totals, tree levels and
/// sub-tables. There is one such dialog at a time.
class frmTableProp : public TableDialog {
    Q_OBJECT

public:
    static void FormOpen(const GridWindowCall& call);

private:
    explicit frmTableProp(MyGrid& grid);

    /// Gives the four lists one row height, which is remembered when the user drags it.
    void ShareRowHeight();
    QLayout* MakeBottomRow();
    void GoTo(const QString& listName);

    /// Returns the stored properties, with the row height that the grid has now. Throws on failure.
    TableProperties Stored(int userId) const;
    void ShowProperties(const TableProperties& properties);
    TableProperties Edited() const;
    bool Store() override;
    void ShowInGrids(const TableProperties& before, const TableProperties& after);

    void ShowSubTablesOf(int userId);
    void CopyToUsers();

    void Activate() override;
    void Unloading() override;

    const EditedTable m_table;
    GeneralPanel* const m_general;
    ColourRulesPanel* const m_colourRules;
    TotalsPanel* const m_totals;
    TreeLevelsPanel* const m_treeLevels;
    SubTablesPanel* const m_subTables;
    /// The properties as they were last read.
    TableProperties m_stored;
    /// The same as the controls gave them back, before the user changed anything.
    TableProperties m_unedited;
};
