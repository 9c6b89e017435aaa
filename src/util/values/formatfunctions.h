#pragma once

#include <QList>
#include <QString>

namespace Values {

/// The functions FormatNumber, FormatCurrency, FormatPercent and FormatDateTime of the database.
enum class FormatFunction { Number, Currency, Percent, DateTime };

/// Returns the pattern by which such a function formats. The options are those that may follow the
/// value. A date has one, from 0 for "General Date" to 4 for "Short Time". A number has four: the
/// decimals (-1 stands for two), and whether there is a digit before the decimal sign, parentheses
/// in place of a minus sign, and groups of digits (-1 yes, 0 no, -2 the usual form).
QString PatternOf(FormatFunction function, const QList<qint64>& options);

}  // namespace Values
