#pragma once

#include <QString>

/// The part of `ServerTexts` that changes columns, indexes and views. Names come without quotes.
struct ChangeTexts {
    // Queries for one value. The table and the column are bound to the two "?".

    /// Gives the column's type as a statement declares it, with its size and collation.
    QString declaredType;
    /// Gives the name of the column's default, and no row when it has none.
    QString defaultName;

    // Statements.

    QString (*setNullable)(const QString& table, const QString& column, const QString& type,
                           bool nullable);
    /// `name` is empty when the column had no default before.
    QString (*addDefault)(const QString& table, const QString& column, const QString& name,
                          const QString& jetValue);
    QString (*dropDefault)(const QString& table, const QString& name);
    QString (*renameColumn)(const QString& table, const QString& column, const QString& newName,
                            const QString& defaultName);
    QString (*dropIndex)(const QString& table, const QString& index);
    /// Drops the constraint that an error names as the reason why a column can't be dropped.
    /// Returns an empty text for any other error.
    QString (*dropObstacle)(const QString& table, const QString& errorText);
    /// Lets a view, whose SELECT is given, see the columns that its tables have now.
    QString (*refreshView)(const QString& view, const QString& select);
};
