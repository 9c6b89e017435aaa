#include "sql/fieldtypes.h"
#include "sql/filters/dateliterals.h"
#include "sql/server/rules.h"

#include <QDateTime>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = Jet::Token::Kind;

namespace ServerRules {
namespace {

QString ServerDate(const QString& literal) {
    // The server would read 5.3.2024 as the third of May, and put a time alone on another day than
    // a file does. Such dates are written in full and year first.
    if (literal.contains(u'-'))
        return QString(literal).replace(u'#', u'\'');
    const Jet::Tokens tokens(literal);
    const QVariant date = tokens.LiteralValue(tokens[0]);
    return literal.contains(u':') ? ToSqlDateTimeLiteral(date, u'\'', true)
                                  : ToSqlDateLiteral(date, u'\'');
}

QString WithServerClasses(QString pattern) {
    for (qsizetype open = pattern.indexOf(u'['); open >= 0;) {
        const qsizetype close = pattern.indexOf(u']', open);
        if (close < 0)
            break;
        if (pattern[open + 1] == u'!' && close > open + 2)
            pattern[open + 1] = u'^';
        open = pattern.indexOf(u'[', close);
    }
    return pattern;
}

/// Returns the token behind the literal, name, call or group that begins at `index`.
size_t OperandEnd(const Draft& draft, size_t index) {
    if (draft[index].IsName() && draft.IsSymbol(index + 1, u"("))
        return draft.Next(index + 1);
    return std::max(draft.NameAt(index).end, draft.Next(index));
}

/// Tests whether the word is a whole condition, as in "WHERE (True) AND", rather than a value.
bool StandsAsCondition(const Draft& draft, size_t index) {
    size_t before = index - 1;
    while (draft.IsSymbol(before, u"("))
        --before;
    size_t after = index + 1;
    while (draft.IsSymbol(after, u")"))
        ++after;
    return draft.IsAnyWord(before, {u"WHERE", u"HAVING", u"ON", u"WHEN", u"AND", u"OR", u"NOT"}) &&
           !draft.IsAnySymbol(after, {u"=", u"<>", u"<", u">", u"<=", u">="});
}

}  // namespace

void TranslateDateLiterals(Draft& draft) {
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i) {
        if (draft.Is(i, Kind::Date))
            edits.push_back({{i, i + 1}, ServerDate(draft.Value(i))});
    }
    draft.Apply(edits);
}

void TranslateConcatenation(Draft& draft) {
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i) {
        if (draft.IsSymbol(i, u"&"))
            edits.push_back({{i, i + 1}, u"+"_s});
        const TokenRange name = draft.NameAt(i);
        if (!name.IsEmpty() && (draft.IsSymbol(i - 1, u"&") || draft.IsSymbol(name.end, u"&")) &&
            IsNumericFieldType(draft.TypeOf(name), {.booleans = true, .dates = true}))
            edits.push_back({name, Converted(u"VARCHAR", draft.Written(name))});
    }
    draft.Apply(edits);
}

void TranslateDateArithmetic(Draft& draft) {
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i) {
        const size_t minus = i + 3;
        if (!draft.IsSymbol(i - 1, u"(") || !draft.IsCall(i, u"GETDATE") ||
            !draft.IsSymbol(minus, u"-"))
            continue;
        const QString blank = draft.IsAttached(minus + 1) ? u" "_s : QString();
        edits.push_back({{i, minus + 1}, u"CONVERT(INT, GETDATE()) -"_s + blank});
        const TokenRange name = draft.NameAt(minus + 1);
        if (!name.IsEmpty() && !draft.IsWord(name.begin, u"CASE"))
            edits.push_back({name, Converted(u"INT", draft.Written(name))});
    }
    draft.Apply(edits);
}

void ConvertConcatenatedCounts(Draft& draft) {
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i) {
        if (!draft.IsSymbol(i - 1, u"+") || !draft.IsCall(i, u"Count"))
            continue;
        const TokenRange call{i, draft.Next(i + 1)};
        edits.push_back({call, Converted(u"VARCHAR", draft.Written(call))});
    }
    draft.Apply(edits);
}

void TranslateLikeClasses(Draft& draft) {
    Edits edits;
    for (size_t like = 0; like < draft.Size(); ++like) {
        if (!draft.IsKeyword(like, u"LIKE"))
            continue;
        // The pattern may be joined from several pieces.
        size_t end = OperandEnd(draft, like + 1);
        while (draft.IsSymbol(end, u"+"))
            end = OperandEnd(draft, end + 1);
        for (size_t i = like + 1; i < end; i = draft.IsSubselect(i) ? draft.Next(i) : i + 1) {
            if (draft.Is(i, Kind::Text))
                edits.push_back({{i, i + 1}, WithServerClasses(draft.Written({i, i + 1}))});
        }
    }
    draft.Apply(edits);
}

void TranslateTruthValues(Draft& draft) {
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i) {
        const bool isTrue = draft.IsKeyword(i, u"True");
        if (!isTrue && !draft.IsKeyword(i, u"False"))
            continue;
        QString text = isTrue ? u"1"_s : u"0"_s;
        if (StandsAsCondition(draft, i))
            text += u" = 1"_s;
        edits.push_back({{i, i + 1}, text});
    }
    draft.Apply(edits);
}

void TranslateQuotationMarks(Draft& draft) {
    if (!draft.Sql().contains(u'\''))
        UseSingleQuotes(draft);
}

void UseSingleQuotes(Draft& draft) {
    Edits edits;
    for (size_t i = 0; i < draft.Size(); ++i) {
        if (!draft.Is(i, Kind::Text) || draft.Sql()[draft[i].start] != u'"')
            continue;
        // Two literals side by side must not become one with a doubled quote in it.
        const auto gap = [&](size_t neighbour, size_t second) {
            return draft.Is(neighbour, Kind::Text) && draft.IsAttached(second) ? u" "_s : QString();
        };
        const QString value = draft.Value(i).replace(u'\'', u"''"_s);
        edits.push_back({{i, i + 1}, u"%1'%2'%3"_s.arg(gap(i - 1, i), value, gap(i + 1, i + 1))});
    }
    draft.Apply(edits);
}

}  // namespace ServerRules
