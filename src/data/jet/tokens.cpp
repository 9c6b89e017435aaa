/*
 * Cuts a statement into tokens and derives its shape, in which each bound literal is replaced by
 * one character, so that statements differing only in those values have the same shape. The
 * constructor lets Cutter produce tokens up to the end of the text and, if all are valid, calls
 * MakeShape, where Shaper decides which literals are bound. Tokens hold only positions in the
 * text. Value, LiteralValue, Symbol and IsWord work out the meaning from there when asked.
 */
#include "data/jet/tokens.h"

#include <QDateTime>

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <string_view>
#include <utility>

using namespace Qt::StringLiterals;

namespace Jet {
namespace {

// A statement with exactly 500 literals is still bound. With 501, none of them is.
constexpr size_t mostBound = 500;

using TokenKind = Token::Kind;

// Stray has to stay first: its value is 0, which the table below gives to every character that
// isn't marked.
enum class Sign : quint8 { Stray, Blank, Letter, Digit, Symbol, Quote, Bracket, Hash };

constexpr std::array<Sign, 128> asciiSigns = [] {
    std::array<Sign, 128> signs{};
    const auto mark = [&signs](std::u16string_view characters, Sign sign) {
        for (char16_t c : characters)
            signs[c] = sign;
    };
    mark(u"\t\n\v\f\r ", Sign::Blank);
    // The sign @ counts as a letter, so @@IDENTITY is a single word.
    mark(u"abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ_$@", Sign::Letter);
    mark(u"0123456789", Sign::Digit);
    mark(u"(),.!;+-*/\\&^=<>", Sign::Symbol);
    mark(u"'\"", Sign::Quote);
    mark(u"[", Sign::Bracket);
    mark(u"#", Sign::Hash);
    return signs;
}();

Sign SignOf(char16_t c) {
    if (c < asciiSigns.size())
        return asciiSigns[c];
    // Letters beyond ASCII, such as Cyrillic ones, can stand in names without brackets.
    if (QChar::isLetterOrNumber(c))
        return Sign::Letter;
    return QChar::isSpace(c) ? Sign::Blank : Sign::Stray;
}

// Accepts ASCII digits only, since the callers calculate with c - '0'.
bool IsDigit(char16_t c) {
    return c >= '0' && c <= '9';
}

bool IsWordCharacter(char16_t c) {
    const Sign sign = SignOf(c);
    return sign == Sign::Letter || sign == Sign::Digit;
}

/// The numbers of a date literal and the separators between them, which are "// :" in 3/5/2024
/// 14:07.
struct DateParts {
    // Number i + 1 follows sign i. Numbers that aren't written stay 0, which makes a date without
    // a time midnight.
    std::array<int, 6> numbers{};
    std::array<char16_t, 5> signs{};
    size_t signCount = 0;

    std::u16string_view Signs() const { return {signs.data(), signCount}; }
};

std::optional<DateParts> SplitDate(QStringView text) {
    DateParts parts;
    bool afterDigit = false;
    for (QChar c : text) {
        // There are at most five signs, so the index never passes the sixth number.
        int& number = parts.numbers[parts.signCount];
        if (IsDigit(c.unicode())) {
            number = number * 10 + (c.unicode() - '0');
            // This limit also keeps a long row of digits from overflowing the int.
            if (number > 9999)
                return {};
        } else if (afterDigit && parts.signCount < parts.signs.size()) {
            parts.signs[parts.signCount++] = c.unicode();
        } else {
            return {};
        }
        afterDigit = IsDigit(c.unicode());
    }
    // A text that is empty or ends with a separator gives no date. Neither does one with two
    // separators in a row, which fails in the loop.
    return afterDigit ? std::optional(parts) : std::nullopt;
}

struct Moment {
    int year, month, day, hour, minute, second;

    bool Exists() const {
        return QDate::isValid(year, month, day) && QTime::isValid(hour, minute, second);
    }
};

/// Reads the text of a date literal: 2024-03-05, 3/5/2024 (month first, unless it is no month) or
/// 5.3.2024 (day first), each with an optional H:mm or H:mm:ss, or a time alone. AM or PM may
/// follow the time.
std::optional<Moment> ReadMoment(QStringView text) {
    text = text.trimmed();
    const bool isPm = text.endsWith(u"PM", Qt::CaseInsensitive);
    const bool hasTwelveHours = isPm || text.endsWith(u"AM", Qt::CaseInsensitive);
    // The blank in front of PM has to go as well, or it would count as a separator without a
    // number behind it.
    const auto parts = SplitDate(hasTwelveHours ? text.chopped(2).trimmed() : text);
    if (!parts)
        return {};
    const auto [a, b, c, hour, minute, second] = parts->numbers;
    const std::u16string_view signs = parts->Signs();
    const std::u16string_view day = signs.substr(0, 2);
    const std::u16string_view time = signs.substr(day.size());
    // No day or month is above 31, so such a first number must be the year. Dates with hyphens are
    // read only in this order.
    const bool yearFirst = a > 31 && (day == u"--" || day == u"//" || day == u"..");

    Moment moment;
    // A time alone gets 30 December 1899, the zero day of ADO dates. 3/5/2024 becomes 5 March. In
    // 25/3/2024 the first number can't be a month, so the day is taken first and it becomes 25
    // March.
    if (signs == u":" || signs == u"::")
        moment = {1899, 12, 30, a, b, c};
    else if (!time.empty() && time != u" :" && time != u" ::")
        return {};
    else if (yearFirst)
        moment = {a, b, c, hour, minute, second};
    else if (day == u"//" && a <= 12)
        moment = {c, a, b, hour, minute, second};
    else if (day == u"//" || day == u"..")
        moment = {c, b, a, hour, minute, second};
    else
        return {};
    // 29 becomes 2029 and 30 becomes 1930.
    if (moment.year < 100)
        moment.year += moment.year < 30 ? 2000 : 1900;
    if (hasTwelveHours) {
        // AM and PM need a time, so the last separator must be a colon.
        if (!signs.ends_with(u':') || moment.hour > 12)
            return {};
        // 12 AM becomes 0, 12 PM stays 12 and 2 PM becomes 14.
        moment.hour = moment.hour % 12 + (isPm ? 12 : 0);
    }
    return moment.Exists() ? std::optional(moment) : std::nullopt;
}

/// Splits a text into tokens.
class Cutter {
public:
    // Keeps pointers into the text, which therefore has to outlive the cutter unchanged.
    explicit Cutter(QStringView text)
        : m_begin(text.utf16()), m_end(m_begin + text.size()), m_at(m_begin) {}

    Token Next() {
        while (m_at < m_end && SignOf(*m_at) == Sign::Blank)
            ++m_at;
        Token token;
        const char16_t* start = m_at;
        // At the end of the text nothing is cut and the token keeps its default kind, by which the
        // constructor of Tokens ends its loop.
        if (m_at < m_end)
            token.kind = Cut();
        token.start = start - m_begin;
        token.length = m_at - start;
        return token;
    }

private:
    TokenKind Cut() {
        switch (SignOf(*m_at)) {
            case Sign::Letter:
                SkipWord();
                return TokenKind::Word;
            case Sign::Digit:
                return CutNumber();
            case Sign::Symbol:
                return CutSymbol();
            case Sign::Quote:
                return CutText();
            case Sign::Bracket:
                return CutBracketed();
            case Sign::Hash:
                return CutDate();
            default:
                // Every path has to move on by at least one character, or the loop over the tokens
                // would never end.
                ++m_at;
                return TokenKind::Invalid;
        }
    }

    // Returns a zero character behind the end, which matches no digit, quote or sign, so callers
    // need no check of their own.
    char16_t Peek(qsizetype ahead = 0) const { return m_end - m_at > ahead ? m_at[ahead] : u'\0'; }

    void SkipWord() {
        while (m_at < m_end && IsWordCharacter(*m_at))
            ++m_at;
    }

    void SkipDigits() {
        while (IsDigit(Peek()))
            ++m_at;
    }

    TokenKind CutNumber() {
        qint64 whole = 0;
        // The value stops at 2147483648, one more than an int can hold. Longer numbers can't
        // overflow it, and they become a Fraction, which is read as a double.
        for (; IsDigit(Peek()); ++m_at)
            whole = std::min<qint64>(whole * 10 + (*m_at - '0'),
                                     std::numeric_limits<qint32>::max() + 1LL);
        TokenKind kind =
            whole <= std::numeric_limits<qint32>::max() ? TokenKind::Whole : TokenKind::Fraction;
        if (Peek() == '.') {
            ++m_at;
            SkipDigits();
            kind = TokenKind::Fraction;
        }
        if (Peek() == 'e' || Peek() == 'E') {
            // Is 1 if the exponent has a sign, and 0 otherwise. Without a digit behind it, the e
            // isn't an exponent, so 1e ends as an invalid token below.
            const qsizetype sign = Peek(1) == '+' || Peek(1) == '-';
            if (IsDigit(Peek(1 + sign))) {
                m_at += 1 + sign;
                SkipDigits();
                kind = TokenKind::Fraction;
            }
        }
        // A text such as 2nd is an error. Otherwise it would be read as "2 AS nd".
        if (m_at < m_end && IsWordCharacter(*m_at)) {
            SkipWord();
            return TokenKind::Invalid;
        }
        return kind;
    }

    TokenKind CutSymbol() {
        const char16_t first = *m_at;
        // A number may start with its point, as in .5, which CutNumber reads with an empty whole
        // part.
        if (first == '.' && IsDigit(Peek(1)))
            return CutNumber();
        ++m_at;
        // [Patients]![Name] is the same as [Patients].[Name]. SQL Server's != is not read.
        if (first == '!' && SignOf(Peek()) != Sign::Bracket && SignOf(Peek()) != Sign::Letter)
            return TokenKind::Invalid;
        if (first == '/' && Peek() == '*') {
            ++m_at;
            return TokenKind::Invalid;
        }
        // Blanks may stand between the two characters, so "< =" is one symbol. If they don't pair,
        // the position stays behind the first.
        if (first == '<' || first == '>' || first == '=') {
            const char16_t* second = m_at;
            while (second < m_end && SignOf(*second) == Sign::Blank)
                ++second;
            if (second < m_end && Pairs(first, *second))
                m_at = second + 1;
        }
        return TokenKind::Symbol;
    }

    // Accepts => and =< besides the usual forms, but neither == nor ><. Tokens::Symbol returns one
    // spelling for each meaning.
    static bool Pairs(char16_t first, char16_t second) {
        return first == '=' ? second == '<' || second == '>'
                            : second == '=' || (first == '<' && second == '>');
    }

    TokenKind CutText() {
        const char16_t quote = *m_at++;
        while (m_at < m_end) {
            if (*m_at++ != quote)
                continue;
            // A doubled quote stands for one quote inside the text, so only a single one ends it:
            // 'it''s' is one token.
            if (Peek() != quote)
                return TokenKind::Text;
            ++m_at;
        }
        return TokenKind::Invalid;
    }

    TokenKind CutBracketed() {
        // The first closing bracket ends the name, so a name can't contain one. Without any, the
        // rest of the statement belongs to the invalid token.
        const char16_t* close = std::find(m_at, m_end, u']');
        const bool empty = close == m_at + 1;
        m_at = close == m_end ? m_end : close + 1;
        return close == m_end || empty ? TokenKind::Invalid : TokenKind::Bracketed;
    }

    TokenKind CutDate() {
        const char16_t* inside = ++m_at;
        const auto belongs = [](char16_t c) {
            return IsDigit(c) || QStringView(u"-/.: APMapm").contains(QChar(c));
        };
        const char16_t* close = std::find_if_not(inside, m_end, belongs);
        if (close == m_end || *close != '#')
            return TokenKind::Invalid;
        m_at = close + 1;
        // The date is read here only as a check. LiteralValue relies on it and reads a Date token
        // again without testing the result.
        return ReadMoment(QStringView(inside, close)) ? TokenKind::Date : TokenKind::Invalid;
    }

    const char16_t* m_begin;
    const char16_t* m_end;
    const char16_t* m_at;
};

/// Decides which literals can be bound. Others determine the meaning of the statement.
class Shaper {
public:
    explicit Shaper(const Tokens& tokens) : m_tokens(tokens) {
        // In these statements literals belong to the definition, so none of them is bound.
        for (QStringView word : {u"CREATE", u"ALTER", u"DROP"})
            m_keepsAll |= tokens.IsWord(tokens[0], word);
    }

    /// Returns whether the token is a literal that can be bound. Must be called for every token in
    /// its order.
    bool Binds(const Token& token) {
        // Remembered before any return, since TOP, AS and ORDER BY are recognized by the token in
        // front.
        const Token previous = std::exchange(m_previous, token);
        if (token.kind == TokenKind::Word) {
            // Inside an ORDER BY a further one changes nothing, as the outer one ends later.
            if (m_sortDepth < 0 && m_tokens.IsWord(token, u"BY") &&
                m_tokens.IsWord(previous, u"ORDER"))
                m_sortDepth = m_depth;
        } else if (token.kind == TokenKind::Symbol) {
            const char16_t sign = m_tokens.Written(token)[0].unicode();
            // In "(SELECT a FROM t ORDER BY 1)" the order starts at depth 1 and ends when the
            // bracket brings the depth to 0. The brackets of a function among the keys return to
            // the same depth and don't end it.
            if (sign == '(')
                ++m_depth;
            else if (sign == ')' && --m_depth < m_sortDepth)
                m_sortDepth = -1;
        } else if (token.IsLiteral() && !m_keepsAll) {
            // A whole number in ORDER BY can be the position of a column, and one behind TOP is
            // part of the SELECT. Statements that differ there must not share a shape.
            if (token.kind == TokenKind::Whole)
                return m_sortDepth < 0 && !m_tokens.IsWord(previous, u"TOP");
            // A text behind AS is an alias and not a value.
            return token.kind != TokenKind::Text || !m_tokens.IsWord(previous, u"AS");
        }
        return false;
    }

private:
    const Tokens& m_tokens;
    bool m_keepsAll = false;
    Token m_previous;
    int m_depth = 0;
    int m_sortDepth = -1;  ///< the depth of brackets of the present ORDER BY, or -1
};

/// Returns the character that replaces a literal of this kind in a shape. Real statements can't
/// contain it.
QChar Placeholder(TokenKind kind) {
    // Each kind has a character of its own, so a = 5 and a = '5' get different shapes.
    return QChar(0xE000 + int(kind));
}

}  // namespace

Tokens::Tokens(QString text) : m_text(std::move(text)) {
    m_tokens.reserve(std::min<qsizetype>(m_text.size() / 4 + 2, 256));
    // Reads the member, because the parameter has already been moved from.
    Cutter cutter(m_text);
    bool valid = true;
    do {
        // End is stored too, so there is always at least one token, and TokenReader can stop at
        // the last one.
        m_tokens.push_back(cutter.Next());
        valid &= m_tokens.back().kind != TokenKind::Invalid;
    } while (m_tokens.back().kind != TokenKind::End);
    if (valid)
        MakeShape();
}

void Tokens::MakeShape() {
    Shaper shaper(*this);
    qsizetype length = m_text.size();
    for (Token& token : m_tokens) {
        if (!shaper.Binds(token))
            continue;
        token.literal = int(m_literals.size());
        m_literals.push_back(quint32(&token - m_tokens.data()));
        // One character replaces the whole literal: "a = 12345" has 9 characters and its shape 9 +
        // 1 - 5 = 5.
        length += 1 - token.length;
    }
    // SQLite needs more time for each parameter the more there are, so a list of ten thousand keys
    // in an IN (..) is faster without binding. Such a statement is hardly ever repeated.
    if (m_literals.size() > mostBound) {
        for (const quint32 index : m_literals)
            m_tokens[index].literal = -1;
        m_literals.clear();
    }
    if (m_literals.empty()) {
        m_shape = m_text;
        return;
    }

    // Nothing fills this text in advance, so the copied pieces and placeholders have to add up to
    // exactly the length counted above.
    m_shape = QString(length, Qt::Uninitialized);
    QChar* to = m_shape.data();
    const QChar* from = m_text.constData();
    // The literals were collected in the order of the text, so each round copies what lies between
    // the previous literal and this one.
    for (quint32 index : m_literals) {
        const Token& token = m_tokens[index];
        to = std::copy(from, m_text.constData() + token.start, to);
        *to++ = Placeholder(token.kind);
        from = m_text.constData() + token.start + token.length;
    }
    std::copy(from, m_text.constData() + m_text.size(), to);
}

QString Tokens::Value(const Token& token) const {
    const QStringView written = Written(token);
    if (token.kind == TokenKind::Bracketed)
        return written.sliced(1, written.size() - 2).toString();
    if (token.kind != TokenKind::Text)
        return written.toString();
    const QChar quote = written[0];
    // Only the token's own kind of quote is halved. A doubled apostrophe inside double quotes
    // stays as it is.
    return written.sliced(1, written.size() - 2).toString().replace(QString(2, quote), quote);
}

QVariant Tokens::LiteralValue(const Token& token) const {
    const QStringView written = Written(token);
    switch (token.kind) {
        case TokenKind::Whole:
            // Always fits, because CutNumber marks larger numbers as Fraction.
            return written.toInt();
        case TokenKind::Fraction:
            return written.toDouble();
        case TokenKind::Date: {
            const auto [year, month, day, hour, minute, second] =
                *ReadMoment(written.sliced(1, written.size() - 2));
            // In UTC every time of day exists, while local time can skip an hour when the clocks
            // change.
            return QDateTime(QDate(year, month, day), QTime(hour, minute, second), Qt::UTC);
        }
        default:
            return Value(token);
    }
}

QStringView Tokens::Symbol(const Token& token) const {
    if (token.kind != TokenKind::Symbol)
        return {};
    const QStringView written = Written(token);
    if (written == u"!")
        return u".";
    if (written.size() == 1)
        return written;
    // At this point the symbol has two parts, perhaps with blanks between them. Without = at
    // either end it can only be <>. Otherwise the other character decides, so =< becomes <= and ">
    // =" becomes >=.
    if (written.front() != u'=' && written.back() != u'=')
        return u"<>";
    return written.contains(u'<') ? u"<=" : u">=";
}

bool Tokens::IsWord(const Token& token, QStringView word) const {
    // A name in brackets has another kind, so [Order] is never taken for the keyword.
    return token.kind == TokenKind::Word && token.length == word.size() &&
           Written(token).compare(word, Qt::CaseInsensitive) == 0;
}

}  // namespace Jet
