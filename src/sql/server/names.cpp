#include "sql/server/rules.h"
#include "sql/text/clauses.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = Jet::Token::Kind;

namespace ServerRules {
namespace {

/// Returns all that belongs to the SELECT at `select`: up to a UNION or the ")" that closes it.
TokenRange ScopeOf(const Draft& draft, size_t select) {
    size_t end = select + 1;
    while (!draft.Is(end, Kind::End) && !draft.IsSymbol(end, u")") &&
           !draft.IsKeyword(end, u"UNION"))
        end = draft.Next(end);
    return {select + 1, end};
}

std::vector<TokenRange> ItemsOf(const Draft& draft, size_t select) {
    const TokenRange scope = ScopeOf(draft, select);
    return draft.SplitAtCommas({scope.begin, draft.Find(scope, u"FROM")});
}

/// Returns the expression, in parentheses when it has an operator that a neighbour could outrank.
QString AsOperand(const Draft& draft, TokenRange expression) {
    for (size_t i = expression.begin; i < expression.end; i = draft.Next(i)) {
        if ((draft.Is(i, Kind::Symbol) && !draft.IsAnySymbol(i, {u"(", u"."})) ||
            draft.IsAnyWord(i, {u"MOD", u"AND", u"OR"}))
            return u"(%1)"_s.arg(draft.Written(expression));
    }
    return draft.Written(expression);
}

/// Tests for the alias as a value: not as a qualified field, a table, a function or a new alias.
bool IsUseOf(const Draft& draft, size_t index, const QString& alias) {
    return draft.IsName(index, alias) && draft.NameAt(index).end == index + 1 &&
           !draft.IsAnyWord(index - 1, {u"AS", u"FROM", u"JOIN"}) &&
           !(draft.IsWord(index - 2, u"CONVERT") && draft.IsSymbol(index - 1, u"(")) &&
           !(draft.IsWord(index, u"ORDER") && draft.IsWord(index + 1, u"BY")) &&
           !(draft.IsWord(index, u"GROUP") && draft.IsWord(index + 1, u"BY"));
}

/// Tests for a name that is a whole item of ORDER BY.
bool IsSortKey(const Draft& draft, size_t index, TokenRange scope) {
    const size_t order = draft.Find(scope, u"ORDER");
    if (order + 2 > index)
        return false;
    return std::ranges::any_of(draft.SplitAtCommas({order + 2, scope.end}), [&](TokenRange key) {
        return key.begin == index &&
               (key.end == index + 1 || draft.IsAnyWord(index + 1, {u"ASC", u"DESC"}));
    });
}

void ExpandAlias(Draft& draft, size_t select, TokenRange item) {
    if (item.end - item.begin < 3 || !draft.IsWord(item.end - 2, u"AS") ||
        !draft[item.end - 1].IsName())
        return;
    const QString alias = draft.Value(item.end - 1);
    const TokenRange expression{item.begin, item.end - 2};
    if (alias.size() <= 2)
        return;
    // After "Sum(Price) AS Price" or "Sum(t.Price) AS Price" the name still means the field.
    for (size_t i = expression.begin; i < expression.end; ++i) {
        if (IsUseOf(draft, i, alias) || (draft.IsName(i, alias) && draft.IsSymbol(i - 1, u".")))
            return;
    }
    const TokenRange scope = ScopeOf(draft, select);
    Edits edits;
    for (size_t i = item.end; i < scope.end; ++i) {
        // In a sub-select a field of its own table comes first. As a sort key the server takes the
        // alias itself, and would take a constant in its place for the number of a column.
        if (draft.IsSubselect(i) &&
            draft.HasField(GetSqlSourceTable(draft.Written(draft.Inside(i))), alias))
            i = draft.Next(i) - 1;
        else if (IsUseOf(draft, i, alias) && !IsSortKey(draft, i, scope))
            edits.push_back({{i, i + 1}, AsOperand(draft, expression)});
    }
    draft.Apply(edits);
}

}  // namespace

void ExpandAliasReferences(Draft& draft) {
    // Each expansion changes only what follows its item, so the indexes up to there stay valid.
    for (size_t select = 0; select < draft.Size(); ++select) {
        if (!draft.IsWord(select, u"SELECT"))
            continue;
        const size_t count = ItemsOf(draft, select).size();
        for (size_t item = 1; item < count; ++item) {
            if (const auto items = ItemsOf(draft, select); item < items.size())
                ExpandAlias(draft, select, items[item]);
        }
    }
}

void BracketReservedNames(Draft& draft) {
    static constexpr QStringView reserved[] = {u"Date",   u"Time",  u"DateTime", u"Type", u"Count",
                                               u"Number", u"Order", u"Yes",      u"No"};
    Edits edits;
    for (size_t i = 1; i < draft.Size(); ++i) {
        // In the definition of a table, DATETIME behind a name is that field's type.
        if (draft.IsWord(1, u"TABLE") && draft[i - 1].IsName())
            continue;
        const bool isField = draft.IsSymbol(i - 1, u".")
                                 ? !draft.IsSymbol(i + 1, u"(")
                                 : !draft.IsAttached(i) && draft.IsSymbol(i + 1, u",");
        for (const QStringView word : reserved) {
            if (isField && draft.IsWord(i, word))
                edits.push_back({{i, i + 1}, u"[%1]"_s.arg(word)});
        }
    }
    draft.Apply(edits);
}

void WriteDots(Draft& draft) {
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i)
        if (draft.IsSymbol(i, u".") && draft.Written({i, i + 1}) != u".")
            edits.push_back({{i, i + 1}, u"."_s});
    draft.Apply(edits);
}

void DropDoubledStar(Draft& draft) {
    bool hasOwnStar = false;
    Edits edits;
    for (const TokenRange item : draft.SplitAtCommas(FindClauses(draft).select)) {
        const size_t last = item.end - 1;
        if (!draft.IsSymbol(last, u"*"))
            continue;
        if (draft.IsSymbol(last - 1, u"."))
            hasOwnStar |= draft.IsName(last - 2, GetSqlSourceTable(draft.Sql()));
        else if (hasOwnStar && item.begin == last)
            edits.push_back({{last - 1, item.end}, {}});
    }
    draft.Apply(edits);
}

void TidyBlanksBeforeAs(Draft& draft) {
    Edits edits;
    for (size_t i = 1; i < draft.Size(); ++i) {
        const QStringView gap =
            QStringView(draft.Sql()).first(draft[i].start).sliced(draft.EndOf(i - 1));
        if (gap.size() > 1 && gap.count(u' ') == gap.size() && draft.Written({i, i + 1}) == u"AS")
            edits.push_back({{i - 1, i + 1}, draft.Written({i - 1, i}) + u" AS"_s});
    }
    draft.Apply(edits);
}

}  // namespace ServerRules
