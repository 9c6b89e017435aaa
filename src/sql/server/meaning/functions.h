#pragma once

#include "sql/server/meaning/term.h"

namespace ServerRules {

/// Converts the arguments of a call in place and returns its result. `name` is in upper case. A
/// function that is not known stays as it is, with a result of an unknown type.
Term CallFunction(const QString& name, Terms& arguments);

/// Tests for a function whose first argument is a word of the server's own, and no value.
bool BeginsWithKeyword(const QString& function);
/// Returns the ADO type for the name of a type of the server, with or without a size.
int TypeNamed(const QString& name);

}  // namespace ServerRules
