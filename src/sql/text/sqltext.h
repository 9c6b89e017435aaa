#pragma once

#include "data/jet/tokens.h"

#include <vector>

/// Tokens from one index up to, not including, another.
struct TokenRange {
    size_t begin = 0;
    size_t end = 0;

    bool IsEmpty() const { return begin == end; }
};

/// An SQL text, or a piece of one, with its tokens. All that cuts and rewrites SQL stands on it.
class SqlText {
public:
    explicit SqlText(const QString& text);

    /// The last one is always an `End`.
    size_t Size() const { return m_tokens.Size(); }
    const Jet::Token& operator[](size_t index) const { return m_tokens[index]; }
    QString Value(size_t index) const { return m_tokens.Value(m_tokens[index]); }
    bool IsWord(size_t index, QStringView word) const {
        return index < m_tokens.Size() && m_tokens.IsWord(m_tokens[index], word);
    }
    bool IsSymbol(size_t index, QStringView symbol) const {
        return index < m_tokens.Size() && m_tokens.IsSymbol(m_tokens[index], symbol);
    }
    bool IsSubselect(size_t index) const {
        return IsSymbol(index, u"(") && IsWord(index + 1, u"SELECT");
    }
    /// The number of words of "LEFT OUTER JOIN" and its like; 0 where none begins.
    size_t JoinLength(size_t index) const;
    /// Names are compared as the database compares them; words and [names] are both names.
    bool IsName(size_t index, QStringView name) const;

    /// Without a final ";" and without brackets that enclose everything.
    TokenRange All() const;
    TokenRange WithoutBrackets(TokenRange range) const;
    /// The token behind this one, and behind the whole group when a bracket opens here.
    size_t Next(size_t index) const { return m_next[index]; }
    /// What stands between the bracket that opens here and its partner.
    TokenRange Inside(size_t index) const;
    std::vector<TokenRange> SplitAtCommas(TokenRange range) const;

    /// Where the text of a token ends.
    qsizetype EndOf(size_t index) const { return m_tokens[index].start + m_tokens[index].length; }
    QString Written(TokenRange range) const;
    enum class Names { Bare, AsWritten };
    /// On one line, with blanks round = * + and /. Bare names keep their brackets where they need
    /// them.
    QString OneLine(TokenRange range, Names names = Names::Bare) const;

    struct Replacement {
        TokenRange range;
        QString text;
    };
    /// The text with some of its tokens replaced, all others as written. One replaced by nothing
    /// takes the blanks before it along.
    QString Replaced(std::vector<Replacement> replacements) const;

private:
    bool WantsBlanks(size_t index) const;
    QString OneLine(const Jet::Token& token, Names names) const;

    Jet::Tokens m_tokens;
    std::vector<size_t> m_next;
};

/// The clauses of one statement, without their keywords: those at its top level, never those of
/// sub-selects. A missing clause is empty, and a missing WHERE stands where it would have to.
struct ClauseRanges {
    TokenRange select;
    TokenRange from;
    TokenRange where;
    TokenRange groupBy;
    TokenRange having;
    TokenRange unions;  ///< from the first UNION up to the common ORDER BY
    TokenRange orderBy;
};
ClauseRanges FindClauses(const SqlText& text);
