#pragma once

#include <QString>
#include <QStringList>

#include <functional>
#include <vector>

/// The names of a table's or view's fields; none when the database has no such table. No text tells
/// them: a caller who knows the open database hands this in.
using FieldsOfTable = std::function<QStringList(const QString& table)>;

/// A SELECT cut into its clauses, each without its keyword and on one line, plain names without
/// brackets: "[tblA].[ID]=5" becomes "tblA.ID = 5". Brackets stay where a name needs them, and
/// what stands in literals or in a sub-select never counts as a keyword.
struct SelectClauses {
    QString quantifier;  ///< DISTINCT, TOP 10
    QString selectList;
    QString from;
    QString where;
    QString groupBy;
    QString having;
    QString unions;  ///< "UNION SELECT ..": all further SELECTs, up to the common order
    QString orderBy;

    QString ToText() const;
};
/// All empty when the text is no SELECT.
SelectClauses SplitSelectClauses(const QString& sql);

/// The table or view that a SELECT names first, or that an UPDATE or DELETE changes.
QString GetSqlSourceTable(const QString& sql);

/// The condition of any statement, as written.
QString GetSqlWhereCondition(const QString& sql);

struct JoinedTable {
    QString table;
    QString alias;
    QString on;  ///< the condition of its join

    /// What the other clauses call it.
    const QString& Qualifier() const { return alias.isEmpty() ? table : alias; }
};
/// The tables of the FROM clause in their order, those of sub-selects left out.
std::vector<JoinedTable> GetJoinedTables(const QString& sql);

/// Every table ("tbl...", no views) that the text names anywhere, once.
QStringList GetSqlTableNames(const QString& sql);

/// The comparison (= <> < > <= >= LIKE) with which a condition begins: "<=" of "<= 5".
QString GetConditionOperator(const QString& condition);
/// The one with which a statement breaks off in front of its value.
QString GetTrailingOperator(const QString& sql);
