#pragma once

#include "data/jet/syntax.h"
#include "data/jet/tokens.h"

namespace Jet {

/// Reads exactly one statement; a final ";" and line breaks anywhere are fine. Whatever the
/// bytes, it answers or raises a `DbError` of kind `Syntax` that names the place (`TooComplex`
/// beyond a depth that the stack bears).
///
/// A word is a keyword only where the grammar wants one: fields named Year, Date, Type, Count,
/// Order, Index, Limit, Check and Note work bare, also behind a point and inside functions.
Statement Parse(const Tokens& tokens);

/// Reads a condition or formula that stands alone, as Find and Filter take it.
Expression ParseExpression(const Tokens& tokens);

}  // namespace Jet
