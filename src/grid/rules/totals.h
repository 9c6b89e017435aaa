#pragma once

#include "db/recordview.h"

#include <QString>

#include <vector>

class GridControl;
class QueryCache;

/// The definition of one total under a column.
struct TotalsLine {
    QString column;  ///< A caption or a field name.
    /// The name of an aggregate, such as "Сумма", or "Формула: " followed by an expression.
    QString operation;
};
using TotalsLines = std::vector<TotalsLine>;

/// Reads the stored form, which has a line for each total: "Цена|Сумма".
TotalsLines TotalsFromText(const QString& text);

/// Calculates the totals of the grid's rows and shows them in its footer. All aggregates are read
/// in one query. A formula that is a whole SELECT ignores the grid's filters; in a sub-table it is
/// still limited to the main record. With a `cache` the aggregates are read again only when they
/// can have changed.
void RefreshTotals(GridControl& grid, const TotalsLines& totals, const RecordView& view,
                   QueryCache* cache = nullptr);
/// Shows an empty footer of the final height, so that the rows don't jump when the totals come.
void ReserveTotals(GridControl& grid, const TotalsLines& totals, const RecordView& view);
/// Returns the totals as one text for documents: "Price=12 500~Paid=3". They are calculated over
/// `gridSql`, or over the grid's own query when that is empty.
QString GetTotalsLine(GridControl& grid, const TotalsLines& totals, const RecordView& view,
                      const QString& gridSql = {});
