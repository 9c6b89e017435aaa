#pragma once

#include <QString>
#include <QStringList>

#include <functional>
#include <vector>

/// Returns the names of a table's or view's fields, or an empty list when the database has no such
/// table. SQL text alone doesn't contain them, so callers that know the open database pass this.
using FieldsOfTable = std::function<QStringList(const QString& table)>;

/// A SELECT split into its clauses, without their keywords. Each clause is on one line, and names
/// have brackets only where they need them: "[tblA].[ID]=5" becomes "tblA.ID = 5". Keywords in
/// literals and sub-selects are ignored.
struct SelectClauses {
    QString quantifier;  ///< DISTINCT, TOP 10
    QString selectList;
    QString from;
    QString where;
    QString groupBy;
    QString having;
    QString unions;  ///< "UNION SELECT ..": all further SELECTs, up to the ORDER BY of the whole
    QString orderBy;

    QString ToText() const;
};
/// Returns empty clauses when the text is no SELECT.
SelectClauses SplitSelectClauses(const QString& sql);

/// Returns the first table or view of a SELECT, or the one that an UPDATE or DELETE changes.
QString GetSqlSourceTable(const QString& sql);

/// Returns the condition of any statement, as written.
QString GetSqlWhereCondition(const QString& sql);

struct JoinedTable {
    QString table;
    QString alias;
    QString on;  ///< the condition of its join

    /// The name that the other clauses use for the table.
    const QString& Qualifier() const { return alias.isEmpty() ? table : alias; }
};
/// Returns the tables of the FROM clause in their order, without those of sub-selects.
std::vector<JoinedTable> GetJoinedTables(const QString& sql);

/// Returns all tables (names that begin with "tbl", so no views) in the text, each once.
QStringList GetSqlTableNames(const QString& sql);

/// Returns the comparison (= <> < > <= >= LIKE) at the beginning of a condition: "<=" for "<= 5".
QString GetConditionOperator(const QString& condition);
/// Returns the comparison at the end of a statement whose value is still missing.
QString GetTrailingOperator(const QString& sql);
