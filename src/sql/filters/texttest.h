#pragma once

#include "sql/filters/fieldtest.h"
#include "sql/filters/filteroperator.h"

/// Reads the value of a filter on a text field. For `LIKE`, it is a pattern of the database; for
/// all other operators, each character means itself.
///
/// People know a number like a telephone's by its digits. So a value that fills the field's `mask`
/// is also looked for as the mask writes it, and from a part with five digits or more only the
/// digits are compared. As typed, the value still finds texts that were stored without the mask.
FieldTest TestText(const FilterOperator& op, const QString& value, const QString& mask = {});
