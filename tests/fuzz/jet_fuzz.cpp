#include "data/dberror.h"
#include "data/jet/parser.h"

#include <QVariant>

#include <cstdlib>

using namespace Qt::StringLiterals;
using Jet::Token;
using Jet::Tokens;

namespace {

void Require(bool holds) {
    if (!holds)
        std::abort();
}

/// Tokens follow each other with nothing but blanks between them, up to the end of the text.
void CheckCover(const Tokens& tokens) {
    const QStringView text = tokens.Text();
    qsizetype end = 0;
    for (const Token& token : tokens.All()) {
        Require(token.start >= end && token.start + token.length <= text.size());
        Require(text.sliced(end, token.start - end).trimmed().isEmpty());
        Require(token.length > 0 || token.kind == Token::Kind::End);
        end = token.start + token.length;
    }
    Require(tokens.All().back().kind == Token::Kind::End && end == text.size());
}

/// The same statement with other values in the place of those that are bound.
QString WithOtherValues(const Tokens& tokens) {
    const QStringList others{u"'b''c'"_s, u"77"_s, u".25"_s, u"#2001-02-03#"_s};
    QString text;
    qsizetype end = 0;
    for (quint32 index : tokens.Literals()) {
        const Token& token = tokens[index];
        Require(tokens.LiteralValue(token).isValid());
        text += QStringView(tokens.Text()).sliced(end, token.start - end);
        text += others[int(token.kind) - int(Token::Kind::Text)];
        end = token.start + token.length;
    }
    return text + tokens.Text().sliced(end);
}

/// Whether the text could be read. Anything thrown but a `DbError` ends the run.
bool Reads(const Tokens& tokens) {
    try {
        Jet::Parse(tokens);
        return true;
    } catch (const DbError&) {
        return false;
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const Tokens tokens(QString::fromUtf8(reinterpret_cast<const char*>(data), qsizetype(size)));
    CheckCover(tokens);
    const bool reads = Reads(tokens);
    try {
        Jet::ParseExpression(tokens);
    } catch (const DbError&) {
    }
    if (tokens.Shape().isEmpty()) {
        Require(!reads);
        return 0;
    }
    // Translations are kept by shape: what holds for one statement must hold for all of its shape.
    const Tokens others(WithOtherValues(tokens));
    // (Literals without anything between them may grow together, but no statement has such.)
    Require(others.Shape() == tokens.Shape() ? Reads(others) == reads : !reads);
    return 0;
}
