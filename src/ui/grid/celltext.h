#pragma once

#include <QString>
#include <QVariant>

class GridColumn;

/// The text between a value and what a user sees and types, by the column's list and format.

QString ShownText(const GridColumn& column, const QVariant& value);
/// What an opened cell holds: a format stays where the text reads back.
QString EditedText(const GridColumn& column, const QVariant& value);
QVariant TypedValue(const GridColumn& column, const QString& text);

/// Yes/no values are read as the numbers that they are stored as.
QVariant HostValue(const QVariant& value);
bool IsTicked(const QVariant& value);
