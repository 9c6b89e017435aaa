#pragma once

#include "sql/text/clauses.h"

/// A field that gets another name.
struct FieldRenaming {
    /// The table or view that has the field, and the views that pass it on under the same name.
    QStringList tables;
    QString from;
    QString to;
    /// Tells the fields as they are before the renaming.
    FieldsOfTable fieldsOf;

    bool Concerns(const QString& table) const {
        return tables.contains(table, Qt::CaseInsensitive);
    }
};

/// What a stored text may name without listing it in a FROM clause.
struct TextContext {
    /// The tables whose fields stand there bare or in square brackets.
    std::vector<JoinedTable> tables = {};
    /// The table of the record that "<Field>" means.
    QString record = {};
};

/// Returns a statement or an expression with the new name wherever it means that field. Literals,
/// column aliases and fields of the same name in other tables stay, and so does all layout.
QString RenameFieldInSql(const QString& sql, const FieldRenaming& renaming,
                         const TextContext& context = {});

/// Returns the SELECT with another name behind the AS of one of its own columns.
QString RenameColumnAlias(const QString& select, const QString& from, const QString& to);

/// Returns whether a column of the SELECT gets the new name too, because it shows the field without
/// an alias.
bool PassesOnField(const QString& select, const FieldRenaming& renaming);
