#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// The program's own wildcards, another thing than LIKE of the database: `*` any run, `?` one
/// character, `#` one digit, `[a-c]` one character of the class, `[!a-c]` one outside it; `[[]`
/// stands for "[", `[]` for nothing, a "]" or "[" without its partner for itself. A range is one of
/// character codes: `[A-z]` holds "_" and `[А-я]` lacks Ё and ё. Without `matchCase` text and
/// pattern are upper-cased, and `[A-z]` acts as `[A-Z]`.
bool IsLike(QStringView text, QStringView pattern, bool matchCase = false);
bool IsLikeAny(QStringView text, bool matchCase, const QStringList& patterns);

/// Whether a typed text holds any of `* [ ] ! ? #`.
bool HasLikeWildcards(QStringView text);

/// A place in a text, counted from 1; 0 when there is none.
struct TextMatch {
    qsizetype position = 0;
    qsizetype length = 0;

    explicit operator bool() const { return position > 0; }
};

/// The first place from `start` on where the pattern matches, and the shortest text that it
/// matches there. A pattern between two `[!A-zА-я0-9_]` is searched as a whole word, without its
/// neighbours.
TextMatch MatchPattern(QStringView text, QStringView pattern, bool matchCase = false,
                       qsizetype start = 1);
qsizetype FindPattern(QStringView text, QStringView pattern, bool matchCase = false,
                      qsizetype start = 1);

/// Replaces from left to right; a count below 0 replaces every match.
QString ReplacePatternMatches(const QString& text, bool matchCase, QStringView pattern,
                              QStringView replacement, int count = -1);

/// Takes the first text that matches, and removes that text as often as asked.
QString RemovePatternMatch(const QString& text, QStringView pattern, bool matchCase = false,
                           int count = 1);

/// Without the characters of the class, letter case as written, and without those of `more`.
QString RemoveCharsLike(const QString& text, QStringView characterClass, QStringView more = {});
