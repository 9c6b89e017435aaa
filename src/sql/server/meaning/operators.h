#pragma once

#include "sql/server/meaning/term.h"

/// Each function converts its operands in place and returns the result. `op` is in upper case.
namespace ServerRules {

/// AND, OR, XOR, EQV and IMP.
Term Connect(QStringView op, Term& left, Term& right);
/// Compares the first term with each of the others: "=" and its like, BETWEEN and IN.
Term Compare(QStringView op, Terms& terms);
Term Concatenate(Terms& parts);
/// + - * / \ MOD % and ^.
Term Calculate(QStringView op, Term& left, Term& right);

}  // namespace ServerRules
