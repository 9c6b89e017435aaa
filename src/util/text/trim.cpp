#include "util/text/trim.h"

#include "util/text/match.h"

#include <QStringBuilder>

QString TrimAll(const QString& text, QStringView more) {
    const auto goes = [&](QChar character) {
        return character.isSpace() || more.contains(character);
    };
    qsizetype begin = 0;
    qsizetype end = text.size();
    while (begin < end && goes(text[begin]))
        ++begin;
    while (end > begin && goes(text[end - 1]))
        --end;
    return text.sliced(begin, end - begin);
}

QString WithoutBlanksBehind(const QString& text) {
    qsizetype end = text.size();
    while (end > 0 && text[end - 1].isSpace())
        --end;
    return end > 0 ? text.first(end) : text;
}

QString CutPrefix(const QString& text, QStringView prefix, bool matchCase) {
    return StartsWith(text, prefix, matchCase) ? text.sliced(prefix.size()) : text;
}

QString CutAnyPrefix(const QString& text, bool matchCase, const QStringList& prefixes) {
    for (const QString& prefix : prefixes)
        if (!prefix.isEmpty() && StartsWith(text, prefix, matchCase))
            return text.sliced(prefix.size());
    return text;
}

QString CutSuffix(const QString& text, QStringView suffix, bool matchCase, bool trim) {
    const QString rest = EndsWith(text, suffix, matchCase) ? text.chopped(suffix.size()) : text;
    return trim ? rest.trimmed() : rest;
}

QString CutAnySuffix(const QString& text, bool matchCase, const QStringList& suffixes) {
    for (const QString& suffix : suffixes)
        if (!suffix.isEmpty() && EndsWith(text, suffix, matchCase))
            return text.chopped(suffix.size());
    return text;
}

QString CutPrefixAndSuffix(const QString& text, QStringView prefix, QStringView suffix,
                           bool matchCase) {
    return CutSuffix(CutPrefix(text, prefix, matchCase), suffix, matchCase, true);
}

QString StripPrefixes(const QString& text, bool matchCase, const QStringList& prefixes) {
    QString rest = text.trimmed();
    while (true) {
        const QString shorter = CutAnyPrefix(rest, matchCase, prefixes);
        if (shorter.size() == rest.size())
            return rest;
        rest = shorter.trimmed();
    }
}

QString StripSuffixes(const QString& text, bool matchCase, const QStringList& suffixes) {
    QString rest = text;
    while (true) {
        const QString shorter = CutAnySuffix(rest, matchCase, suffixes);
        if (shorter.size() == rest.size())
            return rest;
        rest = shorter.trimmed();
    }
}

QString StripPrefixesAndSuffixes(const QString& text, bool matchCase, const QStringList& strings) {
    return StripSuffixes(StripPrefixes(text, matchCase, strings), matchCase, strings);
}

QString ReplacePrefix(const QString& text, QStringView prefix, QStringView replacement,
                      bool matchCase) {
    return StartsWith(text, prefix, matchCase) ? replacement % text.sliced(prefix.size()) : text;
}

QString ReplaceSuffix(const QString& text, bool matchCase, QStringView suffix,
                      QStringView replacement) {
    return EndsWith(text, suffix, matchCase) ? text.chopped(suffix.size()) % replacement : text;
}

QString AddSuffixIfMissing(const QString& text, QStringView suffix) {
    return EndsWith(text, suffix, true) ? text : text % suffix;
}

QString TrimTrailingDigits(const QString& text) {
    qsizetype end = text.size();
    while (end > 0 && text[end - 1].isDigit())
        --end;
    return text.first(end);
}
