#pragma once

#include "data/jet/syntax.h"
#include "data/jet/tokens.h"
#include "data/rows/columns.h"
#include "data/rows/packedrow.h"
#include "util/values/like.h"

/// A condition of Find or Filter: comparisons of a column with a literal, joined by AND and OR.
/// Read once, then tested against rows in memory by the rules of SQL, or handed to the database.
class Condition {
public:
    /// Raises `Syntax` or `NoField`.
    Condition(const QString& text, const RowColumns& columns);

    bool Holds(const PackedRow& row) const { return Holds(m_root, row); }

    const Jet::Tokens& Text() const { return m_tokens; }
    /// With every column called by the name that it shows.
    const Jet::Expression& Expression() const { return m_expression; }

    struct Comparison {
        int column = -1;
        Jet::Operator op = Jet::Operator::Equal;
        QVariant literal;
    };
    /// The comparison when there is just one.
    const Comparison* Single() const { return m_root.parts.empty() ? &m_root.comparison : nullptr; }

private:
    struct Node {
        Comparison comparison;
        int type = 0;
        Values::LikePattern pattern;
        bool all = false;         ///< AND, else OR
        std::vector<Node> parts;  ///< empty for a comparison
    };

    Node Read(Jet::Expression& expression, const RowColumns& columns) const;
    static bool Holds(const Node& node, const PackedRow& row);

    Jet::Tokens m_tokens;
    Jet::Expression m_expression;
    Node m_root;
};
