#pragma once

#include "data/jet/tokens.h"

#include <algorithm>

namespace Jet {

/// The tokens of a statement with the place that is reached. Failures are `DbError` of kind
/// `Syntax` and quote the text from that place.
class TokenReader {
public:
    explicit TokenReader(const Tokens& tokens) : m_tokens(tokens) {}

    /// A token from here on; behind the last one there is always `End`.
    const Token& Ahead(size_t count = 0) const {
        return m_tokens[std::min(m_index + count, m_tokens.Size() - 1)];
    }
    bool AtWord(QStringView word, size_t ahead = 0) const {
        return m_tokens.IsWord(Ahead(ahead), word);
    }
    bool AtSymbol(QStringView symbol, size_t ahead = 0) const {
        return m_tokens.IsSymbol(Ahead(ahead), symbol);
    }
    /// Two words that mean something only side by side: ORDER BY, PRIMARY KEY.
    bool AtWords(QStringView first, QStringView second) const {
        return AtWord(first) && AtWord(second, 1);
    }

    void Skip(size_t count = 1) { m_index = std::min(m_index + count, m_tokens.Size() - 1); }
    /// Moves past what is asked for, if it stands here.
    bool TakeWord(QStringView word);
    bool TakeWords(QStringView first, QStringView second);
    bool TakeSymbol(QStringView symbol);
    /// The name, text or word that stands here, without its brackets or quotes.
    QString TakeValue();

    void ExpectWord(QStringView word);
    void ExpectSymbol(QStringView symbol);
    /// Any bare or bracketed name, keywords included; `what` tells its role in the failure.
    QString ExpectName(const QString& what);
    /// Nothing may be left but a final ";".
    void ExpectEnd();

    /// The text from a token that was passed up to the place reached, word for word.
    QString TextSince(const Token& first) const;

    /// `expected` in the nominative: "имя таблицы".
    [[noreturn]] void Fail(const QString& expected) const;
    [[noreturn]] void Refuse(const QString& what) const;

protected:
    const Tokens& m_tokens;

private:
    QString QuoteFrom(const Token& token) const;
    [[noreturn]] void FailInvalid(const Token& token) const;

    size_t m_index = 0;
};

}  // namespace Jet
