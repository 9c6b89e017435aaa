#include "util/text/replace.h"

#include "util/text/match.h"

using namespace Qt::StringLiterals;

QString ReplaceAllOf(const QString& text, bool matchCase, const QString& replacement,
                     const QStringList& strings) {
    QString result = text;
    // Qt would find an empty string between any two characters.
    for (const QString& string : strings)
        if (!string.isEmpty())
            result.replace(string, replacement, CaseOf(matchCase));
    return result;
}

QString RemoveAllOf(const QString& text, bool matchCase, const QStringList& strings) {
    return ReplaceAllOf(text, matchCase, {}, strings);
}

QString RemoveLastOccurrences(const QString& text, QStringView part, bool matchCase, int count) {
    QString result = text;
    for (; count != 0 && !part.isEmpty(); --count) {
        const qsizetype at = result.lastIndexOf(part, CaseOf(matchCase));
        if (at < 0)
            break;
        result.remove(at, part.size());
    }
    return result;
}

QString KeepNumberChars(const QString& text, QStringView more) {
    QString result = text;
    return result.removeIf(
        [&](QChar character) { return !character.isDigit() && !more.contains(character); });
}

QString ReplaceLineBreaks(const QString& text, const QString& replacement, bool collapse) {
    // Every line break first becomes a LF, so that a `replacement` that has line breaks is not
    // changed itself.
    QString result = text;
    result.replace(u"\r\n"_s, u"\n"_s).replace(u'\r', u'\n').replace(u"\n"_s, replacement);
    return collapse ? result.replace(u"  "_s, u" "_s) : result;
}

QString ReplaceLoneCarriageReturns(const QString& text, const QString& replacement) {
    const auto breaks = [&](qsizetype at) {
        return at >= 0 && at < text.size() && (text[at] == u'\r' || text[at] == u'\n');
    };
    QString result;
    for (qsizetype at = 0; at < text.size(); ++at) {
        if (text[at] == u'\r' && !breaks(at - 1) && !breaks(at + 1))
            result += replacement;
        else
            result += text[at];
    }
    return result;
}

QString UnshiftCharCodes(const QString& text, int amount) {
    QString result = text;
    for (QChar& character : result)
        character = QChar(char16_t(character.unicode() - amount));
    return result;
}
