#pragma once

#include "data/jet/syntax.h"
#include "data/jet/tokens.h"

namespace Jet {

/// Parses exactly one statement, which may end with ";" and contain line breaks anywhere. For any
/// other text, throws a `DbError` of the kind `Syntax` that quotes the place of the error, or of
/// the kind `TooComplex` when the statement is nested too deeply.
///
/// A word is a keyword only where the grammar expects one: fields named Year, Date, Type, Count,
/// Order, Index, Limit, Check and Note work without brackets, also behind a point and inside
/// functions.
Statement Parse(const Tokens& tokens);

/// Parses a single condition or formula, as `Find` and `Filter` use it.
Expression ParseExpression(const Tokens& tokens);

}  // namespace Jet
