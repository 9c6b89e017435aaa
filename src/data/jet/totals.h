#pragma once

#include "data/jet/syntax.h"

namespace Jet {

/// Returns whether the function makes one value of many rows. Letter case doesn't matter. Those
/// that only servers have are among them, since the views there use them.
bool IsTotal(QStringView function);
/// Returns whether such a function stands in the expression, outside its sub-selects.
bool HasTotal(const Expression& expression);

}  // namespace Jet
