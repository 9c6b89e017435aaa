#pragma once

#include "db/recordview.h"

#include <QString>

#include <vector>

class GridControl;

/// One total under a column.
struct TotalsLine {
    QString column;  ///< its caption or field
    /// "Сумма" and its kin, or "Формула: " and an expression.
    QString operation;
};
using TotalsLines = std::vector<TotalsLine>;

/// A line each: "Цена|Сумма".
TotalsLines TotalsFromText(const QString& text);

/// Works out the totals of the rows that the grid shows, and writes them under its columns. One
/// query serves all that add up the rows. A formula may also be a query of its own, which then says
/// itself which records count.
void RefreshTotals(GridControl& grid, const TotalsLines& totals, const RecordView& view);
/// Gives the totals their room while they are still to be worked out.
void ReserveTotals(GridControl& grid, const TotalsLines& totals, const RecordView& view);
/// "Price=12 500~Paid=3", for documents. Without a text the query of the grid counts.
QString GetTotalsLine(GridControl& grid, const TotalsLines& totals, const RecordView& view,
                      const QString& gridSql = {});
