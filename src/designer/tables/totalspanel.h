#pragma once

#include "db/settings/totalslines.h"
#include "designer/tables/editedtable.h"
#include "designer/tables/listpanel.h"

/// Edits the totals that stand under the columns of a table.
class TotalsPanel : public ListPanel {
public:
    explicit TotalsPanel(const EditedTable& table);

    void SetTotals(const TotalsLines& totals);
    /// Leaves out lines that lack their column or their operation.
    TotalsLines Totals() const;

private:
    /// Returns those that suit the column of the current row.
    QStringList Operations() const;
    void OpenCell(GridColumn& column);
    void FollowCursor();
    void FollowColumn();
    void FollowOperation();
    QString StoredFormula() const;

    const EditedTable m_table;
    /// What the cell held when it was opened; it comes back when a formula is refused.
    QString m_formerOperation;
};
