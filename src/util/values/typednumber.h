#pragma once

#include "util/values/typedtext.h"

namespace Values {

/// `text` is simplified and not empty.
TypedValue ReadTypedNumber(const QString& text, const TypedField& field);
QString NumberToEdit(const QVariant& value, const TypedField& field);

}  // namespace Values
