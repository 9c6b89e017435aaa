#pragma once

#include <QString>
#include <QStringList>

#include <utility>
#include <vector>

/// Fields with what they are to hold, SQL literals, in the order of the statement.
using FieldLiterals = std::vector<std::pair<QString, QString>>;

QString BuildInsertSql(const FieldLiterals& values, const QString& table);

/// An INSERT, or an UPDATE of the rows that meet the condition: of all rows when it is empty.
QString BuildInsertOrUpdateSql(const FieldLiterals& values, const QString& table, bool insert,
                               const QString& condition = {});

/// Leaves out what is no field of the table, letter case ignored.
FieldLiterals KeepTableFields(const FieldLiterals& values, const QStringList& tableFields);

/// Adds a condition to a statement, where its clauses want it. "AND ", "OR " or "WHERE " may stand
/// in front of the condition and tell how it joins the one that is there; AND is the default.
QString AppendWhereCondition(const QString& sql, const QString& condition);
