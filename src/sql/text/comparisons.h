#pragma once

#include "sql/text/sqltext.h"

/// A condition of an SQL text that compares one expression with others.
struct Comparison {
    TokenRange whole;
    TokenRange subject;  ///< the left side
    /// "=", "<>", "<", ">", "<=", ">=", "LIKE", "IN" or "BETWEEN"
    QStringView op;
    bool negated = false;  ///< NOT LIKE, NOT IN, NOT BETWEEN
    /// The right side: one expression, the two bounds of BETWEEN, or the list of IN. Never empty.
    std::vector<TokenRange> values;
};

/// Returns all comparisons of a statement, also those in sub-selects and in the arguments of
/// functions. IS NULL is none.
std::vector<Comparison> FindComparisons(const SqlText& text);
