#pragma once

#include <QStringView>

namespace Jet {

/// A function of the dialect that is one call of a function of ours in SQLite. Those whose
/// arguments shape the result (IIf, Switch, Sum, Now, ...) are the translator's own.
struct Function {
    const char16_t* name;
    /// A letter for each argument, optional ones behind "|", converted before the call:
    /// t text, n number, w whole number, d date, v the value followed by its ADO type.
    const char* arguments;
    /// The ADO type of the result, or 0 for that of the first argument.
    int result;
    const char* sqlite;
    /// Its result is Null only when its one argument is.
    bool alwaysAnswers = false;
};

/// The name in upper case, without a "$" at its end. Nothing when there is no such function.
const Function* FindFunction(QStringView name);

}  // namespace Jet
