#pragma once

#include "data/jet/syntax.h"
#include "data/jet/tokenreader.h"

namespace Jet {

/// Parses expressions and SELECTs, each of which can contain the other.
class QueryParser : public TokenReader {
public:
    using TokenReader::TokenReader;

    Expression ReadExpression();
    /// Reads one value with its sign. No operator may follow.
    Expression ReadValue();
    Query ReadQuery();

    /// Reads "[a].[b]" as one name that contains a point, and never as a table of another database.
    QString ReadTableName();
    /// Reads an alias with or without AS. Returns an empty text when there is none.
    QString ReadAlias();
    bool AtJoin() const;

private:
    /// An expression that is being built. The height of its tree is counted whenever a part is
    /// added, since chains like a - b - c make the tree higher without any recursion of the parser.
    struct Branch {
        Expression expression;
        int height = 0;

        explicit Branch(Expression::Kind kind) { expression.kind = kind; }
        explicit Branch(Operator op) : Branch(Expression::Kind::Operation) { expression.op = op; }
        void Take(Branch part);
        void TakeQuery(Branch subselect);
    };
    class Nesting;

    /// Reads an expression up to the next operator whose precedence is not higher than `above`.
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

    /// Returns whether a name comes next, and not a word such as FROM that continues the statement.
    bool AtName() const;
    bool AtUnionOrOrder() const { return AtWord(u"UNION") || AtWords(u"ORDER", u"BY"); }
    void Raise(int height);

    int m_depth = 0;   ///< the depth of the parser's recursion
    int m_height = 0;  ///< the greatest height in the query that is being read
};

}  // namespace Jet
