#include "util/text/words.h"

#include "util/text/match.h"

#include <algorithm>

using namespace Qt::StringLiterals;

bool IsWordChar(QChar character) {
    return character.isLetter() || character.isDigit() || character == u'_';
}

bool IsCyrillicChar(QChar character, bool digitsAllowed, QStringView more) {
    return (character >= u'А' && character <= u'я') || character == u'Ё' || character == u'ё' ||
           (digitsAllowed && character.isDigit()) || more.contains(character);
}

qsizetype FindWord(QStringView text, QStringView word, bool matchCase, qsizetype start,
                   QStringView moreWordChars) {
    if (word.isEmpty())
        return 0;
    const auto joins = [&](qsizetype at) {
        return at >= 0 && at < text.size() &&
               (IsWordChar(text[at]) || moreWordChars.contains(text[at]));
    };
    qsizetype at = std::max<qsizetype>(start, 1) - 1;
    while ((at = text.indexOf(word, at, CaseOf(matchCase))) >= 0) {
        if (!joins(at - 1) && !joins(at + word.size()))
            return at + 1;
        ++at;
    }
    return 0;
}

qsizetype FindNextWholeWord(QStringView text, QStringView word, qsizetype start) {
    return FindWord(text, word, false, start, u"-@");
}

bool ContainsWord(QStringView text, QStringView word, bool matchCase) {
    return FindWord(text, word, matchCase) > 0;
}

bool ContainsAnyWord(QStringView text, bool matchCase, const QStringList& words) {
    return std::ranges::any_of(
        words, [&](const QString& word) { return ContainsWord(text, word, matchCase); });
}

QString ReplaceWholeWord(const QString& text, QStringView word, QStringView replacement,
                         bool matchCase) {
    QString result;
    qsizetype done = 0;
    while (const qsizetype position = FindWord(text, word, matchCase, done + 1)) {
        result += QStringView(text).sliced(done, position - 1 - done);
        result += replacement;
        done = position - 1 + word.size();
    }
    return result + text.sliced(done);
}

QString RemoveWholeWords(const QString& text, bool matchCase, const QStringList& words) {
    QString result = text;
    for (const QString& word : words)
        result = ReplaceWholeWord(result, word, {}, matchCase);
    while (result.contains(u"  "))
        result.replace(u"  "_s, u" "_s);
    return result;
}

QString GetWordContaining(const QString& text, QStringView marker) {
    qsizetype begin = marker.isEmpty() ? -1 : text.indexOf(marker, 0, Qt::CaseInsensitive);
    if (begin < 0)
        return {};
    qsizetype end = begin + marker.size();
    while (begin > 0 && IsWordChar(text[begin - 1]))
        --begin;
    while (end < text.size() && IsWordChar(text[end]))
        ++end;
    return text.sliced(begin, end - begin);
}

namespace {

QString TrailingRun(const QString& text, QStringView more = {}) {
    qsizetype begin = text.size();
    while (begin > 0 && (IsWordChar(text[begin - 1]) || more.contains(text[begin - 1])))
        --begin;
    return text.sliced(begin);
}

}  // namespace

QString GetLastWord(const QString& text, QStringView more) {
    const QString trimmed = text.trimmed();
    const QString word = TrailingRun(trimmed, more.toString() + u'-');
    return word.isEmpty() ? trimmed : word;
}

QString GetLeadingName(const QString& text, bool onlyBracketed) {
    const QString trimmed = text.trimmed();
    const qsizetype end = trimmed.indexOf(u']');
    if (trimmed.startsWith(u'[') && end > 0)
        return trimmed.sliced(1, end - 1);
    if (onlyBracketed || trimmed.isEmpty() || !trimmed.front().isLetter())
        return {};
    return trimmed.left(std::ranges::find_if_not(trimmed, IsWordChar) - trimmed.begin());
}

QString GetTrailingName(const QString& text, bool onlyBracketed) {
    const QString trimmed = text.trimmed();
    const qsizetype begin = trimmed.lastIndexOf(u'[');
    if (trimmed.endsWith(u']') && begin >= 0)
        return trimmed.sliced(begin + 1).chopped(1);
    if (onlyBracketed || trimmed.isEmpty() || !trimmed.back().isLetter())
        return {};
    return TrailingRun(trimmed);
}

QString LowerCaseWords(const QString& text, const QStringList& words) {
    QString result = text;
    for (const QString& word : words)
        result.replace(word, word.toLower());
    return result;
}

QString MaskWordChars(const QString& text, QChar character) {
    QString result = text;
    std::ranges::replace_if(
        result, [](QChar old) { return old.isLetter() || old.isDigit(); }, character);
    return result;
}

QString BracketReservedFieldNames(const QString& text) {
    QString result = text;
    for (const QString& name : {u"Date"_s, u"Time"_s, u"DateTime"_s, u"Type"_s, u"Count"_s,
                                u"Number"_s, u"Order"_s, u"Yes"_s, u"No"_s})
        for (const auto& [before, after] :
             {std::pair(u" "_s, u", "_s), std::pair(u"."_s, u","_s), std::pair(u"."_s, u" "_s)})
            result.replace(before + name + after, before + u'[' + name + u']' + after,
                           Qt::CaseInsensitive);
    return result;
}
