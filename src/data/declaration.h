#pragma once

#include "data/jet/syntax.h"

#include <QString>

#include <vector>

class Database;

/// A column as a CREATE TABLE statement in the file declares it.
struct ColumnDeclaration {
    QString name;
    QString type;  ///< the type in Jet's dialect, for texts with the size: "TEXT(50)"
    bool notNull = false;
    QString defaultValue;  ///< as SQLite writes it: `''`, `0`, or empty
    bool key = false;      ///< the key of the table, whose values are never used again

    static ColumnDeclaration Of(const Jet::ColumnDefinition& definition, Database& database);

    bool IsText() const;
    /// Returns the ADO type. Both functions return 0 for a type of another program.
    /// Returns the size of a text, or 0 when it has none.
    int AdoType() const;
    int TextSize() const;
    /// Returns the declared default. A yes/no column always has one, since it can't be Null.
    QString Default() const;
    QString Text() const;
    bool operator==(const ColumnDeclaration&) const = default;
};

/// The declaration of a table. For tables that this program created, `Text` returns exactly the SQL
/// that SQLite stores, even after ALTER TABLE. So a table can be changed by replacing that text.
struct TableDeclaration {
    QString name;
    std::vector<ColumnDeclaration> columns;  ///< the hidden key, if there is one, comes first

    static TableDeclaration Read(const QString& table, Database& database);

    /// Throws `NoField` when there is no such column.
    ColumnDeclaration& Column(const QString& column);
    /// Throws when the table has a column of that name.
    void Add(ColumnDeclaration column);
    /// Adds the hidden key to a table that has no counter.
    void RequireKey();
    QString Text() const;
    bool operator==(const TableDeclaration&) const = default;
};

/// Converts a constant from Jet's dialect to the column's type and returns it as SQLite's literal.
/// Null gives an empty text.
QString DefaultText(const Jet::Expression& value, int type, const QString& column,
                    Database& database);

/// Returns the name in brackets. Throws when the name itself contains a "]".
QString Bracketed(const QString& name);
