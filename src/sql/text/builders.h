#pragma once

#include <QString>
#include <QStringList>

#include <utility>
#include <vector>

/// Fields and the SQL literals of their new values, in the order in which the statement lists them.
using FieldLiterals = std::vector<std::pair<QString, QString>>;

QString BuildInsertSql(const FieldLiterals& values, const QString& table);

/// Returns an INSERT, or an UPDATE of the rows that match the condition. An UPDATE without a
/// condition changes all rows.
QString BuildInsertOrUpdateSql(const FieldLiterals& values, const QString& table, bool insert,
                               const QString& condition = {});

/// Leaves out names that are no field of the table. Ignores letter case.
FieldLiterals KeepTableFields(const FieldLiterals& values, const QStringList& tableFields);

/// Adds a condition to the WHERE clause of a statement. The condition may begin with "AND ", "OR "
/// or "WHERE " to say how it is joined to the existing one; AND is the default.
QString AppendWhereCondition(const QString& sql, const QString& condition);
