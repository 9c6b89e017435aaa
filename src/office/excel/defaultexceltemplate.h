#pragma once

#include "db/queries/rowsource.h"

/// Writes a template with a placeholder for every field and for the first sub-table, and returns
/// its name, in which ".xls" has become ".xlsx". An existing file is replaced only after asking.
/// Returns an empty text after a failure, which the user was told.
QString CreateExcelTemplate(const RowSource& table, const QString& file);
