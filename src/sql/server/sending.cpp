#include "sql/server/sending.h"

#include "sql/server/rules.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace ServerRules;
using Kind = Jet::Token::Kind;

namespace {

/// The server takes a backslash at the end of a line for a continuation, and drops it together with
/// the line break. Such a text is sent in pieces, the first one long so that none is cut off.
void KeepBackslashesAtLineEnds(Draft& draft) {
    static const QRegularExpression lineEnd(uR"(\\(?=[\r\n]))"_s);
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i) {
        if (!draft.Is(i, Kind::Text))
            continue;
        QString literal = draft.Written({i, i + 1});
        if (literal.contains(lineEnd))
            edits.push_back({{i - (draft.IsWord(i - 1, u"N") && draft.IsAttached(i)), i + 1},
                             u"(CONVERT(NVARCHAR(MAX), '') + %1)"_s.arg(
                                 literal.replace(lineEnd, uR"(\' + ')"_s))});
    }
    draft.Apply(edits);
}

void MarkUnicodeTexts(Draft& draft) {
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i) {
        // Behind AS a text is the name of a column, which takes no mark.
        if (!draft.Is(i, Kind::Text) || draft.IsWord(i - 1, u"AS") ||
            (draft.IsWord(i - 1, u"N") && draft.IsAttached(i)))
            continue;
        const QString literal = draft.Written({i, i + 1});
        if (std::ranges::any_of(literal, [](QChar c) { return c.unicode() > 127; }))
            edits.push_back({{i, i + 1}, u"N"_s + literal});
    }
    draft.Apply(edits);
}

/// A comment would drop the rest of the line, and with it the user's record rules.
void SeparateMinusSigns(Draft& draft) {
    Edits edits;
    for (size_t i = 1; i < draft.Size(); ++i) {
        if (draft.IsSymbol(i - 1, u"-") && draft.IsSymbol(i, u"-") && draft.IsAttached(i))
            edits.push_back({{i, i + 1}, u" -"_s});
    }
    draft.Apply(edits);
}

void FilterIndex(Draft& draft) {
    const TokenRange all = draft.All();
    const size_t with = draft.Find(all, u"WITH");
    if (!draft.IsWord(0, u"CREATE") || !draft.IsWord(with + 1, u"IGNORE") ||
        !draft.IsWord(with + 2, u"NULL"))
        return;
    size_t open = 0;
    while (open < with && !draft.IsSymbol(open, u"("))
        ++open;
    QStringList conditions;
    for (const TokenRange field : draft.SplitAtCommas(draft.Inside(open)))
        conditions << draft.Written({field.begin, field.begin + 1}) + u" IS NOT NULL"_s;
    if (!conditions.isEmpty())
        draft.Apply({{{with, with + 3}, u"WHERE "_s + conditions.join(u" AND ")}});
}

void NameDeletedAlias(Draft& draft) {
    if (!draft.IsWord(0, u"DELETE") || !draft.IsWord(1, u"FROM"))
        return;
    const size_t afterTable = draft.NameAt(2).end;
    const size_t alias = afterTable + draft.IsWord(afterTable, u"AS");
    if (draft[alias].IsName() && !draft.IsWord(alias, u"WHERE") && draft.JoinLength(alias) == 0)
        draft.Apply({{{0, 1}, u"DELETE "_s + draft.Written({alias, alias + 1})}});
}

bool BeginsStatement(const Draft& draft, size_t index) {
    return draft.IsAnyWord(
        index, {u"ALTER",       u"BACKUP",  u"BEGIN",    u"BREAK",    u"BULK",      u"CHECKPOINT",
                u"CLOSE",       u"COMMIT",  u"CONTINUE", u"CREATE",   u"DBCC",      u"DEALLOCATE",
                u"DECLARE",     u"DELETE",  u"DENY",     u"DROP",     u"EXEC",      u"EXECUTE",
                u"FETCH",       u"GOTO",    u"GRANT",    u"IF",       u"INSERT",    u"INTO",
                u"KILL",        u"MERGE",   u"OPEN",     u"PRINT",    u"RAISERROR", u"READTEXT",
                u"RECONFIGURE", u"RESTORE", u"RETURN",   u"REVERT",   u"REVOKE",    u"ROLLBACK",
                u"SAVE",        u"SET",     u"SETUSER",  u"SHUTDOWN", u"TRUNCATE",  u"UPDATE",
                u"UPDATETEXT",  u"USE",     u"WAITFOR",  u"WHILE",    u"WRITETEXT", u"ADD"});
}

/// Tests for what the server would cut into other tokens than we do: "/*", "1DELETE", "]]".
bool MayHideStatement(const Draft& draft, size_t index) {
    return draft.Is(index, Kind::Invalid) &&
           (draft[index].length > 1 || draft.Value(index) == u"]");
}

}  // namespace

QString ToServerStatement(const QString& translated) {
    Draft draft(translated);
    for (const auto step : {UseSingleQuotes, KeepBackslashesAtLineEnds, MarkUnicodeTexts,
                            SeparateMinusSigns, FilterIndex, NameDeletedAlias})
        step(draft);
    return draft.Sql();
}

bool IsSingleSelect(const QString& statement) {
    const Draft draft(statement);
    const TokenRange all = draft.All();
    size_t first = all.begin;
    while (draft.IsSymbol(first, u"("))
        ++first;
    if (!draft.IsWord(first, u"SELECT"))
        return false;
    for (size_t i = first + 1; i < all.end; ++i) {
        const bool isSecondSelect =
            draft.IsWord(i, u"SELECT") && !draft.IsSymbol(i - 1, u"(") &&
            !draft.IsAnyWord(i - 1, {u"UNION", u"ALL", u"EXCEPT", u"INTERSECT"});
        if (isSecondSelect || draft.IsSymbol(i, u";") || BeginsStatement(draft, i) ||
            MayHideStatement(draft, i))
            return false;
    }
    return true;
}
