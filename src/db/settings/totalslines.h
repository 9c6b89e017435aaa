#pragma once

#include "db/settings/formulatext.h"

#include <QString>

#include <span>
#include <vector>

/// An operation that can be chosen for a column's total.
struct TotalsOperation {
    QStringView name;  ///< As the user reads it and the settings store it.
    QStringView function;
    /// Texts can't be added up.
    bool suitsTexts = true;

    /// Returns all of them in the order in which they are offered.
    static std::span<const TotalsOperation> All();
    /// Returns null when no operation has exactly that name.
    static const TotalsOperation* Find(const QString& name);
};

/// The definition of one total under a column.
struct TotalsLine {
    QString column;  ///< A caption or a field name.
    /// The name of a `TotalsOperation`, such as "Сумма", or "Формула: " followed by an expression.
    FormulaText operation;

    bool operator==(const TotalsLine&) const = default;
};
using TotalsLines = std::vector<TotalsLine>;

/// Reads the stored form, which has a line for each total: "Цена|Сумма".
TotalsLines TotalsFromText(const FormulaText& text);
QString TotalsToText(const TotalsLines& totals);
