#pragma once

#include "sql/text/clauses.h"

/// Returns the SQL of a view on one line, without a final ";" and with blanks round * + and /.
QString NormalizeViewSql(const QString& sql);

/// Removes a field that is about to be deleted from a view's SELECT, together with what is
/// calculated from it, the joins that only it needed and its place in the order. A text joined with
/// "&" loses only the field itself. A foreign key takes the fields of the table that it joins
/// along.
///
/// With a table, its field is removed wherever the view uses it, and fields of the same name in
/// other tables stay. Without one, the view's own column is removed. Returns the text unchanged
/// when the view doesn't use the field, and an empty text when no column would be left. A condition
/// that uses the field stays as it is, so the caller must test whether the result can run.
QString RemoveFieldFromSelect(const QString& sql, const QString& table, const QString& field,
                              const FieldsOfTable& fieldsOf);

/// Replaces the formula of a column. Returns the SELECT unchanged when the column does not have the
/// old formula.
QString ReplaceFormulaInSelect(const QString& sql, const QString& column,
                               const QString& oldExpression, const QString& newExpression);
