#pragma once

#include "util/values/typedtext.h"

namespace Values {

/// `text` is simplified and not empty.
TypedValue ReadTypedDate(const QString& text, const TypedField& field, const QVariant& present);
QString DateToEdit(const QDateTime& date, const TypedField& field);

}  // namespace Values
