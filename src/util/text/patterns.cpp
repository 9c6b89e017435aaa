/*
 * Matches wildcard patterns and uses the matches to search, replace and remove. Match is the
 * engine: it walks through text and pattern together and asks SignMatches about single characters,
 * which leaves bracket classes to ClassHolds. IsLike runs it over the whole text, MatchPattern
 * looks for the first place that fits, and the replacing and removing functions build on these
 * two. Match takes positions from 0, but a TextMatch counts from 1.
 */
#include "util/text/patterns.h"

#include "util/text/words.h"

#include <algorithm>

namespace {

QChar Folded(QChar character, bool matchCase) {
    return matchCase ? character : character.toUpper();
}

/// Returns whether a class such as [a-c] matches the character. `members` is the text between the
/// brackets.
bool ClassHolds(QStringView members, QChar character, bool matchCase) {
    // A "!" on its own is an ordinary member, so [!] matches "!". `character` must arrive already
    // folded, as SignMatches does it.
    const bool excludes = members.size() > 1 && members.front() == u'!';
    if (excludes)
        members = members.sliced(1);
    for (qsizetype i = 0; i < members.size(); ++i) {
        const QChar first = Folded(members[i], matchCase);
        // A "-" makes a range only with a character on both sides, so in [a-] it stands for
        // itself. For a single member `i` stays put and both bounds are the same character.
        const bool isRange = i + 2 < members.size() && members[i + 1] == u'-';
        if (isRange)
            i += 2;
        if (first <= character && character <= Folded(members[i], matchCase))
            return !excludes;
    }
    return excludes;
}

/// Returns whether the element of the pattern at `place` matches the character, and moves `place`
/// behind that element.
bool SignMatches(QStringView pattern, qsizetype& place, QChar character, bool matchCase) {
    const QChar sign = pattern[place++];
    character = Folded(character, matchCase);
    if (sign == u'[') {
        // Without a closing "]" the "[" falls through to the last line and is compared as an
        // ordinary character.
        const qsizetype end = pattern.indexOf(u']', place);
        if (end >= 0) {
            const QStringView members = pattern.sliced(place, end - place);
            place = end + 1;
            return ClassHolds(members, character, matchCase);
        }
    }
    if (sign == u'?')
        return true;
    if (sign == u'#')
        return character >= u'0' && character <= u'9';
    return Folded(sign, matchCase) == character;
}

// WholeText must use up the text, while FirstMatch stops as soon as the pattern is used up. So a
// "*" at the end takes nothing in a search: "a*" finds just "a" in "abc".
enum class Scope { WholeText, FirstMatch };

/// After a mismatch, only the last "*" is extended by one character; earlier ones need not change.
/// So the time is at most the length of the text times that of the pattern.
TextMatch Match(QStringView text, QStringView pattern, bool matchCase, qsizetype from,
                Scope scope) {
    const bool whole = scope == Scope::WholeText;
    qsizetype begin = from;
    qsizetype at = from;
    qsizetype place = 0;
    // The place behind the last "*". A search works as if the pattern began with one.
    qsizetype behindStar = whole ? -1 : 0;
    qsizetype retry = from;

    // For "abab" and "*ab" as a whole text, the pattern is used up at 2 with text left over. The
    // star then takes one character more, "b" fails against "a", and the next try from 2 reaches
    // the end.
    while (true) {
        if (place == pattern.size()) {
            if (!whole || at == text.size())
                return {begin + 1, at - begin};
        } else if (pattern[place] == u'*') {
            behindStar = ++place;
            retry = at;
            if (whole && place == pattern.size())
                return {begin + 1, text.size() - begin};
            continue;
        } else if (pattern[place] == u'[' && pattern.sliced(place).startsWith(u"[]")) {
            // "[]" uses up no character, so it must be handled before the check for the end of the
            // text.
            place += 2;
            continue;
        } else if (at == text.size()) {
            // The rest of the pattern needs another character, and a later start would leave even
            // less text, so no retry can help.
            return {};
        } else if (SignMatches(pattern, place, text[at], matchCase)) {
            ++at;
            continue;
        }
        // Reached after a mismatch, or when a whole-text pattern ended too early. Without a "*" to
        // extend, the comparison has failed.
        if (behindStar < 0)
            return {};
        place = behindStar;
        at = ++retry;
        // 0 stands for the implied star of a search, so the match itself starts later. Once a real
        // "*" has been passed, `behindStar` is above 0 and the beginning stays fixed.
        if (behindStar == 0)
            begin = at;
    }
}

}  // namespace

bool IsLike(QStringView text, QStringView pattern, bool matchCase) {
    // A match of an empty text has length 0 but position 1, so it still converts to true.
    return bool(Match(text, pattern, matchCase, 0, Scope::WholeText));
}

bool IsLikeAny(QStringView text, bool matchCase, const QStringList& patterns) {
    return std::ranges::any_of(
        patterns, [&](const QString& pattern) { return IsLike(text, pattern, matchCase); });
}

bool HasLikeWildcards(QStringView text) {
    return std::ranges::any_of(
        text, [](QChar character) { return QStringView(u"*[]!?#").contains(character); });
}

TextMatch MatchPattern(QStringView text, QStringView pattern, bool matchCase, qsizetype start) {
    const QStringView border = u"[!A-zА-я0-9_]";
    // The size check leaves at least one character for the word and keeps the two borders from
    // overlapping.
    if (pattern.size() > 2 * border.size() && pattern.startsWith(border) &&
        pattern.endsWith(border)) {
        const QStringView word = pattern.sliced(border.size(), pattern.size() - 2 * border.size());
        return {FindWord(text, word, matchCase, start), word.size()};
    }
    start = std::max<qsizetype>(start, 1);
    // An empty text has no valid start, so here even "*" finds nothing in it, although IsLike
    // accepts it.
    return start > text.size() ? TextMatch()
                               : Match(text, pattern, matchCase, start - 1, Scope::FirstMatch);
}

qsizetype FindPattern(QStringView text, QStringView pattern, bool matchCase, qsizetype start) {
    return MatchPattern(text, pattern, matchCase, start).position;
}

QString ReplacePatternMatches(const QString& text, bool matchCase, QStringView pattern,
                              QStringView replacement, int count) {
    QString result;
    qsizetype done = 0;
    // The search runs over the original text from `done`, so inserted replacements are not matched
    // again: "a1b22" with "#" and "x" gives "axbxx". A negative count doesn't reach 0, so the loop
    // ends when no match is left.
    for (; count != 0; --count) {
        const TextMatch match = MatchPattern(text, pattern, matchCase, done + 1);
        // A pattern such as "*" matches an empty text at every place.
        if (!match || match.length == 0)
            break;
        result += QStringView(text).sliced(done, match.position - 1 - done);
        result += replacement;
        done = match.position - 1 + match.length;
    }
    return result + text.sliced(done);
}

QString RemovePatternMatch(const QString& text, QStringView pattern, bool matchCase, int count) {
    const TextMatch match = MatchPattern(text, pattern, matchCase);
    if (!match || match.length == 0)
        return text;
    const QString found = text.sliced(match.position - 1, match.length);
    QString result = text;
    qsizetype at = match.position - 1;
    for (; count != 0 && at >= 0; --count) {
        result.remove(at, found.size());
        // Searches on from the gap, so an occurrence that begins before it and arises through the
        // removal stays: removing "ab" from "aabb" leaves "ab", whatever the count.
        at = result.indexOf(found, at);
    }
    return result;
}

QString RemoveCharsLike(const QString& text, QStringView characterClass, QStringView more) {
    QString result = text;
    result.removeIf([&](QChar character) {
        // Each character is compared as a text of its own, so `characterClass` must describe
        // exactly one character. "a1b-2" with [0-9] and "-" in `more` gives "ab".
        return more.contains(character) || IsLike(QStringView(&character, 1), characterClass, true);
    });
    return result;
}
