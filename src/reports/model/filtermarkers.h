#pragma once

#include "db/tables/fields.h"
#include "sql/filters/filterrows.h"

#include <QString>

#include <vector>

// In a report's SQL text, "<FILTER1>" stands for the value of the first filter row, and so on.
// Markers are numbered without gaps: the first missing number ends them.

/// What the text compares a marker with.
struct MarkerField {
    /// The table is empty when none has that field, and for a formula such as "Month(ExamDate)".
    StoredField field = {};
    /// The condition in the words of the filter bar. Empty when the marker is only a part of a
    /// formula, stands in several conditions, or behind a NOT.
    QString op = {};
};

bool HasFilterMarkers(const QString& sql);

/// Returns what each marker is compared with, by their numbers.
std::vector<MarkerField> GetFilterMarkerFields(const QString& sql);

/// Returns the text with NULL for each marker, so that it can be checked without values.
QString NullLeftoverFilterMarkers(const QString& sql);

/// Returns the text with the rows' values for its markers. A comparison with a marker becomes the
/// condition that the filter bar would make of it; elsewhere the marker becomes a literal of the
/// type that its place asks for. A value is data and never changes what the statement does.
/// Throws a ReportError for a value that doesn't suit its field, and for a missing one unless the
/// text tests the marker for it, as in "<FILTER1> IS NULL".
QString ApplyReportFilters(const QString& sql, const std::vector<FilterRow>& filters);
