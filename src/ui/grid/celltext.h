#pragma once

#include <QString>
#include <QVariant>

class GridColumn;

// These convert between a value and the text that the user sees or types. They use the column's
// list and its format.

QString ShownText(const GridColumn& column, const QVariant& value);
/// Returns the text for an open cell. It is formatted only if that text can be read back.
QString EditedText(const GridColumn& column, const QVariant& value);
QVariant TypedValue(const GridColumn& column, const QString& text);

/// Returns yes/no values as numbers, as they are stored.
QVariant HostValue(const QVariant& value);
bool IsTicked(const QVariant& value);
