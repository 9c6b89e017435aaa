#pragma once

#include "data/declaration.h"

#include <vector>

class Database;

namespace Replica {

/// The sorted keys of a table's rows for whose values in one field its new type makes a difference.
struct RetypedRows {
    /// Their values don't fit the new type.
    std::vector<qint64> misfits;
    /// Their values read differently afterwards, as "012" does in a number.
    std::vector<qint64> changed;
};
/// Compares the stored values, of `oldType`, with what they become in the column. Each file of a
/// set converts its own values, and some files miss a type that the field had in between. So all
/// other rows are equal everywhere, and these have to travel.
RetypedRows FindRetypedRows(const QString& table, const ColumnDeclaration& column, int oldType,
                            Database& file);

/// Returns the field's first default for its new type, as SQLite writes it. One that doesn't fit
/// gives an empty text, as the value of a row does.
QString RetypeDefault(const QString& firstDefault, const ColumnDeclaration& column, int oldType,
                      Database& file);

}  // namespace Replica
