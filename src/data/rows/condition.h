#pragma once

#include "data/jet/syntax.h"
#include "data/jet/tokens.h"
#include "data/rows/columns.h"
#include "data/rows/packedrow.h"
#include "util/values/like.h"

/// A condition for `Find` or `Filter`: comparisons of a column with a literal, joined by AND and
/// OR. It is parsed once and can then test rows in memory by the rules of SQL, or be run by the
/// database.
class Condition {
public:
    /// Throws `Syntax` or `NoField`.
    Condition(const QString& text, const RowColumns& columns);

    bool Holds(const PackedRow& row) const { return Holds(m_root, row); }

    const Jet::Tokens& Text() const { return m_tokens; }
    /// Returns the parsed condition, in which each column has the name that the recordset shows.
    const Jet::Expression& Expression() const { return m_expression; }

    struct Comparison {
        int column = -1;
        Jet::Operator op = Jet::Operator::Equal;
        QVariant literal;
    };
    /// Returns the comparison, or null when there are several.
    const Comparison* Single() const { return m_root.parts.empty() ? &m_root.comparison : nullptr; }

private:
    struct Node {
        Comparison comparison;
        int type = 0;
        Values::LikePattern pattern;
        bool all = false;         ///< AND, otherwise OR
        std::vector<Node> parts;  ///< empty for a comparison
    };

    Node Read(Jet::Expression& expression, const RowColumns& columns) const;
    static bool Holds(const Node& node, const PackedRow& row);

    Jet::Tokens m_tokens;
    Jet::Expression m_expression;
    Node m_root;
};
