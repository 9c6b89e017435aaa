#pragma once

#include "data/jet/syntax.h"
#include "data/jet/tokenreader.h"

namespace Jet {

/// Reads expressions and SELECTs, which hold each other.
class QueryParser : public TokenReader {
public:
    using TokenReader::TokenReader;

    Expression ReadExpression();
    /// One value with its sign and no operator behind it.
    Expression ReadValue();
    Query ReadQuery();

    /// "[a].[b]" is one name with a point in it, never a table of another database.
    QString ReadTableName();
    /// With or without AS; empty when none stands here.
    QString ReadAlias();
    bool AtJoin() const;

private:
    /// An expression while it is built. Chains like a - b - c grow upwards without any recursion
    /// of the parser, so the height is counted where a part finds its place.
    struct Branch {
        Expression expression;
        int height = 0;

        explicit Branch(Expression::Kind kind) { expression.kind = kind; }
        explicit Branch(Operator op) : Branch(Expression::Kind::Operation) { expression.op = op; }
        void Take(Branch part);
        void TakeQuery(Branch subselect);
    };
    class Nesting;

    /// Reads on over all operators that bind tighter than `above`.
    Branch ReadOperation(int above);
    Branch ReadOperand();
    Branch ReadPrefixed(Operator op);
    Branch ReadLiteral();
    Branch ReadWord();
    Branch ReadColumn();
    Branch ReadFunction();
    Branch ReadExists();
    bool AtTest() const;
    Branch ReadTest(Branch left);
    void ReadList(Branch& test);
    Branch ReadInsideBrackets();
    Branch ReadSubselect();
    Branch ContinueSubselect(Branch first);
    Branch ToSubselect(Query query, int outerHeight);

    Select ReadSelect();
    SelectItem ReadItem();
    SortItem ReadSortItem();
    Query ReadQueryInBrackets();
    Query ContinueQuery(Select first);
    Select ToMember(Query query);

    Source ReadSources();
    Source ReadJoins();
    Source ReadSource();
    Source ReadSourceInBrackets();
    std::optional<Source::Join> TakeJoin();
    Source Join(Source::Join kind, Source left, Source right);

    /// A name that does not carry the statement on, as FROM or ORDER BY do.
    bool AtName() const;
    bool AtUnionOrOrder() const { return AtWord(u"UNION") || AtWords(u"ORDER", u"BY"); }
    void Raise(int height);

    int m_depth = 0;   ///< of the parser's own recursion
    int m_height = 0;  ///< no part of the query being read is higher
};

}  // namespace Jet
