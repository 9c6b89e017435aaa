#include "sql/text/likewildcards.h"

#include "data/jet/tokens.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QString EscapeLike(const QString& text) {
    QString escaped;
    for (const QChar character : text) {
        if (QStringView(u"%_[").contains(character))
            escaped += u'[' + QString(character) + u']';
        else
            escaped += character;
    }
    return escaped;
}

QString ConvertLikeWildcards(const QString& pattern) {
    QString converted;
    for (qsizetype i = 0; i < pattern.size(); ++i) {
        const QChar character = pattern[i];
        const qsizetype end = character == u'[' ? pattern.indexOf(u']', i) : -1;
        if (end > i) {
            converted += QStringView(pattern).sliced(i, end + 1 - i);
            i = end;
        } else if (character == u'#') {
            converted += u"[0-9]"_s;
        } else {
            converted += character == u'*' ? u'%' : character == u'?' ? u'_' : character;
        }
    }
    return converted;
}

QString ToProgramWildcards(const QString& databasePattern) {
    static const QRegularExpression signOrClass(u"[*?#]|\\[[^]]*\\]"_s);
    QString converted;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : signOrClass.globalMatch(databasePattern)) {
        converted += QStringView(databasePattern).sliced(done, match.capturedStart() - done);
        converted += match.capturedLength() > 1 ? match.captured() : u'[' + match.captured() + u']';
        done = match.capturedEnd();
    }
    return converted + databasePattern.sliced(done);
}

QString ConvertLikePatterns(const QString& sql) {
    const Jet::Tokens tokens(sql);
    QString converted;
    qsizetype copied = 0;
    for (size_t i = 1; i < tokens.Size(); ++i) {
        const Jet::Token& token = tokens[i];
        if (token.kind != Jet::Token::Kind::Text || !tokens.IsWord(tokens[i - 1], u"LIKE"))
            continue;
        converted += QStringView(sql).sliced(copied, token.start - copied);
        converted += ConvertLikeWildcards(tokens.Written(token).toString());
        copied = token.start + token.length;
    }
    return converted += QStringView(sql).sliced(copied);
}
