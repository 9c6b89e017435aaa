#pragma once

#include "sql/text/clauses.h"

/// A field that is being renamed.
struct FieldRenaming {
    /// The table or view that has the field, and the views that pass it on under the same name.
    QStringList tables;
    QString from;
    QString to;
    /// Returns the fields as they were before the renaming.
    FieldsOfTable fieldsOf;

    bool Concerns(const QString& table) const {
        return tables.contains(table, Qt::CaseInsensitive);
    }
};

/// Names that a stored text can use without listing their table in a FROM clause.
struct TextContext {
    /// The tables whose fields the text names, with or without square brackets.
    std::vector<JoinedTable> tables = {};
    /// The table of the record to which "<Field>" refers.
    QString record = {};
};

/// Returns a statement or an expression in which the field has its new name. Literals, column
/// aliases, fields of the same name in other tables and the layout stay unchanged.
QString RenameFieldInSql(const QString& sql, const FieldRenaming& renaming,
                         const TextContext& context = {});

/// Returns the SELECT with one of its column aliases renamed.
QString RenameColumnAlias(const QString& select, const QString& from, const QString& to);

/// Returns whether renaming the field also renames a column of the SELECT, which is so when the
/// column has no alias.
bool PassesOnField(const QString& select, const FieldRenaming& renaming);
