#pragma once

#include <QString>
#include <QStringView>
#include <QVariant>

#include <vector>

namespace Jet {

/// A token of a statement. Positions count from 0.
struct Token {
    enum class Kind : quint8 {
        End,
        Word,       ///< a name without brackets or a keyword: letters (Cyrillic too), digits, "_",
                    ///< "$", "@"
        Bracketed,  ///< [name]
        Text,       ///< '...' or "..."
        Whole,      ///< a whole number of 32 bits
        Fraction,   ///< any other number
        Date,       ///< #...#, an existing day or time
        Symbol,     ///< one of ( ) , . ; + - * / \ & ^ = < > <= >= <>; "!" between names is a "."
        Invalid,    ///< anything that a statement can't contain: an open quote, a comment, a stray
                    ///< character
    };

    Kind kind = Kind::End;
    /// The number of a bound literal, from 0, or -1 (see `Tokens::Shape`).
    int literal = -1;
    qsizetype start = 0;
    qsizetype length = 0;

    bool IsLiteral() const { return kind >= Kind::Text && kind <= Kind::Date; }
    bool IsName() const { return kind == Kind::Word || kind == Kind::Bracketed; }
};

/// A statement split into tokens. Never fails: text that can't be read becomes an `Invalid` token,
/// so that any text can be searched for a word outside literals.
///
/// Comments don't exist: "--" is two minus signs. The operators "> =", "< >" and "< =" with blanks
/// inside are single tokens, and so are "=>" and "=<".
class Tokens {
public:
    explicit Tokens(QString text);

    const QString& Text() const { return m_text; }
    /// Always ends with an `End` token.
    const std::vector<Token>& All() const { return m_tokens; }
    const Token& operator[](size_t index) const { return m_tokens[index]; }
    size_t Size() const { return m_tokens.size(); }

    /// Returns the token as it was written.
    QStringView Written(const Token& token) const {
        return QStringView(m_text).sliced(token.start, token.length);
    }
    /// Returns a name without its brackets, or a text without its quotes. Doubled quotes become
    /// single ones.
    QString Value(const Token& token) const;
    /// Returns the value of a literal: a QString, an int, a double or a QDateTime.
    QVariant LiteralValue(const Token& token) const;
    /// Returns the symbol without blanks inside ("." for "!"), or an empty text when it is none.
    QStringView Symbol(const Token& token) const;
    /// Returns whether the token is this word, without quotes or brackets. Ignores letter case.
    bool IsWord(const Token& token, QStringView word) const;
    bool IsSymbol(const Token& token, QStringView symbol) const { return Symbol(token) == symbol; }

    /// Returns the text without its literals, so that statements which differ only in their values
    /// have the same shape. The values are numbered in `Token::literal` and bound. Literals that
    /// determine the statement stay in the text (TOP n, AS 'name', the numbers in ORDER BY), and so
    /// do all literals of CREATE, ALTER and DROP. The shape is empty when there is an `Invalid`
    /// token.
    const QString& Shape() const { return m_shape; }
    /// Returns the tokens that `Shape` leaves out, as indexes into `All`.
    const std::vector<quint32>& Literals() const { return m_literals; }

private:
    void Cut();
    void MakeShape();

    QString m_text;
    QString m_shape;
    std::vector<Token> m_tokens;
    std::vector<quint32> m_literals;
};

}  // namespace Jet
