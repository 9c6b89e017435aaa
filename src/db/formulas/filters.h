#pragma once

#include "data/recordset.h"
#include "db/recordview.h"
#include "sql/filtercondition.h"
#include "sql/filterrows.h"

#include <QString>

#include <vector>

// Filters of users as SQL. Whatever was typed is data and never changes what the rest of the
// statement does; what can't be read as a condition matches nothing.

/// A field by its name, and what its filters may hold.
FilterField GetFilterField(const QString& table, const QString& name);
FilterOptions GetFilterOptions(bool splitAlternatives);

/// One row with its brackets, its field named by caption or name. Empty when it asks nothing.
QString BuildFilterCondition(const FilterRow& row, const QString& table, bool splitAlternatives);

/// The rows of a filter bar, off ones too.
std::vector<FilterRow> GetFilterRows(Recordset* rows);

/// All rows that are on, as one condition. With the grid that shows them, the user is asked about
/// rows that contradict each other, and his answer is stored in them.
QString BuildWhereFromFilters(Recordset* rows, const QString& table,
                              RecordView* filterGrid = nullptr);

/// An UPDATE with the rows as assignments; the caller adds its WHERE. A value that its field can't
/// hold is told in `CurrentError`, and the text is then no statement.
QString BuildBulkUpdateSql(Recordset* rows, const QString& table);

/// An INSERT of the values in the fields `Field` (captions or names) and `Value`.
QString BuildInsertFromFieldValues(Recordset* rows, const QString& table);
