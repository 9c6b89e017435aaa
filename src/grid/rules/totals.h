#pragma once

#include "db/settings/totalslines.h"
#include "db/tableview.h"

#include <QString>
#include <QVariant>

#include <vector>

class GridColumn;
class GridControl;
class QueryCache;

/// Calculates the totals of the rows that match the grid's filters (see `FooterQuery`) and shows
/// them in its footer.
void RefreshTotals(GridControl& grid, const TotalsLines& totals, const TableView& view,
                   QueryCache* cache = nullptr);
/// Shows an empty footer of the final height, so that the rows don't jump when the totals come.
void ReserveTotals(GridControl& grid, const TotalsLines& totals, const TableView& view);
/// Empties the footer, which keeps its height: its totals are those of other rows.
void ClearTotals(GridControl& grid);
/// The footer as it is when the object is made.
class KeptFooter {
public:
    explicit KeptFooter(GridControl& grid);
    /// The grid must still have the same columns.
    void Restore() const;

private:
    struct Total {
        GridColumn* column;
        QString text;
        QVariant value;
    };
    GridControl& m_grid;
    std::vector<Total> m_totals;
    bool m_hasFooter;
};
/// Returns the totals as one text for documents: "Price=12 500~Paid=3". They are calculated over
/// `gridSql`, or over the grid's own query when that is empty.
QString GetTotalsLine(GridControl& grid, const TotalsLines& totals, const TableView& view,
                      const QString& gridSql = {});
