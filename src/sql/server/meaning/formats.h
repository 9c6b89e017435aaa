#pragma once

#include "sql/server/meaning/term.h"

namespace ServerRules {

/// Returns the server's expression for Format(value, pattern). It is made of built-in functions,
/// which know the names of months and are many times faster than dbo.Format.
QString FormatOnServer(const Term& value, const QString& pattern);

}  // namespace ServerRules
