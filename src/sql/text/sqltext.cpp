/*
 * Splits a text into tokens and answers questions about it by token index: where its clauses are,
 * what a bracket encloses, how a piece reads in one line or with parts replaced. The constructor
 * pairs the brackets once, and most searches then use Next() to step over a bracketed group as if
 * it were one token. Ranges exclude their end, and the last token only closes the list, so All()
 * leaves it out.
 */
#include "sql/text/sqltext.h"

#include "data/jet/totals.h"
#include "sql/text/sqlname.h"
#include "util/text/words.h"
#include "util/values/compare.h"

#include <algorithm>
#include <ranges>

using namespace Qt::StringLiterals;
using Jet::Token;

namespace {

struct ClauseKeyword {
    QStringView word;
    QStringView secondWord;
    // A pointer to the member lets a single loop fill whichever clause the keyword starts.
    TokenRange ClauseRanges::*clause;
    // Set for clauses that come after a WHERE, so their keyword limits where a missing one would
    // stand.
    bool followsWhere = false;
};

constexpr ClauseKeyword clauseKeywords[] = {
    {u"SELECT", u"", &ClauseRanges::select},
    {u"FROM", u"", &ClauseRanges::from},
    {u"WHERE", u"", &ClauseRanges::where},
    {u"GROUP", u"BY", &ClauseRanges::groupBy, true},
    {u"HAVING", u"", &ClauseRanges::having, true},
    {u"UNION", u"", &ClauseRanges::unions, true},
    {u"ORDER", u"BY", &ClauseRanges::orderBy, true},
};

const ClauseKeyword* ClauseAt(const SqlText& text, size_t index) {
    if (index > 0 && text.IsSymbol(index - 1, u"."))
        return nullptr;  // a field with the name of a keyword
    const auto* keyword = std::ranges::find_if(clauseKeywords, [&](const ClauseKeyword& each) {
        return text.IsWord(index, each.word) &&
               (each.secondWord.isEmpty() || text.IsWord(index + 1, each.secondWord));
    });
    return keyword == std::end(clauseKeywords) ? nullptr : keyword;
}

}  // namespace

ClauseRanges FindClauses(const SqlText& text) {
    const TokenRange all = text.All();
    ClauseRanges found;
    size_t whereEnd = all.end;
    TokenRange ClauseRanges::*current = nullptr;
    for (size_t i = all.begin; i < all.end;) {
        const ClauseKeyword* keyword = ClauseAt(text, i);
        // Behind a UNION only ORDER BY starts a new clause, because it sorts the whole result.
        if (current == &ClauseRanges::unions && keyword &&
            keyword->clause != &ClauseRanges::orderBy)
            keyword = nullptr;  // it belongs to a further SELECT of the UNION
        if (!keyword) {
            // Sub-selects are stepped over here, so their keywords do not end a clause of the
            // statement.
            i = text.Next(i);
            if (current)
                (found.*current).end = i;
            continue;
        }
        current = keyword->clause;
        if (keyword->followsWhere)
            whereEnd = std::min(whereEnd, i);
        const size_t begin = i;
        i += keyword->secondWord.isEmpty() ? 1 : 2;
        // The range of a UNION includes the keyword itself, while all others begin behind theirs.
        found.*current = {current == &ClauseRanges::unions ? begin : i, i};
    }
    // A clause that was found ends at 1 or later, so 0 means that there is no WHERE. It becomes an
    // empty range at the place where one could be inserted: in "SELECT a FROM t ORDER BY a" that
    // is {4, 4}, just before ORDER.
    if (found.where.end == 0)
        found.where = {whereEnd, whereEnd};
    return found;
}

SqlText::SqlText(const QString& text) : m_tokens(text) {
    std::vector<size_t> open;
    for (size_t i = 0; i < Size(); ++i) {
        m_next.push_back(i + 1);
        // For a matched "(" the next index lies behind its ")": in "f(a, b) + c" it is 6 for token
        // 1. An unmatched bracket keeps the plain next index and so encloses nothing.
        if (IsSymbol(i, u"(")) {
            open.push_back(i);
        } else if (IsSymbol(i, u")") && !open.empty()) {
            m_next[open.back()] = i + 1;
            open.pop_back();
        }
    }
}

bool SqlText::IsTotal(size_t index) const {
    // Without a bracket behind it, the name of a total can be an ordinary field.
    return index < Size() && m_tokens[index].kind == Token::Kind::Word &&
           Jet::IsTotal(m_tokens.Written(m_tokens[index])) && IsSymbol(index + 1, u"(");
}

bool SqlText::HasTotal() const {
    return std::ranges::any_of(std::views::iota(size_t(0), Size()),
                               [this](size_t index) { return IsTotal(index); });
}

size_t SqlText::JoinLength(size_t index) const {
    size_t at = index;
    // Takes one of these words at most. "LEFT OUTER JOIN" gives 3 and "JOIN" gives 1, but the
    // function in "Left(Name, 3)" gives 0 because no JOIN follows.
    for (QStringView kind : {u"INNER", u"LEFT", u"RIGHT", u"FULL"})
        at += at == index && IsWord(at, kind);
    at += IsWord(at, u"OUTER");
    return IsWord(at, u"JOIN") ? at + 1 - index : 0;
}

bool SqlText::IsName(size_t index, QStringView name) const {
    return index < m_tokens.Size() && m_tokens[index].IsName() &&
           Values::SameText(Value(index), name);
}

TokenRange SqlText::All() const {
    TokenRange all{0, m_tokens.Size() - 1};
    // Semicolons have to go first, as the brackets in "(SELECT ...);" would not reach the end of
    // the range otherwise.
    while (!all.IsEmpty() && IsSymbol(all.end - 1, u";"))
        --all.end;
    return WithoutBrackets(all);
}

TokenRange SqlText::WithoutBrackets(TokenRange range) const {
    // The first bracket must close at the very end, so "(a) + (b)" stays whole. The check for an
    // empty inside ends the loop at a single token and at "()".
    while (!range.IsEmpty() && Next(range.begin) == range.end && !Inside(range.begin).IsEmpty())
        range = Inside(range.begin);
    return range;
}

TokenRange SqlText::Inside(size_t index) const {
    // For a token that opens no bracket the maximum makes this an empty range instead of one that
    // ends before it begins.
    return {index + 1, std::max(index + 1, Next(index) - 1)};
}

std::vector<TokenRange> SqlText::SplitAtCommas(TokenRange range) const {
    std::vector<TokenRange> parts;
    size_t begin = range.begin;
    for (size_t i = range.begin; i < range.end; i = Next(i)) {
        if (!IsSymbol(i, u","))
            continue;
        parts.push_back({begin, i});
        begin = i + 1;
    }
    parts.push_back({begin, range.end});
    // Leaves out empty parts, so an empty list gives no parts at all.
    std::erase_if(parts, [](const TokenRange& part) { return part.IsEmpty(); });
    return parts;
}

QString SqlText::Written(TokenRange range) const {
    if (range.IsEmpty())
        return {};
    const qsizetype start = m_tokens[range.begin].start;
    return m_tokens.Text().sliced(start, EndOf(range.end - 1) - start);
}

QString SqlText::OneLine(TokenRange range, Names names) const {
    QString line;
    for (size_t i = range.begin; i < range.end; ++i) {
        const QString token = OneLine(m_tokens[i], names);
        // A gap of any size, line breaks included, shrinks to one blank.
        const bool apart = i > range.begin && (m_tokens[i].start > EndOf(i - 1) || WantsBlanks(i) ||
                                               WantsBlanks(i - 1));
        // Without a blank, [a]AND[b] would become one word.
        const bool wouldJoin = i > range.begin && IsWordChar(line.back()) && IsWordChar(token[0]);
        if (apart || wouldJoin)
            line += u' ';
        line += token;
    }
    return line;
}

QString SqlText::Replaced(std::vector<Replacement> replacements) const {
    return Replaced(std::move(replacements), 0, m_tokens.Text().size());
}

QString SqlText::Replaced(std::vector<Replacement> replacements, TokenRange part) const {
    return part.IsEmpty()
               ? QString()
               : Replaced(std::move(replacements), m_tokens[part.begin].start, EndOf(part.end - 1));
}

QString SqlText::Replaced(std::vector<Replacement> replacements, qsizetype begin,
                          qsizetype end) const {
    // Callers may add replacements in any order, but they must not overlap, since the text between
    // two of them is copied from the end of one to the start of the next.
    std::ranges::sort(replacements, {}, [](const Replacement& each) { return each.range.begin; });
    const QStringView written = QStringView(m_tokens.Text()).first(end);
    QString result;
    qsizetype done = begin;
    for (const auto& [range, text] : replacements) {
        // An empty text removes the gap before the token as well: without DESC, "a DESC, b"
        // becomes "a, b" and not "a , b".
        const qsizetype start = text.isEmpty() && range.begin > 0 ? EndOf(range.begin - 1)
                                                                  : m_tokens[range.begin].start;
        result += written.sliced(done, start - done);
        result += text;
        done = EndOf(range.end - 1);
    }
    return result += written.sliced(done);
}

bool SqlText::WantsBlanks(size_t index) const {
    // "=" always gets blanks. The other three signs get them only between two operands, so the "*"
    // in "t.*" and "Count(*)" stays as written.
    if (!IsSymbol(index, u"*") && !IsSymbol(index, u"+") && !IsSymbol(index, u"/"))
        return IsSymbol(index, u"=");
    const auto isOperand = [this](size_t at) {
        return m_tokens[at].IsName() || m_tokens[at].IsLiteral();
    };
    return index > 0 && (isOperand(index - 1) || IsSymbol(index - 1, u")")) &&
           (isOperand(index + 1) || IsSymbol(index + 1, u"("));
}

QString SqlText::OneLine(const Token& token, Names names) const {
    if (token.kind == Token::Kind::Bracketed && names == Names::Bare)
        return ToSqlName(m_tokens.Value(token));
    if (token.kind == Token::Kind::Symbol)
        return m_tokens.Written(token).toString().simplified();  // "> =" can contain a line break
    return m_tokens.Written(token).toString();
}
