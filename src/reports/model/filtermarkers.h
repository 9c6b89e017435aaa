#pragma once

#include "db/tables/fields.h"
#include "sql/filters/filterrows.h"

#include <QString>

#include <vector>

// In a report's SQL text, "<FILTER1>" stands for the value of the first filter row, and so on.
// Markers are numbered without gaps: the first missing number ends them.

bool HasFilterMarkers(const QString& sql);

/// Returns, for each marker number in turn, the field that the text compares it with. The table is
/// empty when none has that field, and for a formula such as "Month(ExamDate)".
std::vector<StoredField> GetFilterMarkerFields(const QString& sql);

/// Returns the text with NULL for each marker, so that it can be checked without values.
QString NullLeftoverFilterMarkers(const QString& sql);

/// Returns the text with each marker replaced by its row's value, as a literal of its field's type.
/// A value is data and never changes what the statement does.
/// Throws a ReportError for a value that is not of its field's type, and for a missing one unless
/// the text tests the marker for it, as in "<FILTER1> IS NULL".
QString ApplyReportFilters(const QString& sql, const std::vector<FilterRow>& filters);
