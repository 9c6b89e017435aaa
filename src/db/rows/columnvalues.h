#pragma once

#include "data/recordset.h"

#include <QString>

struct ColumnValuesOptions {
    bool asLiterals = false;  ///< Writes the values as SQL literals.
    QString separator = QStringLiteral(", ");
    int limit = -1;  ///< A negative limit means all rows.
    QString filter = {};
};
/// Joins the values of one field in all rows. An empty name means the first field.
QString JoinColumnValues(Recordset* rows, const QString& field,
                         const ColumnValuesOptions& options = {});
QString JoinQueryFieldValues(const QString& sql, const QString& field,
                             const ColumnValuesOptions& options = {});
