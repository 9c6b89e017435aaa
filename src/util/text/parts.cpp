/*
 * Cuts texts at separators, markers and wildcard patterns. Most cuts take two steps: Find,
 * FindLast or MatchPattern yields a TextMatch, then Before or After slices the text there and
 * applies `whole`, `trim` and `keep`. Positions count from 1 so that 0 can mean "missing", and 1
 * is subtracted just before slicing. The functions that take a list repeat these steps for each
 * entry, either stopping at the first hit or passing the shortened text on.
 */
#include "util/text/parts.h"

#include "util/text/match.h"
#include "util/text/patterns.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

TextMatch Find(QStringView text, QStringView separator, const CutOptions& options) {
    if (separator.isEmpty())
        return {};
    // `start` moves only the search, not the cut: Before still returns the text from its first
    // character. Values below 1 act as 1.
    const qsizetype from = std::max<qsizetype>(options.start, 1) - 1;
    // A failed indexOf gives -1, which becomes position 0 and makes the TextMatch false. The
    // length is filled in even then, so test the match before using it.
    return {text.indexOf(separator, from, CaseOf(options.matchCase)) + 1, separator.size()};
}

TextMatch FindLast(QStringView text, QStringView separator, const CutOptions& options) {
    if (separator.isEmpty())
        return {};
    const qsizetype at = text.lastIndexOf(separator, CaseOf(options.matchCase));
    // The last occurrence is sought in the whole text and dropped if it lies before `start`.
    // Earlier ones would lie before it too, so no second search is needed.
    return {at + 1 < options.start ? 0 : at + 1, separator.size()};
}

TextMatch Moved(TextMatch found, int offset, const QString& text) {
    // The range ends one behind the last character, so that Before and After can slice without
    // leaving the text. In "abc" a position moved to 9 becomes 4: the text before is "abc" and the
    // text after is empty.
    if (found)
        found.position = std::clamp<qsizetype>(found.position + offset, 1, text.size() + 1);
    return found;
}

QString Trimmed(const QString& text, const CutOptions& options) {
    return options.trim ? text.trimmed() : text;
}

QString Before(const QString& text, TextMatch found, const CutOptions& options) {
    if (!found)
        return options.whole ? Trimmed(text, options) : QString();
    // For "a=b" cut at "=", the position is 2 and the length 1, so the result is "a", or "a=" with
    // `keep`.
    const qsizetype length = found.position - 1 + (options.keep ? found.length : 0);
    return Trimmed(text.first(length), options);
}

QString After(const QString& text, TextMatch found, const CutOptions& options) {
    if (!found)
        return options.whole ? Trimmed(text, options) : QString();
    const qsizetype begin = found.position - 1 + (options.keep ? 0 : found.length);
    return Trimmed(text.sliced(begin), options);
}

}  // namespace

QString GetTextBefore(const QString& text, QStringView separator, const CutOptions& options) {
    return Before(text, Find(text, separator, options), options);
}

QString GetTextBeforeLast(const QString& text, QStringView separator, const CutOptions& options) {
    return Before(text, FindLast(text, separator, options), options);
}

QString GetTextBeforeNth(const QString& text, QStringView separator, int n,
                         const CutOptions& options) {
    TextMatch found;
    CutOptions next = options;
    // Each search begins behind the previous hit, so "a.b.c" with n = 2 finds positions 2 and 4
    // and gives "a.b". With fewer than n hits, or n below 1, `found` is false and `whole` decides
    // the result.
    for (int i = 0; i < n && (i == 0 || found); ++i) {
        found = Find(text, separator, next);
        next.start = found.position + found.length;
    }
    return Before(text, found, options);
}

QString GetTextAfter(const QString& text, QStringView marker, const CutOptions& options) {
    return After(text, Find(text, marker, options), options);
}

QString GetTextAfterLast(const QString& text, QStringView separator, const CutOptions& options) {
    return After(text, FindLast(text, separator, options), options);
}

QString GetTextBeforePattern(const QString& text, QStringView pattern, const CutOptions& options,
                             int offset) {
    const TextMatch found = MatchPattern(text, pattern, options.matchCase, options.start);
    return Before(text, options.keep ? found : Moved(found, offset, text), options);
}

QString GetTextAfterPattern(const QString& text, QStringView pattern, const CutOptions& options,
                            int offset) {
    TextMatch found = MatchPattern(text, pattern, options.matchCase, options.start);
    // With length 0, After cuts at the start of the match whether or not `keep` is set. In "No 12
    // x" the pattern "#" matches at 4, which gives "12 x", or "2 x" with offset 1.
    found.length = 0;
    return After(text, Moved(found, offset, text), options);
}

QString GetTextBeforeAny(const QString& text, bool matchCase, const QStringList& separators) {
    // The order of the list decides: "a,b;c" with ";" before "," gives "a,b".
    for (const QString& separator : separators)
        if (const TextMatch found = Find(text, separator, {.matchCase = matchCase}))
            return Before(text, found, {});
    return text;
}

QString GetTextAfterAny(const QString& text, const QStringList& markers,
                        const CutOptions& options) {
    for (const QString& marker : markers)
        if (const TextMatch found = Find(text, marker, options))
            return After(text, found, options);
    // The empty match lets After choose between the whole text and an empty one, as for a single
    // marker.
    return After(text, {}, options);
}

QString GetTextAfterLastOfAny(const QString& text, bool matchCase, const QStringList& separators) {
    QString result = text;
    // Needs `whole`, as otherwise one missing separator would empty the result for the rest of the
    // list. "a/b.c" with "/" and "." becomes "b.c" and then "c".
    for (const QString& separator : separators)
        result = GetTextAfterLast(result, separator, {.matchCase = matchCase, .whole = true});
    return result;
}

QString TrimAtAnyOf(const QString& text, bool matchCase, const QStringList& separators) {
    QString result = text.trimmed();
    // Each cut works on what the last one left, so the earliest separator wins whatever the order:
    // "12.5,7" becomes "12.5" and then "12". A blank before the separator stays, since trimming
    // happens only once, at the beginning.
    for (const QString& separator : separators)
        result = GetTextBefore(result, separator, {.matchCase = matchCase, .whole = true});
    return result;
}

QString GetTextBetween(const QString& text, QStringView startMarker, QStringView endMarker,
                       const BetweenOptions& options) {
    const TextMatch start =
        Find(text, startMarker, {.matchCase = options.matchCase, .start = options.start});
    QString part;
    if (start) {
        const qsizetype inside = start.position + start.length;
        const TextMatch end =
            Find(text, endMarker, {.matchCase = options.matchCase, .start = inside});
        const qsizetype from = options.keepStart ? start.position : inside;
        // `from` and `to` count from 1, and `to` is exclusive. In "a[b]c" they are 3 and 4, which
        // gives "b"; with both markers kept they are 2 and 5, which gives "[b]".
        qsizetype to = end ? end.position : text.size() + 1;
        if (end && options.keepEnd)
            to += end.length;
        part = text.sliced(from - 1, to - from);
    }
    // An empty part between two markers that were found also leads to the fallback.
    if (!part.isEmpty())
        return part;
    return options.whole && options.fallback.isEmpty() ? text : options.fallback;
}

QString GetQuotedPart(const QString& text, QStringView delimiter, QStringView secondDelimiter) {
    for (const QStringView mark : {delimiter, secondDelimiter}) {
        // Without `whole`, a missing opening or closing mark gives an empty part, so the second
        // delimiter is tried.
        const QString rest = GetTextAfter(text, mark, {.matchCase = true});
        const QString part = GetTextBefore(rest, mark, {.matchCase = true});
        if (!part.isEmpty())
            return part;
    }
    return {};
}

int CountParts(QStringView text, QStringView separator, bool matchCase) {
    // QStringView::count also counts occurrences that overlap.
    int count = 0;
    // An empty separator must not enter the loop: it would be found at the same place again and
    // again.
    qsizetype at = separator.isEmpty() ? -1 : text.indexOf(separator, 0, CaseOf(matchCase));
    for (; at >= 0; at = text.indexOf(separator, at + separator.size(), CaseOf(matchCase)))
        ++count;
    return count;
}

QString GetFirstFoundOfAny(QStringView text, const QStringList& strings) {
    QString first;
    qsizetype firstAt = text.size();
    for (const QString& string : strings) {
        const qsizetype at = string.isEmpty() ? -1 : text.indexOf(string);
        // The strict comparison lets the earlier list entry win when two begin at the same place:
        // "a" before "ab" gives "a".
        if (at >= 0 && at < firstAt) {
            first = string;
            firstAt = at;
        }
    }
    return first;
}

qsizetype FindClosingParenthesis(QStringView text, qsizetype opening) {
    int depth = 0;
    // `opening` counts from 1, so used as an index it already points behind the "(", and `depth`
    // counts only nested pairs. In "f(a(b)c)" with opening 2 the result is 8. An opening of 0,
    // meaning not found, gives 0.
    for (qsizetype at = opening; opening > 0 && at < text.size(); ++at) {
        if (text[at] == u'(')
            ++depth;
        else if (text[at] == u')' && depth-- == 0)
            return at + 1;
    }
    return 0;
}
