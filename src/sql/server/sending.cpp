#include "sql/server/sending.h"

#include "sql/server/rules.h"
#include "util/text/quote.h"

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

/// The program leaves these names bare, and none of them is a keyword in a statement of its own.
void BracketServerWords(Draft& draft) {
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i) {
        if (draft.IsAnyWord(i, {u"Plan", u"File", u"Rule", u"Statistics", u"LineNo", u"Browse"}))
            edits.push_back({{i, i + 1}, u"[%1]"_s.arg(draft.Value(i))});
    }
    draft.Apply(edits);
}

/// Our dialect also takes "=>" and "=<".
void TurnComparisonSigns(Draft& draft) {
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i) {
        for (const QStringView sign : {u">=", u"<="}) {
            if (draft.IsSymbol(i, sign) && draft.Written({i, i + 1}) != sign)
                edits.push_back({{i, i + 1}, sign.toString()});
        }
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

/// Tests for words that are no statements but belong to one or run one: DISABLE TRIGGER, OPENQUERY.
bool ReachesOutside(const Draft& draft, size_t index) {
    return draft.IsAnyWord(index, {u"TRIGGER", u"OPENQUERY", u"OPENROWSET", u"OPENDATASOURCE"});
}

/// Tests for what the server would cut into other tokens than we do: "/*", "1DELETE", "]]", and
/// "$1DELETE", which begins with an amount of money. The driver drops an escape in braces, so that
/// "DEL{x ETE}" becomes one word, and ends the text at a zero character.
bool MayHideStatement(const Draft& draft, size_t index) {
    const QChar first = draft.Sql()[draft[index].start];
    if (draft.Is(index, Kind::Word))
        return first == u'$';
    return draft.Is(index, Kind::Invalid) &&
           (draft[index].length > 1 || first.isNull() || QStringView(u"]{}").contains(first));
}

/// Tests the tokens behind the first word of a statement. `ownWord` is the one among them that
/// could begin a statement but belongs to this one, such as the SET of an UPDATE.
bool HasSecondStatement(const Draft& draft, TokenRange rest, size_t ownWord) {
    for (size_t i = rest.begin; i < rest.end; ++i) {
        const bool isSecondSelect =
            draft.IsWord(i, u"SELECT") && !draft.IsSymbol(i - 1, u"(") &&
            !draft.IsAnyWord(i - 1, {u"UNION", u"ALL", u"EXCEPT", u"INTERSECT"});
        if (i != ownWord &&
            (isSecondSelect || draft.IsSymbol(i, u";") || BeginsStatement(draft, i) ||
             ReachesOutside(draft, i) || MayHideStatement(draft, i)))
            return true;
    }
    return false;
}

}  // namespace

QString ToServerStatement(const QString& translated) {
    Draft draft(translated);
    for (const auto step :
         {UseSingleQuotes, KeepBackslashesAtLineEnds, MarkUnicodeTexts, SeparateMinusSigns,
          BracketServerWords, TurnComparisonSigns, FilterIndex, NameDeletedAlias})
        step(draft);
    return draft.Sql();
}

QString UnicodeLiteral(const QString& text) {
    return u'N' + QuoteValue(text);
}

bool IsSingleSelect(const QString& statement) {
    const Draft draft(statement);
    const TokenRange all = draft.All();
    size_t first = all.begin;
    while (draft.IsSymbol(first, u"("))
        ++first;
    return draft.IsWord(first, u"SELECT") &&
           !HasSecondStatement(draft, {first + 1, all.end}, all.end);
}

bool IsSingleWrite(const QString& statement) {
    const Draft draft(statement);
    const size_t end = draft.All().end;
    if (draft.IsWord(0, u"UPDATE"))
        return !HasSecondStatement(draft, {1, end}, draft.Find({1, end}, u"SET"));
    if (draft.IsWord(0, u"INSERT") && draft.IsWord(1, u"INTO")) {
        const size_t values = draft.Find({2, end}, u"VALUES");
        const size_t select = draft.Find({2, values}, u"SELECT");
        return !HasSecondStatement(draft, {2, end}, select);
    }
    return draft.IsWord(0, u"DELETE") && !HasSecondStatement(draft, {1, end}, end);
}
