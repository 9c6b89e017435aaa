#pragma once

#include <QString>

#include <functional>

/// Returns the ADO type of a field, or 0 when the table has no such field. It must not throw.
using TypeOfField = std::function<int(const QString& table, const QString& field)>;

/// Rewrites a statement of the program's dialect for SQL Server. It never fails: what it does not
/// know stays as written, for the server to report. Quoted texts keep their content, except for
/// negated classes in LIKE patterns. Translating the result again changes nothing.
///
/// Without `typeOf`, no field that is joined to a text with "&" is converted to text first.
QString TranslateSqlToSqlServer(const QString& sql, const TypeOfField& typeOf = {});

/// Returns the name for a new default constraint, without brackets. It includes the table, because
/// the server wants the names of constraints to be unique in the whole database.
QString NewDefaultConstraintName(const QString& table, const QString& field);
