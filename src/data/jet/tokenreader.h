#pragma once

#include "data/jet/tokens.h"

#include <algorithm>

namespace Jet {

/// Reads the tokens of a statement one after the other. Errors are `DbError`s of the kind `Syntax`
/// and quote the text at the present position.
class TokenReader {
public:
    explicit TokenReader(const Tokens& tokens) : m_tokens(tokens) {}

    /// Returns a token from the present position on. Behind the last one it always returns `End`.
    const Token& Ahead(size_t count = 0) const {
        return m_tokens[std::min(m_index + count, m_tokens.Size() - 1)];
    }
    bool AtWord(QStringView word, size_t ahead = 0) const {
        return m_tokens.IsWord(Ahead(ahead), word);
    }
    bool AtSymbol(QStringView symbol, size_t ahead = 0) const {
        return m_tokens.IsSymbol(Ahead(ahead), symbol);
    }
    /// Returns whether two words follow that have a meaning only together, such as ORDER BY or
    /// PRIMARY KEY.
    bool AtWords(QStringView first, QStringView second) const {
        return AtWord(first) && AtWord(second, 1);
    }

    void Skip(size_t count = 1) { m_index = std::min(m_index + count, m_tokens.Size() - 1); }
    /// These skip the given word or symbol if it comes next, and return whether it did.
    bool TakeWord(QStringView word);
    bool TakeWords(QStringView first, QStringView second);
    bool TakeSymbol(QStringView symbol);
    /// Returns the name, text or word that comes next, without its brackets or quotes, and skips
    /// it.
    QString TakeValue();

    /// These throw unless the given word or symbol comes next.
    void ExpectWord(QStringView word);
    void ExpectSymbol(QStringView symbol);
    /// Reads any name, with or without brackets, even if it is a keyword. `what` describes the name
    /// in the error message.
    QString ExpectName(const QString& what);
    /// Throws unless only an optional ";" is left.
    void ExpectEnd();

    /// Returns the text from an earlier token up to the present position, as it was written.
    QString TextSince(const Token& first) const;

    /// `expected` is a noun in the nominative, such as "имя таблицы".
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
