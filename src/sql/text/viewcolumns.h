#pragma once

#include "sql/text/selectlist.h"

// These functions add one column to the SELECT of a view. Its condition, groups and order stay.

/// Returns the item of a view's select list that calculates the field.
SelectItem FormulaColumn(const QString& field, const QString& formula);

/// Appends the column, or replaces the one that has its alias.
QString WithColumn(const QString& select, const SelectItem& column);

/// Appends a field of one of the SELECT's tables, unless the SELECT has a column of that name
/// already, possibly through a "*".
QString WithTableField(const QString& select, const QString& table, const QString& field,
                       const FieldsOfTable& fieldsOf);

/// Appends a field of another table. Uses an existing join by the same pair of keys, or joins the
/// table, under an alias when the SELECT contains it already.
QString WithJoinedField(const QString& select, const ViewFieldSource& source, const QString& column,
                        const FieldsOfTable& fieldsOf);
