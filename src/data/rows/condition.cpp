/*
 * Turns the text of a condition into a tree that can be tested against packed rows. The
 * constructor parses the text, and Read then walks the expression, finds the index of each column
 * and prepares its literal. Holds later walks the finished tree without parsing or looking up
 * names again. The order of the members matters, because m_expression is made from m_tokens and
 * m_root from m_expression.
 */
#include "data/rows/condition.h"

#include "data/dberror.h"
#include "data/jet/parser.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Jet::Operator;
using Kind = Jet::Expression::Kind;

bool IsComparison(Operator op) {
    // This relies on the comparison operators standing side by side in the enum, from Equal to
    // Like.
    return op >= Operator::Equal && op <= Operator::Like;
}

/// Returns the value of a literal, which may have a minus sign, or Empty for any other expression.
QVariant LiteralValue(const Jet::Expression& expression) {
    if (expression.kind == Kind::Literal)
        return expression.value;
    const bool negative = expression.kind == Kind::Operation && expression.op == Operator::Minus &&
                          expression.arguments[0].kind == Kind::Literal;
    if (!negative)
        return Values::Empty();
    // KeysetRows::Test compares keys directly only for an Int literal, so -5 has to stay an Int
    // and not become -5.0.
    const QVariant& number = expression.arguments[0].value;
    return number.typeId() == QMetaType::Int ? QVariant(-number.toInt())
                                             : QVariant(-number.toDouble());
}

// Takes the result of Values::Compare, which is below, equal to or above zero. Like must be
// handled before, since the default branch would treat it as "greater or equal".
bool Meets(int order, Operator op) {
    switch (op) {
        case Operator::Equal:
            return order == 0;
        case Operator::NotEqual:
            return order != 0;
        case Operator::Less:
            return order < 0;
        case Operator::Greater:
            return order > 0;
        case Operator::LessOrEqual:
            return order <= 0;
        default:
            return order >= 0;
    }
}

}  // namespace

Condition::Condition(const QString& text, const RowColumns& columns)
    : m_tokens(text),
      m_expression(Jet::ParseExpression(m_tokens)),
      m_root(Read(m_expression, columns)) {}

Condition::Node Condition::Read(Jet::Expression& expression, const RowColumns& columns) const {
    Node node;
    const bool joins = expression.kind == Kind::Operation &&
                       (expression.op == Operator::And || expression.op == Operator::Or);
    if (joins) {
        node.all = expression.op == Operator::And;
        for (Jet::Expression& part : expression.arguments)
            node.parts.push_back(Read(part, columns));
        return node;
    }

    const bool compares = expression.kind == Kind::Operation && IsComparison(expression.op);
    // Stands in for the field when there is no comparison, so that the checks below fail without
    // touching arguments that may not exist.
    Jet::Expression none;
    Jet::Expression& field = compares ? expression.arguments[0] : none;
    const bool named = field.kind == Kind::Column || (field.kind == Kind::Function && field.bare);
    // The column must be on the left and the literal on the right: "F = 5" passes, while "5 = F"
    // and "F = G" throw.
    node.comparison.literal = compares ? LiteralValue(expression.arguments[1]) : QVariant();
    if (!named || !node.comparison.literal.isValid())
        throw DbError::Syntax(
            u"условие «%1» сравнивает не поле со значением"_s.arg(m_tokens.Text()));

    const QString name =
        field.qualifier.isEmpty() ? field.name : field.qualifier + u'.' + field.name;
    node.comparison.op = expression.op;
    node.comparison.column = FindColumn(columns, name);
    if (node.comparison.column < 0)
        throw DbError::NoField(name);
    const Jet::ResultColumn& column = columns[node.comparison.column];
    // This changes m_expression itself, since field refers into it. The written name was copied
    // before, because the lookup and its error message need it.
    field = {.kind = Kind::Column, .name = column.name};
    node.type = column.type;

    // Both preparations are done once here and not for each row. A literal that cannot become a
    // yes/no value turns into Null, and then Holds returns false for every row.
    if (expression.op == Operator::Like)
        node.pattern = Values::LikePattern(Values::ToText(node.comparison.literal));
    else if (node.type == Ado::Boolean)
        // Yes may be written as 1, -1 or True.
        node.comparison.literal =
            Values::Convert(node.comparison.literal, Ado::Boolean).value_or(Values::Null());
    return node;
}

bool Condition::Holds(const Node& node, const PackedRow& row) {
    if (!node.parts.empty()) {
        const auto holds = [&](const Node& part) { return Holds(part, row); };
        return node.all ? std::all_of(node.parts.begin(), node.parts.end(), holds)
                        : std::any_of(node.parts.begin(), node.parts.end(), holds);
    }
    const Comparison& comparison = node.comparison;
    // Null meets no comparison, not even NotEqual. IsGone has to be asked first, because an empty
    // row has no cells that IsNull could read.
    if (row.IsGone() || row.IsNull(comparison.column) || Values::IsNull(comparison.literal))
        return false;
    const QVariant value = row.Value(comparison.column, node.type);
    if (comparison.op == Operator::Like)
        return node.pattern.Matches(Values::ToText(value));
    const std::optional<int> order = Values::Compare(value, comparison.literal);
    // Values that Compare cannot put in order do not match, whatever the operator is.
    return order && Meets(*order, comparison.op);
}
