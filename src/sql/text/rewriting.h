#pragma once

#include "sql/text/clauses.h"

/// Returns the FROM clause without the joins whose tables are used neither by another clause nor by
/// a join that remains. Only LEFT JOINs are removed, since all others affect which rows are found.
QString RemoveUnusedJoins(const SelectClauses& select, const FieldsOfTable& fieldsOf);

/// Returns the FROM clause without the LEFT JOINs of these tables, wherever they are.
QString RemoveLeftJoins(const QString& from, const QStringList& qualifiers);

/// Replaces the sub-selects that an UPDATE assigns by their values. `literalOf` gets a sub-select
/// without its brackets, and may throw.
QString InlineSubselects(const QString& sql,
                         const std::function<QString(const QString& select)>& literalOf);

/// Changes keywords outside literals and bracketed names. "Select" stays as it is.
QString UpperCaseSqlKeywords(const QString& sql);
QString LowerCaseSqlKeywords(const QString& sql);

/// Replaces double brackets by single ones, as in "((a + b)) AS c".
QString CollapseDoubleParentheses(const QString& sql);

/// Returns a letter from "a" to "k" that the text does not use as a table alias yet, or an empty
/// text when all are in use.
QString GetFreeTableAlias(const QString& sql);
