#pragma once

#include "sql/text/clauses.h"

/// The text of a view on one line, without a final ";", with blanks round * + and / between names.
QString NormalizeViewSql(const QString& sql);

/// A view's SELECT without a field that is going to be deleted, without what is calculated from it,
/// the joins that only it needed and its place in the order. From a text joined with "&" only the
/// field itself goes; with a foreign key go the fields that it brought.
///
/// With a table, its field goes wherever the view uses it, and a field of the same name in another
/// table stays. Without one, the view's own column goes. The text comes back as written when the
/// view doesn't use the field, and empty when nothing would be left to show. Test what comes back:
/// a condition that needs the field is left as it is.
QString RemoveFieldFromSelect(const QString& sql, const QString& table, const QString& field,
                              const FieldsOfTable& fieldsOf);

/// The SELECT with another formula for a column; unchanged when the column has not the old one.
QString ReplaceFormulaInSelect(const QString& sql, const QString& column,
                               const QString& oldExpression, const QString& newExpression);
