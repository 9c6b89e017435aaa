#pragma once

#include <QStringView>

namespace Jet {

/// A function of Jet's SQL that is a single call of a function in SQLite. Functions whose result
/// depends on the form of their arguments (IIf, Switch, Sum, Now, ...) are handled by the
/// translator.
struct Function {
    const char16_t* name;
    /// One letter for each argument, which says how it is converted. Optional arguments come after
    /// "|". t is text, n a number, w a whole number, d a date, and v the value followed by its ADO
    /// type.
    const char* arguments;
    /// The ADO type of the result, or 0 for that of the first argument.
    int result;
    const char* sqlite;
    /// True when the result is Null only if its one argument is.
    bool alwaysAnswers = false;
};

/// Expects the name in upper case and ignores a "$" at its end. Returns null when there is no such
/// function.
const Function* FindFunction(QStringView name);

}  // namespace Jet
