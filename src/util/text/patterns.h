#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// Compares a whole text with a pattern that has the program's own wildcards, which differ from the
/// LIKE of the database: `*` matches any text, `?` one character, `#` one digit, `[a-c]` one
/// character of the class, `[!a-c]` one outside it, and `[[]` a "[". `[]` matches an empty text,
/// and a single "[" or "]" matches itself. Ranges follow the character codes: `[A-z]` includes "_",
/// and `[А-я]` lacks Ё and ё. Without `matchCase` both text and pattern are turned into upper case
/// first, so `[A-z]` acts as `[A-Z]`.
bool IsLike(QStringView text, QStringView pattern, bool matchCase = false);
bool IsLikeAny(QStringView text, bool matchCase, const QStringList& patterns);

/// Returns whether the text contains any of `* [ ] ! ? #`.
bool HasLikeWildcards(QStringView text);

/// A place in a text, counted from 1. The position is 0 when nothing was found.
struct TextMatch {
    qsizetype position = 0;
    qsizetype length = 0;

    explicit operator bool() const { return position > 0; }
};

/// Returns the first match at or after `start`, as short as possible. For a pattern between two
/// `[!A-zА-я0-9_]` it looks for the inner text as a whole word, and the match does not include the
/// characters beside it.
TextMatch MatchPattern(QStringView text, QStringView pattern, bool matchCase = false,
                       qsizetype start = 1);
qsizetype FindPattern(QStringView text, QStringView pattern, bool matchCase = false,
                      qsizetype start = 1);

/// Replaces the first `count` matches, or all of them when `count` is below 0.
QString ReplacePatternMatches(const QString& text, bool matchCase, QStringView pattern,
                              QStringView replacement, int count = -1);

/// Finds the first text that matches, and removes the first `count` occurrences of exactly that
/// text.
QString RemovePatternMatch(const QString& text, QStringView pattern, bool matchCase = false,
                           int count = 1);

/// Removes the characters that match the class, whose letter case counts, and those of `more`.
QString RemoveCharsLike(const QString& text, QStringView characterClass, QStringView more = {});
