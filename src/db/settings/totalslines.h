#pragma once

#include <QString>

#include <vector>

/// The definition of one total under a column.
struct TotalsLine {
    QString column;  ///< A caption or a field name.
    /// The name of an aggregate, such as "Сумма", or "Формула: " followed by an expression.
    QString operation;

    bool operator==(const TotalsLine&) const = default;
};
using TotalsLines = std::vector<TotalsLine>;

/// Reads the stored form, which has a line for each total: "Цена|Сумма".
TotalsLines TotalsFromText(const QString& text);
QString TotalsToText(const TotalsLines& totals);
