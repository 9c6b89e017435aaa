#pragma once

#include "data/jet/tokens.h"

#include <vector>

/// The tokens from `begin` up to, but not including, `end`.
struct TokenRange {
    size_t begin = 0;
    size_t end = 0;

    bool IsEmpty() const { return begin == end; }
};

/// An SQL text, or a part of one, split into tokens. All functions that cut and rewrite SQL use it.
class SqlText {
public:
    explicit SqlText(const QString& text);

    /// Counts the final `End` token too.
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
    /// Returns whether a function begins here that makes one value of many rows: SUM(Price).
    bool IsTotal(size_t index) const;
    /// Returns whether one stands anywhere, also in sub-selects.
    bool HasTotal() const;
    /// Returns the number of words of a join such as "LEFT OUTER JOIN", or 0 when none begins here.
    size_t JoinLength(size_t index) const;
    /// Compares names as the database does. Words and names in brackets both count as names.
    bool IsName(size_t index, QStringView name) const;

    /// Returns all tokens, without a final ";" and without brackets that enclose everything.
    TokenRange All() const;
    TokenRange WithoutBrackets(TokenRange range) const;
    /// Returns the index of the next token. For an opening bracket it is the token behind the
    /// closing one.
    size_t Next(size_t index) const { return m_next[index]; }
    /// Returns the tokens between the bracket that opens here and its closing one.
    TokenRange Inside(size_t index) const;
    std::vector<TokenRange> SplitAtCommas(TokenRange range) const;

    /// Returns the position in the text where a token ends.
    qsizetype EndOf(size_t index) const { return m_tokens[index].start + m_tokens[index].length; }
    QString Written(TokenRange range) const;
    enum class Names { Bare, AsWritten };
    /// Writes the tokens on one line, with blanks round = * + and /. With `Names::Bare`, names have
    /// brackets only where they need them.
    QString OneLine(TokenRange range, Names names = Names::Bare) const;

    struct Replacement {
        TokenRange range;
        QString text;
    };
    /// Returns the text with some of its tokens replaced and all others as written. A token that is
    /// replaced by an empty text is removed together with the blanks before it.
    QString Replaced(std::vector<Replacement> replacements) const;
    /// Returns only a part of the text. All replacements must lie in it.
    QString Replaced(std::vector<Replacement> replacements, TokenRange part) const;

private:
    QString Replaced(std::vector<Replacement> replacements, qsizetype begin, qsizetype end) const;
    bool WantsBlanks(size_t index) const;
    QString OneLine(const Jet::Token& token, Names names) const;

    Jet::Tokens m_tokens;
    std::vector<size_t> m_next;
};

/// The clauses of a statement, without their keywords and without those of sub-selects. A missing
/// clause is empty. The range of a missing WHERE is the place where it can be inserted.
struct ClauseRanges {
    TokenRange select;
    TokenRange from;
    TokenRange where;
    TokenRange groupBy;
    TokenRange having;
    TokenRange unions;  ///< from the first UNION up to the ORDER BY of the whole
    TokenRange orderBy;
};
ClauseRanges FindClauses(const SqlText& text);
