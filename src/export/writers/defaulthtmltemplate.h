#pragma once

#include "db/queries/rowsource.h"

/// Writes a template with a row for each of the table's fields and a place for its first sub-table.
/// Returns the path, or an empty text after a failure, which the user was told. A file that is
/// there is replaced only when he agrees.
QString CreateHtmlTemplate(const RowSource& table, const QString& file);
