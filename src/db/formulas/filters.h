#pragma once

#include "data/recordset.h"
#include "db/recordview.h"
#include "sql/filters/filtercondition.h"
#include "sql/filters/filterrows.h"

#include <QString>

#include <vector>

// Turns the users' filters into SQL. Whatever was typed is data and never changes what the rest of
// the statement does. What can't be read as a condition matches nothing, and so does a condition
// that names one of the `hiddenFields`.

/// Returns what a filter must know of a field: its type, its format and the table's other columns.
FilterField GetFilterField(const QString& table, const QString& name);
FilterOptions GetFilterOptions(bool splitAlternatives);
/// Returns the edit mask of a field from memory, since colour rules ask for each row that is drawn.
QString GetEditMask(const QString& table, const QString& field);
/// Returns the operator of a new filter. People rarely know all of the values in one cell, or a
/// whole telephone number, so these are looked for by a part.
QString UsualOperator(const QString& table, const QString& field, int type);

/// Returns the condition of one row with its brackets, or an empty text when the row asks nothing.
/// The row names its field by caption or by name.
QString BuildFilterCondition(const FilterRow& row, const QString& table,
                             const QStringList& hiddenFields, bool splitAlternatives);

/// Returns why one of the switched-on rows can't be read as a condition, as a text for the user, or
/// an empty text. A hidden field counts as a missing one.
QString FilterProblem(const std::vector<FilterRow>& rows, const QString& table,
                      const QStringList& hiddenFields);

/// Returns the rows of a filter bar, including those that are switched off.
std::vector<FilterRow> GetFilterRows(Recordset* rows);

/// Returns the rows that are switched on as one condition. When the grid that shows them is given,
/// the user is asked about rows that contradict each other, and the answer is stored in them.
QString BuildWhereFromFilters(Recordset* rows, const QString& table,
                              const QStringList& hiddenFields, RecordView* filterGrid = nullptr);

/// Returns an UPDATE with the rows as assignments; the caller adds its WHERE. When a value does not
/// fit its field, `CurrentError` is set and the text is not a valid statement.
QString BuildBulkUpdateSql(Recordset* rows, const QString& table);

/// Returns an INSERT of the values in the list's columns `Field` (captions or names) and `Value`.
QString BuildInsertFromFieldValues(Recordset* rows, const QString& table);
