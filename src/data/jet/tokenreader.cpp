/*
 * Moves through the tokens of a statement for the parsers built on it, and words the syntax
 * errors. The Take methods skip a token only if it matches, and the Expect methods call Fail when
 * it doesn't. Fail chooses its message by the token at the present position, so it has to be
 * called before anything more is skipped.
 */
#include "data/jet/tokenreader.h"

#include "data/dberror.h"

using namespace Qt::StringLiterals;

namespace Jet {

bool TokenReader::TakeWord(QStringView word) {
    const bool here = AtWord(word);
    // A bool counts as 0 or 1 here, so a word that doesn't match leaves the position unchanged.
    Skip(here);
    return here;
}

bool TokenReader::TakeWords(QStringView first, QStringView second) {
    const bool here = AtWords(first, second);
    Skip(here ? 2 : 0);
    return here;
}

bool TokenReader::TakeSymbol(QStringView symbol) {
    const bool here = AtSymbol(symbol);
    Skip(here);
    return here;
}

QString TokenReader::TakeValue() {
    // The value is copied first, since Skip changes what Ahead returns.
    const QString value = m_tokens.Value(Ahead());
    Skip();
    return value;
}

void TokenReader::ExpectWord(QStringView word) {
    if (!TakeWord(word))
        Fail(u"слово %1"_s.arg(word));
}

void TokenReader::ExpectSymbol(QStringView symbol) {
    if (!TakeSymbol(symbol))
        Fail(u"знак «%1»"_s.arg(symbol));
}

QString TokenReader::ExpectName(const QString& what) {
    if (!Ahead().IsName())
        Fail(what);
    return TakeValue();
}

void TokenReader::ExpectEnd() {
    // Noted before the loop skips the semicolons, because it decides the message: "SELECT 1;
    // SELECT 2" is reported as a second command, "SELECT 1 2" as a missing operator.
    const bool closed = AtSymbol(u";");
    while (TakeSymbol(u";")) {
    }
    if (Ahead().kind == Token::Kind::End)
        return;
    if (closed && Ahead().kind != Token::Kind::Invalid)
        throw DbError::Syntax(u"можно выполнить только одну команду, а после «;» стоит %1."_s.arg(
            QuoteFrom(Ahead())));
    Fail(u"знак операции или конец команды"_s);
}

QString TokenReader::TextSince(const Token& first) const {
    // Needs at least one token already read. The text ends with that token, without the blanks
    // behind it.
    const Token& last = m_tokens[m_index - 1];
    return m_tokens.Text().sliced(first.start, last.start + last.length - first.start);
}

void TokenReader::Fail(const QString& expected) const {
    const Token& token = Ahead();
    // An invalid token comes first, as its own reason says more than what was expected.
    if (token.kind == Token::Kind::Invalid)
        FailInvalid(token);
    if (token.kind != Token::Kind::End)
        throw DbError::Syntax(u"вместо %1 ожидается %2."_s.arg(QuoteFrom(token), expected));
    if (m_index == 0)
        throw DbError::Syntax(u"текст команды пуст."_s);
    // The statement ended too early, so the message quotes the last token that was read.
    throw DbError::Syntax(
        u"после %1 ожидается %2."_s.arg(QuoteFrom(m_tokens[m_index - 1]), expected));
}

void TokenReader::Refuse(const QString& what) const {
    throw DbError::Syntax(u"не поддерживается %1."_s.arg(what));
}

QString TokenReader::QuoteFrom(const Token& token) const {
    constexpr qsizetype longest = 40;
    // Cuts the text first, since removing line breaks and repeated blanks from megabytes would be
    // slow.
    const QString rest = m_tokens.Text().mid(token.start, 4 * longest).simplified();
    return rest.size() > longest ? u"«%1…»"_s.arg(rest.first(longest)) : u"«%1»"_s.arg(rest);
}

// Derives the reason from the first character, which an invalid token always has. Thus "[]" lacks
// a name, while "[abc" lacks its closing bracket.
void TokenReader::FailInvalid(const Token& token) const {
    const QStringView written = m_tokens.Written(token);
    const QString quote = QuoteFrom(token);
    const QChar first = written[0];
    QString reason = u"непонятный знак в начале %1."_s;
    if (first == u'\'' || first == u'"')
        reason = u"не закрыта кавычка в начале %1."_s;
    else if (first == u'[')
        reason = written.endsWith(u']') ? u"в скобках нет имени: %1."_s
                                        : u"не закрыта скобка в начале %1."_s;
    else if (first == u'#')
        reason = u"нет такой даты: %1."_s;
    else if (first == u'/')
        reason = u"комментарии не поддерживаются: %1."_s;
    else if (first.isDigit() || first == u'.')
        reason = u"имя, которое начинается с цифры, пишут в квадратных скобках: %1."_s;
    throw DbError::Syntax(reason.arg(quote));
}

}  // namespace Jet
