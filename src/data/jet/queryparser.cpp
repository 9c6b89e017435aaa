/*
 * Parses queries and expressions by recursive descent, looking a few tokens ahead to decide
 * whether a word is a keyword or a name. Expressions climb by precedence in ReadOperation, and
 * queries and sources call back into them for conditions and subselects. Two counters enforce the
 * same limit: m_depth is the current recursion of the parser, while the height of a Branch and
 * m_height measure the resulting tree, which loops can make deep without any recursion. A Branch
 * carries its height until ReadExpression or ToSubselect hands it on.
 */
#include "data/jet/queryparser.h"

#include "data/dberror.h"

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace Jet {
namespace {

/// The maximum depth of recursion, for this parser and for code that processes its result. Real
/// statements are far below it, and the stack is large enough for it even with sanitizers.
constexpr int deepest = 250;

// Lies below the level of every operator, so that ReadOperation(loosest) takes them all. With 0,
// an operator whose enum value is 0 would be left out.
constexpr int loosest = -1;

/// Returns the precedence of an operator. Operators of the same precedence are read from left to
/// right.
constexpr int LevelOf(Operator op) {
    // The order of the enum is the precedence, so moving an enumerator changes how expressions are
    // grouped. The comparisons from Equal to Like share one level, as do Add with Subtract and
    // Multiply with Divide.
    if (op >= Operator::Equal && op <= Operator::Like)
        return int(Operator::Equal);
    if (op == Operator::Subtract)
        return int(Operator::Add);
    return int(op == Operator::Divide ? Operator::Multiply : op);
}

struct OperatorRow {
    QStringView sign;
    Operator op;
};

// Symbols and words share this table because ReadOperation tests a token for both. LIKE is here
// only in its plain form: NOT LIKE, IS, IN and BETWEEN are read by ReadTest.
constexpr OperatorRow binaryOperators[] = {
    {u"=", Operator::Equal},
    {u"AND", Operator::And},
    {u"OR", Operator::Or},
    {u"<>", Operator::NotEqual},
    {u"<", Operator::Less},
    {u">", Operator::Greater},
    {u"<=", Operator::LessOrEqual},
    {u">=", Operator::GreaterOrEqual},
    {u"LIKE", Operator::Like},
    {u"&", Operator::Concat},
    {u"+", Operator::Add},
    {u"-", Operator::Subtract},
    {u"*", Operator::Multiply},
    {u"/", Operator::Divide},
    {u"\\", Operator::IntegerDivide},
    {u"MOD", Operator::Mod},
    {u"^", Operator::Power},
    {u"XOR", Operator::Xor},
    {u"EQV", Operator::Eqv},
    {u"IMP", Operator::Imp},
};

/// These words can't be names without brackets. Otherwise a missing word before them would not be
/// noticed.
constexpr QStringView reserved[] = {
    u"SELECT", u"DISTINCT", u"DISTINCTROW", u"FROM", u"INTO", u"WHERE", u"HAVING", u"UNION",
    u"INNER",  u"JOIN",     u"ON",          u"AS",   u"SET",  u"NOT",   u"AND",    u"OR",
    u"XOR",    u"EQV",      u"IMP",         u"MOD",  u"LIKE", u"IN",    u"IS",     u"BETWEEN",
};

// Tells whether the next operand can be added to the existing node instead of nesting it. "a AND b
// AND c" becomes one node with three arguments, so a long chain of conditions doesn't grow in
// height. "a - b - c" nests, one level for each operator.
bool JoinsRun(const Expression& left, Operator op) {
    const bool runs =
        op == Operator::And || op == Operator::Or || op == Operator::Concat || op == Operator::Add;
    return runs && left.kind == Expression::Kind::Operation && left.op == op;
}

}  // namespace

class QueryParser::Nesting {
public:
    // The depth goes down again when the object leaves its scope, also when an exception passes.
    // Level 250 is still allowed, and level 251 throws.
    explicit Nesting(QueryParser& parser) : m_depth(parser.m_depth) {
        if (++m_depth > deepest)
            throw DbError::TooComplex();
    }
    ~Nesting() { --m_depth; }

private:
    int& m_depth;
};

// A node is one higher than its highest part: after parts of heights 2 and 4, it is at least 5.
// The check comes before the part is attached, so no tree above the limit is ever built.
void QueryParser::Branch::Take(Branch part) {
    height = std::max(height, part.height + 1);
    if (height > deepest)
        throw DbError::TooComplex();
    expression.arguments.push_back(std::move(part.expression));
}

// Adds no level, unlike Take, because the query moves into this expression itself instead of
// hanging below it. ToSubselect has already counted the level of the query.
void QueryParser::Branch::TakeQuery(Branch subselect) {
    height = std::max(height, subselect.height);
    expression.query = std::move(subselect.expression.query);
}

void QueryParser::Raise(int height) {
    m_height = std::max(m_height, height);
    if (m_height > deepest)
        throw DbError::TooComplex();
}

// The height would be lost with the Branch, so it is recorded in m_height for the query around
// this expression.
Expression QueryParser::ReadExpression() {
    Branch whole = ReadOperation(loosest);
    Raise(whole.height);
    return std::move(whole.expression);
}

// Takes an operand without any operator of the level of Power or below: of "2 ^ 3" it reads 2 and
// leaves "^ 3".
Expression QueryParser::ReadValue() {
    return ReadOperation(LevelOf(Operator::Power)).expression;
}

// Reads an operand and then all operators that bind more strongly than the given level. The right
// side is read with the operator's own level, so it stops at an equal one: "10 - 4 - 3" becomes
// (10 - 4) - 3 = 3 and not 10 - (4 - 3) = 9.
QueryParser::Branch QueryParser::ReadOperation(int above) {
    const Nesting nesting(*this);
    Branch left = ReadOperand();
    while (true) {
        // Tests such as IS NULL have the level of comparisons, so the right side of a comparison
        // or of a stronger operator must leave them to its caller. After a test, the loop goes on,
        // as operators may follow it.
        if (above < LevelOf(Operator::Equal) && AtTest()) {
            left = ReadTest(std::move(left));
            continue;
        }
        const Token& token = Ahead();
        const auto* row = std::ranges::find_if(binaryOperators, [&](const OperatorRow& each) {
            return m_tokens.IsSymbol(token, each.sign) || m_tokens.IsWord(token, each.sign);
        });
        if (row == std::end(binaryOperators) || LevelOf(row->op) <= above)
            return left;
        Skip();
        // Without a run to extend, the left side becomes the first argument of a new node. In both
        // cases, the right side is appended below.
        if (!JoinsRun(left.expression, row->op)) {
            Branch operation(row->op);
            operation.Take(std::move(left));
            left = std::move(operation);
        }
        left.Take(ReadOperation(LevelOf(row->op)));
    }
}

QueryParser::Branch QueryParser::ReadOperand() {
    // A plus before an operand changes nothing and leaves no node.
    while (TakeSymbol(u"+")) {
    }
    if (Ahead().IsLiteral())
        return ReadLiteral();
    // A name in brackets is only ever a column here, so [Date] doesn't reach the words with a
    // special meaning in ReadWord.
    if (Ahead().kind == Token::Kind::Bracketed)
        return ReadColumn();
    if (TakeSymbol(u"-"))
        return ReadPrefixed(Operator::Minus);
    if (TakeWord(u"NOT"))
        return ReadPrefixed(Operator::Not);
    // Brackets leave no node of their own; the shape of the tree keeps the grouping.
    if (TakeSymbol(u"(")) {
        Branch inside = ReadInsideBrackets();
        ExpectSymbol(u")");
        return inside;
    }
    if (Ahead().kind != Token::Kind::Word)
        Fail(u"выражение"_s);
    return ReadWord();
}

// Operators that bind more strongly than the prefix become part of its operand. Those of its own
// level or weaker end it and are left to the caller.
QueryParser::Branch QueryParser::ReadPrefixed(Operator op) {
    Branch operation(op);
    operation.Take(ReadOperation(LevelOf(op)));
    return operation;
}

QueryParser::Branch QueryParser::ReadLiteral() {
    Branch literal(Expression::Kind::Literal);
    // Both values must be copied before Skip, after which Ahead() is the next token.
    literal.expression.literal = Ahead().literal;
    literal.expression.value = m_tokens.LiteralValue(Ahead());
    Skip();
    return literal;
}

QueryParser::Branch QueryParser::ReadWord() {
    // The order of these checks decides what a word means. A point makes it a table's name, even
    // for Date or Exists. A bracket makes it a function, so only words without either can be
    // constants or columns.
    if (AtSymbol(u".", 1))
        return ReadColumn();
    if (AtWord(u"EXISTS") && AtSymbol(u"(", 1))
        return ReadExists();
    if (!AtName())
        Fail(u"выражение"_s);
    if (AtSymbol(u"(", 1))
        return ReadFunction();
    if (TakeWord(u"@@IDENTITY"))
        return Branch(Expression::Kind::Identity);

    Branch literal(Expression::Kind::Literal);
    if (TakeWord(u"NULL")) {
        // This gives a valid QVariant that holds null, which differs from the invalid one of a
        // default constructor.
        literal.expression.value = QVariant::fromValue(nullptr);
        return literal;
    }
    if (AtWord(u"TRUE") || AtWord(u"FALSE")) {
        literal.expression.value = AtWord(u"TRUE");
        Skip();
        return literal;
    }
    // Without brackets, these words can also be names of fields. The flag keeps "Date" distinct
    // from "Date()", which ReadFunction reads and leaves unmarked.
    if (AtWord(u"NOW") || AtWord(u"DATE") || AtWord(u"TIME") || AtWord(u"YES") || AtWord(u"NO")) {
        Branch function(Expression::Kind::Function);
        function.expression.bare = true;
        function.expression.name = TakeValue().toUpper();
        return function;
    }
    return ReadColumn();
}

QueryParser::Branch QueryParser::ReadColumn() {
    Branch column(Expression::Kind::Column);
    column.expression.name = TakeValue();
    if (TakeSymbol(u".")) {
        // The first name turns out to belong to the table only when a point follows, so it is
        // moved over then.
        column.expression.qualifier = std::move(column.expression.name);
        column.expression.name = ExpectName(u"имя поля"_s);
    }
    return column;
}

QueryParser::Branch QueryParser::ReadFunction() {
    Branch function(Expression::Kind::Function);
    QString& name = function.expression.name;
    name = TakeValue().toUpper();
    if (name.endsWith(u'$'))  // Left$ is the same as Left
        name.chop(1);
    ExpectSymbol(u"(");
    // The name is tested first so that the star is consumed for COUNT only. In other functions it
    // fails as a missing operand.
    if (name == u"COUNT" && TakeSymbol(u"*")) {
        function.Take(Branch(Expression::Kind::Star));
    } else if (!AtSymbol(u")")) {
        do
            function.Take(ReadOperation(loosest));
        while (TakeSymbol(u","));
    }
    ExpectSymbol(u")");
    return function;
}

QueryParser::Branch QueryParser::ReadExists() {
    // ReadWord has already seen EXISTS and the bracket. Further brackets around the SELECT are
    // accepted, because they leave no node.
    Skip(2);
    Branch query = ReadInsideBrackets();
    if (query.expression.kind != Expression::Kind::Subselect)
        Refuse(u"EXISTS без SELECT"_s);
    ExpectSymbol(u")");
    query.expression.kind = Expression::Kind::Exists;
    return query;
}

bool QueryParser::AtTest() const {
    // Serves as a flag and as an offset: with NOT ahead, the word to test is at position 1,
    // otherwise at 0.
    const size_t negated = AtWord(u"NOT");
    return AtWord(u"IN", negated) || AtWord(u"BETWEEN", negated) ||
           (negated ? AtWord(u"LIKE", 1) : AtWord(u"IS"));
}

// Expects AtTest to have been true, so after an optional NOT only the words it accepts can follow.
// The left side always becomes the first argument.
QueryParser::Branch QueryParser::ReadTest(Branch left) {
    const int level = LevelOf(Operator::Equal);
    if (TakeWord(u"IS")) {
        Branch test(Expression::Kind::IsNull);
        test.expression.negated = TakeWord(u"NOT");
        test.Take(std::move(left));
        ExpectWord(u"NULL");
        return test;
    }
    const bool negated = TakeWord(u"NOT");
    if (TakeWord(u"LIKE")) {
        Branch like(Operator::Like);
        like.Take(std::move(left));
        like.Take(ReadOperation(level));
        // A negated LIKE is expressed as Not around Like, while the other tests carry a flag.
        Branch opposite(Operator::Not);
        opposite.Take(std::move(like));
        return opposite;
    }
    Branch test(AtWord(u"IN") ? Expression::Kind::InList : Expression::Kind::Between);
    Skip();
    test.expression.negated = negated;
    test.Take(std::move(left));
    if (test.expression.kind == Expression::Kind::InList) {
        ReadList(test);
    } else {
        // Reading at the level of comparisons stops before AND, so in "x BETWEEN 1 AND 5 AND y"
        // the first AND separates the bounds and the second is left for the caller.
        test.Take(ReadOperation(level));
        ExpectWord(u"AND");
        test.Take(ReadOperation(level));
    }
    return test;
}

void QueryParser::ReadList(Branch& test) {
    ExpectSymbol(u"(");
    Branch first = ReadInsideBrackets();
    // A query alone in the brackets supplies the whole list. In "IN ((SELECT a FROM t), 2)", a
    // comma follows instead of the bracket, so the query is just one value among others.
    if (first.expression.kind == Expression::Kind::Subselect && AtSymbol(u")")) {
        test.expression.kind = Expression::Kind::InQuery;
        test.TakeQuery(std::move(first));
    } else {
        test.Take(std::move(first));
        while (TakeSymbol(u","))
            test.Take(ReadOperation(loosest));
    }
    ExpectSymbol(u")");
}

QueryParser::Branch QueryParser::ReadInsideBrackets() {
    Branch inside = AtWord(u"SELECT") ? ReadSubselect() : ReadOperation(loosest);
    // In ((SELECT ..) UNION SELECT ..), only this point shows that the brackets contain a query.
    if (inside.expression.kind == Expression::Kind::Subselect && AtUnionOrOrder())
        return ContinueSubselect(std::move(inside));
    return inside;
}

QueryParser::Branch QueryParser::ReadSubselect() {
    // While a subselect is read, m_height belongs to it alone. The outer height is kept aside, and
    // ToSubselect restores it.
    const int outerHeight = std::exchange(m_height, 0);
    return ToSubselect(ReadQuery(), outerHeight);
}

QueryParser::Branch QueryParser::ContinueSubselect(Branch first) {
    // The first query is already part of the result, so counting starts from its height and not
    // from 0.
    const int outerHeight = std::exchange(m_height, first.height);
    return ToSubselect(ContinueQuery(ToMember(std::move(*first.expression.query))), outerHeight);
}

QueryParser::Branch QueryParser::ToSubselect(Query query, int outerHeight) {
    Branch value(Expression::Kind::Subselect);
    value.expression.query = std::make_shared<Query>(std::move(query));
    // With an inner height of 4 and an outer one of 7, the value gets height 5 and m_height is 7
    // again.
    value.height = std::exchange(m_height, outerHeight) + 1;
    return value;
}

Query QueryParser::ReadQuery() {
    // Queries in brackets call each other without passing through ReadOperation, so they need
    // their own count of the recursion.
    const Nesting nesting(*this);
    if (!AtSymbol(u"("))
        return ContinueQuery(ReadSelect());
    Query first = ReadQueryInBrackets();
    // Brackets around a whole query add no layer. Only when UNION or ORDER BY follows does the
    // query become a member of a larger one.
    return AtUnionOrOrder() ? ContinueQuery(ToMember(std::move(first))) : first;
}

Query QueryParser::ReadQueryInBrackets() {
    ExpectSymbol(u"(");
    Query query = ReadQuery();
    ExpectSymbol(u")");
    return query;
}

// unionAll has one entry fewer than selects, and entry i stands between selects i and i + 1: "A
// UNION ALL B UNION C" gives true, false. ReadSelect leaves ORDER BY unread, so it applies to the
// whole UNION.
Query QueryParser::ContinueQuery(Select first) {
    Query query;
    query.selects.push_back(std::move(first));
    while (TakeWord(u"UNION")) {
        query.unionAll.push_back(TakeWord(u"ALL"));
        query.selects.push_back(AtSymbol(u"(") ? ToMember(ReadQueryInBrackets()) : ReadSelect());
    }
    if (TakeWords(u"ORDER", u"BY")) {
        do
            query.orderBy.push_back(ReadSortItem());
        while (TakeSymbol(u","));
    }
    return query;
}

/// Turns a query in brackets into a part of a UNION, so that it keeps its own order, TOP and UNION.
Select QueryParser::ToMember(Query query) {
    // A single SELECT without order or TOP means the same without its brackets. Anything else is
    // wrapped as SELECT * FROM (query), which costs one level of height.
    if (query.selects.size() == 1 && query.orderBy.empty() && !query.selects[0].top)
        return std::move(query.selects[0]);
    Raise(m_height + 1);
    Select all;
    all.items.resize(1);
    all.items[0].expression.kind = Expression::Kind::Star;
    all.from.emplace();
    all.from->kind = Source::Kind::Subselect;
    all.from->query = std::make_shared<Query>(std::move(query));
    return all;
}

Select QueryParser::ReadSelect() {
    ExpectWord(u"SELECT");
    Select select;
    select.distinct = TakeWord(u"DISTINCT");
    if (!select.distinct && !TakeWord(u"DISTINCTROW"))
        TakeWord(u"ALL");
    // TOP is a keyword only before a whole number; otherwise it is read as the name of a column.
    if (AtWord(u"TOP") && Ahead(1).kind == Token::Kind::Whole) {
        select.top = m_tokens.LiteralValue(Ahead(1)).toInt();
        Skip(2);
        // PERCENT can also be the name of the first column, which it is if FROM, AS, "," or "."
        // follows.
        if (AtWord(u"PERCENT") && !AtWord(u"FROM", 1) && !AtWord(u"AS", 1) && !AtSymbol(u",", 1) &&
            !AtSymbol(u".", 1))
            Refuse(u"TOP n PERCENT"_s);
    }
    do
        select.items.push_back(ReadItem());
    while (TakeSymbol(u","));
    // INTO is reserved, so it can't have been taken as the alias of the last column and is still
    // ahead here.
    if (AtWord(u"INTO"))
        Refuse(u"SELECT … INTO"_s);
    if (TakeWord(u"FROM"))
        select.from = ReadSources();
    if (TakeWord(u"WHERE"))
        select.where = ReadExpression();
    if (TakeWords(u"GROUP", u"BY")) {
        do
            select.groupBy.push_back(ReadExpression());
        while (TakeSymbol(u","));
    }
    if (TakeWord(u"HAVING"))
        select.having = ReadExpression();
    return select;
}

SelectItem QueryParser::ReadItem() {
    SelectItem item;
    if (TakeSymbol(u"*")) {
        item.expression.kind = Expression::Kind::Star;
    } else if (Ahead().IsName() && AtSymbol(u".", 1) && AtSymbol(u"*", 2)) {
        item.expression.kind = Expression::Kind::Star;
        item.expression.qualifier = TakeValue();
        Skip(2);
    } else {
        item.expression = ReadExpression();
        item.alias = ReadAlias();
    }
    return item;
}

SortItem QueryParser::ReadSortItem() {
    SortItem item;
    item.expression = ReadExpression();
    item.descending = TakeWord(u"DESC");
    if (!item.descending)
        TakeWord(u"ASC");
    return item;
}

// Joins bind more strongly than commas: "a, b INNER JOIN c ON .." pairs a with the join of b and
// c.
Source QueryParser::ReadSources() {
    Source left = ReadJoins();
    while (TakeSymbol(u","))
        left = Join(Source::Join::Comma, std::move(left), ReadJoins());
    return left;
}

Source QueryParser::ReadJoins() {
    Source left = ReadSource();
    while (const auto kind = TakeJoin()) {
        left = Join(*kind, std::move(left), ReadSource());
        ExpectWord(u"ON");
        // The condition belongs to the join just built, so it can be set only after left has been
        // replaced.
        left.on = ReadExpression();
    }
    return left;
}

Source QueryParser::Join(Source::Join kind, Source left, Source right) {
    // Chains of joins grow in a loop without recursion, so each join has to be counted here for
    // the limit to apply.
    Raise(m_height + 1);
    Source join;
    join.kind = Source::Kind::Join;
    join.join = kind;
    join.sides.push_back(std::move(left));
    join.sides.push_back(std::move(right));
    return join;
}

bool QueryParser::AtJoin() const {
    if (AtWord(u"JOIN") || AtWord(u"INNER"))
        return true;
    // LEFT and RIGHT are also functions and possible names, so these words start a join only when
    // JOIN or OUTER JOIN follows.
    const bool outer = AtWord(u"LEFT") || AtWord(u"RIGHT") || AtWord(u"FULL");
    return outer && (AtWord(u"JOIN", 1) || (AtWord(u"OUTER", 1) && AtWord(u"JOIN", 2)));
}

std::optional<Source::Join> QueryParser::TakeJoin() {
    if (!AtJoin())
        return {};
    const Source::Join kind = AtWord(u"LEFT")    ? Source::Join::Left
                              : AtWord(u"RIGHT") ? Source::Join::Right
                              : AtWord(u"FULL")  ? Source::Join::Full
                                                 : Source::Join::Inner;
    if (!AtWord(u"JOIN"))
        Skip();
    TakeWord(u"OUTER");
    ExpectWord(u"JOIN");
    return kind;
}

Source QueryParser::ReadSource() {
    Source source;
    if (AtSymbol(u"("))
        source = ReadSourceInBrackets();
    else
        source.name = ReadTableName();
    // Joins in brackets take no alias, and an alias read inside the brackets, as in "(Orders AS
    // o)", is kept.
    if (source.kind != Source::Kind::Join && source.alias.isEmpty())
        source.alias = ReadAlias();
    return source;
}

Source QueryParser::ReadSourceInBrackets() {
    const Nesting nesting(*this);
    ExpectSymbol(u"(");
    Source source;
    if (AtWord(u"SELECT")) {
        source.kind = Source::Kind::Subselect;
        source.query = std::make_shared<Query>(ReadQuery());
        Raise(m_height + 1);
    } else {
        source = ReadSources();
        // In "((SELECT ..) UNION SELECT ..)", the inner brackets were read as a source of their
        // own, and only the UNION behind them shows that they begin a larger query. The alias
        // check keeps a named source from being continued.
        if (source.kind == Source::Kind::Subselect && source.alias.isEmpty() && AtUnionOrOrder())
            *source.query = ContinueQuery(ToMember(std::move(*source.query)));
    }
    ExpectSymbol(u")");
    return source;
}

QString QueryParser::ReadTableName() {
    if (!AtName())
        Fail(u"имя таблицы"_s);
    QString name = TakeValue();
    // All parts stay in one string, so "a.b" is returned as a single name with its point.
    while (TakeSymbol(u"."))
        name += u'.' + ExpectName(u"имя таблицы"_s);
    return name;
}

QString QueryParser::ReadAlias() {
    if (TakeWord(u"AS")) {
        // Behind AS, a quoted text is accepted too. Without AS, only AtName decides, so that a
        // following keyword such as WHERE isn't swallowed as an alias. No alias gives an empty
        // string.
        if (Ahead().kind != Token::Kind::Text && !Ahead().IsName())
            Fail(u"имя после AS"_s);
        return TakeValue();
    }
    return AtName() ? TakeValue() : QString();
}

bool QueryParser::AtName() const {
    const Token& token = Ahead();
    if (token.kind != Token::Kind::Word)
        return token.kind == Token::Kind::Bracketed;
    // ORDER and GROUP are refused only before BY, and LEFT or RIGHT only before a join, so they
    // still work as names elsewhere. The words in reserved never do without brackets.
    return !AtWords(u"ORDER", u"BY") && !AtWords(u"GROUP", u"BY") && !AtJoin() &&
           std::ranges::none_of(reserved,
                                [&](QStringView word) { return m_tokens.IsWord(token, word); });
}

}  // namespace Jet
