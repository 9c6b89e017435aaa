#pragma once

#include "sql/text/selectlist.h"

// Gives the SELECT of a view one more column. Its condition, groups and order stay.

/// Returns the item of a view's select list that calculates the field.
SelectItem FormulaColumn(const QString& field, const QString& formula);

/// Appends the column, or replaces the one that has its alias.
QString WithColumn(const QString& select, const SelectItem& column);

/// Appends a field of one of the SELECT's tables, unless a column has that name already, be it
/// through a "*".
QString WithTableField(const QString& select, const QString& table, const QString& field,
                       const FieldsOfTable& fieldsOf);

/// Appends a field of another table. A join by the same pair of keys is used again; otherwise the
/// table is joined, under an alias when the SELECT has it already.
QString WithJoinedField(const QString& select, const ViewFieldSource& source, const QString& column,
                        const FieldsOfTable& fieldsOf);
