#include "sql/server/meaning/functions.h"
#include "sql/server/meaning/operators.h"
#include "sql/server/meaning/reader.h"
#include "sql/text/sqlname.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <QScopedValueRollback>
#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = Jet::Token::Kind;

namespace ServerRules {
namespace {

using Form = Term::Form;

/// How tightly operators bind.
enum Binding {
    None,
    Implication,
    Equivalence,
    Exclusion,
    Disjunction,
    Conjunction,
    Negation,
    Comparison,
    Concatenation,
    Addition,
    Remainder,
    WholeDivision,
    Multiplication,
    Sign,
    Power,
};

struct BinaryOperator {
    QStringView sign;
    Binding binding;
};

BinaryOperator OperatorAt(const Draft& text, size_t index) {
    static constexpr BinaryOperator operators[] = {
        {u"IMP", Implication},  {u"EQV", Equivalence},  {u"XOR", Exclusion}, {u"OR", Disjunction},
        {u"AND", Conjunction},  {u"=", Comparison},     {u"<>", Comparison}, {u"<", Comparison},
        {u">", Comparison},     {u"<=", Comparison},    {u">=", Comparison}, {u"&", Concatenation},
        {u"+", Addition},       {u"-", Addition},       {u"MOD", Remainder}, {u"\\", WholeDivision},
        {u"*", Multiplication}, {u"/", Multiplication}, {u"^", Power},
    };
    for (const BinaryOperator& op : operators) {
        if (text.IsSymbol(index, op.sign) || text.IsWord(index, op.sign))
            return op;
    }
    // The server's remainder is no token of our dialect.
    if (text.Is(index, Kind::Invalid) && text.Value(index) == u"%")
        return {u"%", Multiplication};
    return {{}, None};
}

bool BeginsTest(const Draft& text, size_t index) {
    return text.IsWord(index, u"IS") ||
           text.IsAnyWord(index + text.IsWord(index, u"NOT"), {u"IN", u"LIKE", u"BETWEEN"});
}

Term LiteralAt(const Draft& text, size_t index) {
    const Jet::Tokens tokens(text.Written({index, index + 1}));
    const Kind kind = text[index].kind;
    // Only with an exponent it is a FLOAT of the server.
    const bool isFloat = tokens.Text().contains(u'e', Qt::CaseInsensitive);
    return {.type = kind == Kind::Text    ? Ado::VarWChar
                    : kind == Kind::Whole ? Ado::Integer
                    : kind == Kind::Date  ? Ado::Date
                    : isFloat             ? Ado::Double
                                          : Ado::Numeric,
            .constant = tokens.LiteralValue(tokens[0])};
}

}  // namespace

/// A bare USER there is even a valid value: the name of the login.
bool MeaningReader::IsReservedOnServer(size_t index) const {
    return m_text.IsAnyWord(
        index,
        {u"User",   u"Key",     u"Percent",  u"Group",     u"Order",   u"Index",   u"Check",
         u"Public", u"Primary", u"Function", u"Procedure", u"Current", u"Default", u"To",
         u"End",    u"Desc",    u"Print",    u"Save",      u"Return",  u"Backup",  u"Restore",
         u"Break",  u"Use",     u"Open",     u"Close",     u"Trigger", u"View",    u"Option"});
}

Term MeaningReader::Read(TokenRange range) {
    try {
        TokenRange rest = range;
        if (const Term term = ReadAbove(None, rest); rest.IsEmpty())
            return term;
    } catch (const Unreadable&) {
        // It is the server's turn to read it, or to report it.
    }
    return Placed({.form = Form::Unread}, range);
}

Term MeaningReader::ReadAbove(int level, TokenRange& rest) {
    const QScopedValueRollback deeper(m_depth, m_depth + 1);
    if (m_depth > deepest || rest.begin >= rest.end)
        throw Unreadable();
    Term left = ReadOperand(rest);
    while (rest.begin < rest.end) {
        const BinaryOperator op = OperatorAt(m_text, rest.begin);
        if (level < Comparison && BeginsTest(m_text, rest.begin))
            left = ReadTest(left, rest);
        else if (op.binding > level)
            left = ReadOperator(op.sign.toString(), op.binding, left, rest);
        else
            break;
    }
    if (rest.begin > rest.end)
        throw Unreadable();
    return left;
}

Term MeaningReader::ReadOperator(const QString& op, int level, Term left, TokenRange& rest) {
    const size_t begin = left.range.begin;
    Terms sides{std::move(left)};
    do {
        ++rest.begin;
        sides.push_back(ReadAbove(level, rest));
    } while (level == Concatenation && !rest.IsEmpty() && m_text.IsSymbol(rest.begin, u"&"));
    const Term result = level == Concatenation ? Concatenate(sides)
                        : level == Comparison  ? Compare(op, sides)
                        : level < Comparison   ? Connect(op, sides[0], sides[1])
                                               : Calculate(op, sides[0], sides[1]);
    return Placed(result, {begin, rest.begin}, sides);
}

Term MeaningReader::ReadTest(Term left, TokenRange& rest) {
    const size_t begin = left.range.begin;
    Terms terms{AsValue(left)};
    const bool testsNull = Take(u"IS", rest);
    Take(u"NOT", rest);
    if (testsNull) {
        if (!Take(u"NULL", rest))
            throw Unreadable();
    } else if (Take(u"LIKE", rest)) {
        terms = {AsText(left), AsText(ReadAbove(Comparison, rest))};
    } else if (Take(u"BETWEEN", rest)) {
        terms.push_back(ReadAbove(Comparison, rest));
        if (!Take(u"AND", rest))
            throw Unreadable();
        terms.push_back(ReadAbove(Comparison, rest));
        Compare(u"BETWEEN", terms);
    } else if (!Take(u"IN", rest) || !m_text.IsSymbol(rest.begin, u"(")) {
        throw Unreadable();
    } else {
        const size_t open = std::exchange(rest.begin, m_text.Next(rest.begin));
        terms.push_back(HoldsQuery(open) ? ReadQuery(m_text.Inside(open), Place::List).term
                                         : ReadList(open, terms.front()));
    }
    return Placed({.type = Ado::Boolean, .form = Form::Condition}, {begin, rest.begin}, terms);
}

Term MeaningReader::ReadList(size_t open, Term& tested) {
    // The server runs out of resources on a very long list, but not on as many rows.
    constexpr size_t longestList = 2000;
    const TokenRange list = m_text.Inside(open);
    Terms terms{tested};
    for (const TokenRange item : m_text.SplitAtCommas(list))
        terms.push_back(Read(item));
    Compare(u"IN", terms);
    tested = terms.front();
    terms.erase(terms.begin());
    if (terms.size() <= longestList)
        return Placed({}, list, terms);
    QStringList rows;
    for (const Term& item : terms)
        rows << u'(' + item.sql + u')';
    return Placed({u"SELECT Item FROM (VALUES %1) AS Items(Item)"_s.arg(rows.join(u", "))}, list);
}

Term MeaningReader::ReadOperand(TokenRange& rest) {
    const size_t begin = rest.begin;
    if (m_text.IsSymbol(begin, u"(") || m_text.IsWord(begin, u"EXISTS"))
        return ReadGroup(rest);
    if (m_text.IsWord(begin, u"CASE"))
        return ReadCase(rest);
    if (Take(u"NOT", rest)) {
        const Term negated = AsCondition(ReadAbove(Negation, rest));
        return Placed({.type = Ado::Boolean, .form = Form::Condition}, {begin, rest.begin},
                      {negated});
    }
    if (m_text.IsAnySymbol(begin, {u"-", u"+"})) {
        ++rest.begin;
        const Term number = AsNumber(ReadAbove(Sign, rest));
        Term result{.type = number.type, .form = Form::Operation};
        // The number that stands for yes brings a sign along.
        if (number.sql.startsWith(u"-CONVERT(") && m_text.IsSymbol(begin, u"-"))
            result.sql = number.sql.sliced(1);
        if (Values::HasValue(number.constant))
            result.constant = number.constant.toDouble() * (m_text.IsSymbol(begin, u"-") ? -1 : 1);
        return Placed(result, {begin, rest.begin}, {number});
    }
    const size_t literal = begin + (m_text.IsWord(begin, u"N") && m_text.Is(begin + 1, Kind::Text));
    if (m_text[literal].IsLiteral())
        return Placed(LiteralAt(m_text, literal), {begin, rest.begin = literal + 1});
    if (!m_text[begin].IsName() || m_text.IsWord(begin, u"SELECT"))
        throw Unreadable();
    size_t last = begin;
    while (m_text.IsSymbol(last + 1, u".") && m_text[last + 2].IsName())
        last += 2;
    if (m_text.IsSymbol(last + 1, u"("))
        return ReadCall(last, rest);
    return ReadWord({begin, rest.begin = last + 1});
}

Term MeaningReader::ReadGroup(TokenRange& rest) {
    const size_t begin = rest.begin;
    const bool exists = Take(u"EXISTS", rest);
    const size_t open = std::exchange(rest.begin, m_text.Next(rest.begin));
    const TokenRange inside = m_text.Inside(open);
    if (inside.IsEmpty())
        throw Unreadable();
    const Term inner = HoldsQuery(open)
                           ? ReadQuery(inside, exists ? Place::List : Place::Value).term
                           : Read(inside);
    Term group{.type = inner.type, .form = inner.form, .constant = inner.constant};
    if (exists)
        group = {.type = Ado::Boolean, .form = Form::Condition};
    else if (group.form == Form::Operation)
        group.form = Form::Operand;
    return Placed(group, {begin, rest.begin}, {inner});
}

Term MeaningReader::ReadCase(TokenRange& rest) {
    const size_t begin = rest.begin++;
    Terms tests;
    Terms answers;
    const bool hasSubject = !m_text.IsWord(rest.begin, u"WHEN");
    if (hasSubject)
        tests.push_back(ReadAbove(None, rest));
    while (Take(u"WHEN", rest)) {
        const Term test = ReadAbove(None, rest);
        tests.push_back(hasSubject ? test : AsCondition(test));
        if (!Take(u"THEN", rest))
            throw Unreadable();
        answers.push_back(ReadAbove(None, rest));
    }
    if (Take(u"ELSE", rest))
        answers.push_back(ReadAbove(None, rest));
    if (!Take(u"END", rest))
        throw Unreadable();
    std::vector<Term*> alternatives;
    for (Term& answer : answers)
        alternatives.push_back(&answer);
    const int type = Unify(alternatives);
    tests.insert(tests.end(), answers.begin(), answers.end());
    return Placed({.type = type}, {begin, rest.begin}, tests);
}

Term MeaningReader::ReadCall(size_t name, TokenRange& rest) {
    const TokenRange call{rest.begin, m_text.Next(name + 1)};
    rest.begin = call.end;
    if (call.end == name + 2)
        throw Unreadable();
    const TokenRange inside = m_text.Inside(name + 1);
    QString function = m_text.Written({call.begin, name + 1}).toUpper();
    function.remove(u'$');
    if (function == u"CAST" || function == u"TRY_CAST") {
        const size_t as = m_text.Find(inside, u"AS");
        const int type = as + 1 < inside.end ? TypeNamed(m_text.Value(as + 1)) : Ado::Unknown;
        return Placed({.type = type}, call, {AsValue(Read({inside.begin, as}))});
    }
    Terms arguments;
    for (const TokenRange argument : m_text.SplitAtCommas(inside)) {
        const bool isKeyword = arguments.empty() && BeginsWithKeyword(function) &&
                               m_text.Is(argument.begin, Kind::Word);
        arguments.push_back(isKeyword ? Placed({.form = Form::Unread}, argument) : Read(argument));
    }
    const Term result = CallFunction(function, arguments);
    // Left$ is Left.
    arguments.push_back(
        {.sql = m_text.Written({name, name + 1}).remove(u'$'), .range = {name, name + 1}});
    return Placed(result, call, arguments);
}

Term MeaningReader::ReadWord(TokenRange name) {
    const size_t word = name.begin;
    const bool isAlone = name.end == word + 1;
    if (isAlone && m_text.IsWord(word, u"NULL"))
        return Placed({.constant = Values::Null()}, name);
    if (isAlone && m_text.IsAnyWord(word, {u"TRUE", u"FALSE"}))
        return Placed({.type = Ado::Boolean, .constant = m_text.IsWord(word, u"TRUE")}, name);
    if (const std::optional<Term> found = FindName(name))
        return Placed(*found, name);
    if (isAlone && m_text.IsAnyWord(word, {u"NOW", u"CURRENT_TIMESTAMP"}))
        return Placed({.type = Ado::Date}, name);
    if (isAlone && m_text.IsAnyWord(word, {u"YES", u"NO"})) {
        const bool isYes = m_text.IsWord(word, u"YES");
        return Placed({isYes ? u"True"_s : u"False"_s, Ado::Boolean, Form::Operand, isYes}, name);
    }
    Terms none;
    const bool isClock = isAlone && m_text.IsAnyWord(word, {u"DATE", u"TIME"});
    return Placed(isClock ? CallFunction(m_text.Value(word).toUpper(), none) : Term(), name);
}

/// As in a file, a field goes before an alias, and of several fields the one that is shown first.
/// The server, and the translation, must be told so by a qualifier.
std::optional<Term> MeaningReader::FindName(TokenRange name) const {
    const size_t last = name.end - 1;
    // A result calls its second column of one name "table.field".
    const QString dotted = last == name.begin ? m_text.Value(last).section(u'.', 0, -2) : QString();
    const QString qualifier = last > name.begin ? m_text.Value(last - 2) : dotted;
    const QString field = m_text.Value(last).sliced(dotted.isEmpty() ? 0 : dotted.size() + 1);
    const auto hasField = [&](const RowShape& source) {
        return (qualifier.isEmpty() || Values::SameText(qualifier, source.name)) &&
               source.Find(field, m_typeOf);
    };
    for (auto scope = m_scopes.rbegin(); scope != m_scopes.rend(); ++scope) {
        const auto alias = std::ranges::find_if(scope->aliases, [&](const auto& each) {
            return qualifier.isEmpty() && Values::SameText(each.first, field);
        });
        const bool isAlias = alias != scope->aliases.end();
        const auto owners = std::ranges::count_if(scope->sources, hasField);
        if (owners == 0 && isAlias)
            return Term{alias->second.Enclosed(), alias->second.type};
        if (owners == 0)
            continue;
        const RowShape* shown = owners > 1 ? FindShownSource(*scope, field) : nullptr;
        const RowShape& source = shown ? *shown : *std::ranges::find_if(scope->sources, hasField);
        Term found{.type = *source.Find(field, m_typeOf)};
        if (isAlias || owners > 1 || !dotted.isEmpty())
            found.sql = QuoteName(source.name) + u'.' + QuoteName(field);
        else if (IsReservedOnServer(last))
            found.sql = Spliced(name, {{.sql = QuoteName(field), .range = {last, name.end}}});
        return found;
    }
    return {};
}

/// Returns the source of the first item "source.field" or "source.*" that shows the field.
const RowShape* MeaningReader::FindShownSource(const NameScope& scope, const QString& field) const {
    for (const auto [begin, end] : m_text.SplitAtCommas(scope.items)) {
        if (end != begin + 3 || !(m_text.IsSymbol(end - 1, u"*") || m_text.IsName(end - 1, field)))
            continue;
        for (const RowShape& source : scope.sources) {
            if (m_text.IsName(begin, source.name) && source.Find(field, m_typeOf))
                return &source;
        }
    }
    return nullptr;
}

bool MeaningReader::Take(QStringView word, TokenRange& rest) const {
    const bool isThere = rest.begin < rest.end && m_text.IsWord(rest.begin, word);
    rest.begin += isThere;
    return isThere;
}

Term MeaningReader::Placed(Term result, TokenRange range, const Terms& operands) const {
    result.range = range;
    if (result.sql.isEmpty())
        result.sql = Spliced(range, operands);
    return result;
}

}  // namespace ServerRules
