#include "sql/server/rules.h"
#include "sql/text/sqlname.h"

using namespace Qt::StringLiterals;
using Kind = Jet::Token::Kind;

namespace ServerRules {
namespace {

bool Defines(const Draft& draft, QStringView object) {
    return draft.IsAnyWord(0, {u"CREATE", u"ALTER"}) && draft.IsWord(1, object);
}

/// Returns the server's type for the word at `index`, or nothing when that needs no change.
QString ServerType(const Draft& draft, size_t index) {
    static constexpr std::pair<QStringView, QStringView> types[] = {
        {u"AutoIncrement", u"INTEGER IDENTITY"},
        {u"CURRENCY", u"MONEY"},
        {u"DOUBLE", u"FLOAT"},
        {u"YESNO", u"BIT"},
        {u"LONGBINARY", u"IMAGE"},
        {u"LONGTEXT", u"NVARCHAR(MAX)"},
    };
    // A type follows the name of its field. Elsewhere "Currency" is such a name itself.
    if (!draft[index - 1].IsName() ||
        draft.IsAnyWord(index - 1, {u"ADD", u"COLUMN", u"CONSTRAINT", u"FOR", u"REFERENCES"}))
        return {};
    if (draft.IsWord(index, u"TEXT") && draft.IsSymbol(index + 1, u"("))
        return u"NVARCHAR"_s;
    for (const auto& [ours, theirs] : types) {
        if (draft.IsWord(index, ours))
            return theirs.toString();
    }
    return {};
}

/// Tests for a closed "(" that groups tables, not one round a SELECT or a union of them.
bool GroupsJoins(const Draft& draft, size_t index) {
    if (!draft.IsSymbol(index, u"(") || draft.IsSubselect(index))
        return false;
    const TokenRange inside = draft.Inside(index);
    return !inside.IsEmpty() && draft.Find(inside, u"UNION") == inside.end;
}

}  // namespace

void TranslateTableDefinition(Draft& draft) {
    const TokenRange name{2, draft.IsSymbol(3, u".") ? 5u : 3u};
    if (!Defines(draft, u"TABLE") || name.end >= draft.Size())
        return;
    const QString table = draft.Value(name.end - 1);
    Edits edits;
    for (size_t i = name.end + 1; i < draft.Size(); ++i) {
        if (const QString type = ServerType(draft, i); !type.isEmpty())
            edits.push_back({{i, i + 1}, type});
        else if (draft.IsWord(i, u"PrimaryKey") && draft.IsWord(i + 1, u"PRIMARY"))
            edits.push_back({{i, i + 1}, ToSqlName(u"PK_"_s + table)});
        else if (draft.IsWord(i, u"WITH") && draft.IsAnyWord(i + 1, {u"COMP", u"COMPRESSION"}))
            edits.push_back({{i, i + 2}, {}});
        else if (draft.IsWord(i - 1, u"DEFAULT") && draft.Is(i, Kind::Text) && draft[i].length == 2)
            edits.push_back({{i, i + 1}, u"''"_s});
        else if (draft.IsWord(i - 1, u"ADD") && draft.IsWord(i, u"COLUMN"))
            edits.push_back({{i - 1, i + 1}, u"ADD"_s});
    }
    draft.Apply(edits);
}

void UnnestViewJoins(Draft& draft) {
    if (!Defines(draft, u"VIEW"))
        return;
    Edits edits;
    for (size_t from = 0; from < draft.Size(); ++from) {
        if (!draft.IsKeyword(from, u"FROM"))
            continue;
        size_t open = from + 1;
        for (; GroupsJoins(draft, open); ++open)
            edits.push_back({{draft.Next(open) - 1, draft.Next(open)}, {}});
        if (open > from + 1)
            edits.push_back({{from, open}, draft.IsAttached(open) ? u"FROM "_s : u"FROM"_s});
    }
    draft.Apply(edits);
}

void DropViewOrder(Draft& draft) {
    if (!Defines(draft, u"VIEW"))
        return;
    const ClauseRanges clauses = FindClauses(draft);
    const bool takesTop = draft.Find(clauses.select, u"TOP") != clauses.select.end;
    // The order of a union belongs to all its rows, not to the TOP of its first SELECT.
    if (!clauses.orderBy.IsEmpty() && (!takesTop || !clauses.unions.IsEmpty()))
        draft.Apply({{{clauses.orderBy.begin - 2, clauses.orderBy.end}, {}}});
}

}  // namespace ServerRules
