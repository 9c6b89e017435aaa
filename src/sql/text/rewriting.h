#pragma once

#include "sql/text/clauses.h"

/// The FROM clause without the joins at its end that no other clause uses. Only a LEFT JOIN goes:
/// any other one decides which rows there are.
QString RemoveUnusedJoins(const SelectClauses& select, const FieldsOfTable& fieldsOf);

/// The FROM clause without the LEFT JOINs of these tables, wherever they stand in it.
QString RemoveLeftJoins(const QString& from, const QStringList& qualifiers);

/// An UPDATE with the values of the sub-selects that it assigns. `literalOf` gets a sub-select
/// without its brackets; when it throws, no half-made statement comes back.
QString InlineSubselects(const QString& sql,
                         const std::function<QString(const QString& select)>& literalOf);

/// Keywords outside literals and bracketed names; "Select" stays as it is.
QString UpperCaseSqlKeywords(const QString& sql);
QString LowerCaseSqlKeywords(const QString& sql);

/// "((a + b)) AS c" with single brackets.
QString CollapseDoubleParentheses(const QString& sql);

/// A letter from "a" to "k" under which the text names no table yet; empty when all are taken.
QString GetFreeTableAlias(const QString& sql);
