#pragma once

#include "sql/filters/filtercondition.h"

#include <QVariant>

/// Whether a field with this value meets the filter: true for exactly the rows that the SQL of
/// `FilterCondition` finds. Of the field its type matters, and its format when it has one.
///
/// The filter value is what was typed, or a value: True is "Да", a date the same as its text. Where
/// dates are compared, 0 on either side means that there is none.
///
/// Conditions on other fields behind a date ("01.03.2025 AND Paid = 1") can't be tried on one value
/// and never hold.
bool MatchesFilter(const QVariant& value, const QString& op, const QVariant& filterValue,
                   const FilterField& field, const FilterOptions& options = {});
