#pragma once

#include "sql/filters/filtercondition.h"

#include <QVariant>

/// Returns whether a field with this value matches the filter: true for exactly the rows that the
/// SQL of `FilterCondition` finds. Only the field's type and format are used.
///
/// The filter value is a typed text or a value: True stands for "Да", and a date for its text. When
/// dates are compared, 0 on either side means that the date is missing.
///
/// Returns false when conditions on other fields follow a date ("01.03.2025 AND Paid = 1"), since
/// those fields are not known here.
bool MatchesFilter(const QVariant& value, const QString& op, const QVariant& filterValue,
                   const FilterField& field, const FilterOptions& options = {});
