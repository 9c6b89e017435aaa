#pragma once

#include <QList>
#include <QString>
#include <QStringList>

// Small tables that are stored as one text, such as rules and menu items. "|" separates the fields
// of a row, and "~" or a line end separates the rows.

using TextRow = QStringList;
using TextRows = QList<TextRow>;

/// The number of fields in a row. A stored row with fewer gets empty ones at its end.
struct RowShape {
    int fields = 0;
    /// The last field takes the rest of a longer row, "|" included. Otherwise the rest is cut off.
    bool lastTakesRest = false;
};

TextRow TextRowFromText(const QString& text, RowShape shape);
/// Splits the text at "~" if it contains one, so that fields can contain line breaks, and otherwise
/// at line ends. Empty lines give no row.
TextRows TextRowsFromText(const QString& text, RowShape shape);
/// Writes line breaks inside a field as carriage returns.
QString TextRowsToText(const TextRows& rows, const QString& rowSeparator = QStringLiteral("~"));
