#pragma once

#include "data/jet/syntax.h"

#include <QString>

#include <vector>

class Database;

/// A column as the CREATE TABLE texts in the file declare it.
struct ColumnDeclaration {
    QString name;
    QString type;  ///< a word of the dialect, for texts with the size: "TEXT(50)"
    bool notNull = false;
    QString defaultValue;  ///< as SQLite writes it: `''`, `0`, or empty
    bool key = false;      ///< tells rows apart and never gives a key twice

    static ColumnDeclaration Of(const Jet::ColumnDefinition& definition, Database& database);

    bool IsText() const;
    /// The ADO type, and the size of a text that has one. Both are 0 for a type of another program.
    int AdoType() const;
    int TextSize() const;
    /// A yes/no is never Null and has one whatever was said.
    QString Default() const;
    QString Text() const;
    bool operator==(const ColumnDeclaration&) const = default;
};

/// A table as it is declared. For tables that this program made, `Text` is the stored text to the
/// letter, also after SQLite's own ALTER TABLE: changing one means writing the other.
struct TableDeclaration {
    QString name;
    std::vector<ColumnDeclaration> columns;  ///< the hidden key is the first, where there is one

    static TableDeclaration Read(const QString& table, Database& database);

    /// Raises `NoField`.
    ColumnDeclaration& Column(const QString& column);
    /// Refuses a name that is taken.
    void Add(ColumnDeclaration column);
    /// Tables without a counter need a key all the same.
    void RequireKey();
    QString Text() const;
    bool operator==(const TableDeclaration&) const = default;
};

/// A constant of the dialect in SQLite's form, converted to the column's type. Empty for Null.
QString DefaultText(const Jet::Expression& value, int type, const QString& column,
                    Database& database);

/// The name in brackets. One that holds "]" is refused.
QString Bracketed(const QString& name);
