#pragma once

#include "sql/text/clauses.h"

struct SelectItem {
    QString expression;
    QString alias;

    /// What the column is called: the alias, or the field that it shows. Empty for an expression.
    QString ColumnName() const;
    QString ToText() const;
};

/// The items of a select list as `SplitSelectClauses` gives it.
std::vector<SelectItem> SplitSelectItems(const QString& selectList);

/// The columns of a SELECT, stars replaced by the fields that they stand for. None when the whole
/// list is "*".
std::vector<SelectItem> SplitSelectList(const QString& sql, const FieldsOfTable& fieldsOf);

/// What a view calculates for a column; empty for a plain field.
QString GetViewFieldExpression(const QString& column, const QString& viewSql);

/// Where a view finds a column that another table lends it.
struct ViewFieldSource {
    QString otherTable;
    QString otherTableField;
    QString foreignKey;
    QString otherTableKey;

    explicit operator bool() const { return !otherTable.isEmpty(); }
};
/// Empty unless all four are known.
ViewFieldSource GetViewFieldSource(const QString& viewSql, const QString& column);

/// The first table of the text that has the field; those of sub-selects come last. `table` tells
/// types and captions, `Qualifier()` stands before the field in this text.
JoinedTable GetFieldOwnerTable(const QString& sql, const QString& field,
                               const FieldsOfTable& fieldsOf);

/// A list of fields (for ORDER BY, say) with each bare name behind its table.
QString PrefixSelectFieldNames(const QString& sql, const QString& fieldList,
                               const FieldsOfTable& fieldsOf);
