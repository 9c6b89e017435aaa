#pragma once

#include <QString>
#include <QStringView>
#include <QVariant>

#include <vector>

namespace Jet {

/// One piece of a statement. Positions count from 0 in the text that was cut.
struct Token {
    enum class Kind : quint8 {
        End,
        Word,       ///< a bare name or keyword: letters (Cyrillic too), digits, "_", "$", "@"
        Bracketed,  ///< [name]
        Text,       ///< '...' or "..."
        Whole,      ///< a whole number of 32 bits
        Fraction,   ///< any other number
        Date,       ///< #...#, a day or time that exists
        Symbol,     ///< one of ( ) , . ; + - * / \ & ^ = < > <= >= <>
        Invalid,    ///< what no statement may hold: an open quote, a comment, a stray character
    };

    Kind kind = Kind::End;
    /// The place among the bound literals, from 0, or -1 (see `Tokens::Shape`).
    int literal = -1;
    qsizetype start = 0;
    qsizetype length = 0;

    bool IsLiteral() const { return kind >= Kind::Text && kind <= Kind::Date; }
    bool IsName() const { return kind == Kind::Word || kind == Kind::Bracketed; }
};

/// A statement cut into tokens. Never fails: what can't be read is an `Invalid` token, so that
/// callers who only look for a word outside literals can use it on any text.
///
/// There are no comments: "--" is two minus signs. "> =", "< >" and "< =" with blanks inside are
/// operators, found here as one token, and so are "=>" and "=<".
class Tokens {
public:
    explicit Tokens(QString text);

    const QString& Text() const { return m_text; }
    /// Always ends with an `End` token.
    const std::vector<Token>& All() const { return m_tokens; }
    const Token& operator[](size_t index) const { return m_tokens[index]; }
    size_t Size() const { return m_tokens.size(); }

    /// The token as written.
    QStringView Written(const Token& token) const {
        return QStringView(m_text).sliced(token.start, token.length);
    }
    /// The name without its brackets, the text without its quotes, doubled quotes made one.
    QString Value(const Token& token) const;
    /// What a literal stands for: a QString, an int, a double or a QDateTime.
    QVariant LiteralValue(const Token& token) const;
    /// The symbol without blanks inside, or an empty view.
    QStringView Symbol(const Token& token) const;
    /// A word outside quotes and brackets, letter case ignored.
    bool IsWord(const Token& token, QStringView word) const;
    bool IsSymbol(const Token& token, QStringView symbol) const { return Symbol(token) == symbol; }

    /// The text with its literals taken out: equal for statements that differ only in their
    /// values, which are numbered in `Token::literal` and bound. Literals that shape the statement
    /// stay in (TOP n, AS 'name', the whole numbers of ORDER BY), and so do all of CREATE, ALTER
    /// and DROP. Empty when the text holds an `Invalid` token: no such statement can run.
    const QString& Shape() const { return m_shape; }
    /// The tokens that `Shape` left out, in their order: indexes into `All`.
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
