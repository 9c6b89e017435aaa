#pragma once

#include "sql/text/clauses.h"

struct SelectItem {
    QString expression;
    QString alias;

    /// Returns the alias or the name of the field. An expression without an alias gives an empty
    /// text.
    QString ColumnName() const;
    QString ToText() const;
};

/// Splits the select list that `SplitSelectClauses` returns.
std::vector<SelectItem> SplitSelectItems(const QString& selectList);

/// Returns the columns of a SELECT. A "table.*" is replaced by the table's fields, but when the
/// whole list is "*" the result is empty.
std::vector<SelectItem> SplitSelectList(const QString& sql, const FieldsOfTable& fieldsOf);

/// Returns the expression behind a column's alias in a view, or an empty text for a plain field.
QString GetViewFieldExpression(const QString& column, const QString& viewSql);

/// How a view gets a column from another table: by joining that table's key to a foreign key.
struct ViewFieldSource {
    QString otherTable;
    QString otherTableField;
    QString foreignKey;
    QString otherTableKey;

    explicit operator bool() const { return !otherTable.isEmpty(); }
};
/// Returns an empty result unless all four names are known.
ViewFieldSource GetViewFieldSource(const QString& viewSql, const QString& column);

/// Returns the first table of the statement that has the field. Tables of sub-selects come last.
/// Use `table` to look up types and captions, and `Qualifier()` to write the field's name in this
/// text.
JoinedTable GetFieldOwnerTable(const QString& sql, const QString& field,
                               const FieldsOfTable& fieldsOf);

/// Puts the table's name before each field of a list, such as that of an ORDER BY, if it has none.
QString PrefixSelectFieldNames(const QString& sql, const QString& fieldList,
                               const FieldsOfTable& fieldsOf);
