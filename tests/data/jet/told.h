#pragma once

#include "data/jet/syntax.h"

/// A statement in one short line, to be compared in tests: each operation stands in brackets in
/// front of its arguments, (+ a (* b c)), and a query in braces.
QString Told(const Jet::Statement& statement);
QString Told(const Jet::Expression& expression);
