#pragma once

#include "data/recordset.h"

#include <QString>

struct ColumnValuesOptions {
    bool asLiterals = false;  ///< of SQL
    QString separator = QStringLiteral(", ");
    int limit = -1;  ///< below 0: all rows
    QString filter = {};
};
/// One field of all rows as one text. An empty name means the first field.
QString JoinColumnValues(Recordset* rows, const QString& field,
                         const ColumnValuesOptions& options = {});
QString JoinQueryFieldValues(const QString& sql, const QString& field,
                             const ColumnValuesOptions& options = {});
