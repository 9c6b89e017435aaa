#pragma once

#include "util/values/typedtext.h"

#include <QString>
#include <QVariant>

#include <optional>

class GridColumn;

// These convert between a value and the text that the user sees or types. They use the column's
// list and its format.

QString ShownText(const GridColumn& column, const QVariant& value);
/// Returns the text for an open cell.
QString EditedText(const GridColumn& column, const QVariant& value);
/// Returns the value of the column's list entry with this text, ignoring letter case.
std::optional<QVariant> ListedValue(const GridColumn& column, const QString& text);
/// Returns the value that is stored when the user empties the cell.
QVariant EmptyValue(const GridColumn& column);
Values::TypedField TypedFieldOf(const GridColumn& column);

/// Returns yes/no values as numbers, as they are stored.
QVariant HostValue(const QVariant& value);
bool IsTicked(const QVariant& value);
