#pragma once

#include <QString>

/// A text as part of a LIKE pattern of the database, where it stands for itself.
QString EscapeLike(const QString& text);

/// The program's wildcards "*", "?" and "#" in the form of the database, for the text behind LIKE.
/// Between square brackets they stand for themselves: "a[#]*".
QString ConvertLikeWildcards(const QString& pattern);
/// A statement with the program's wildcards in its patterns, as the database wants it: only the
/// text behind each LIKE changes.
QString ConvertLikePatterns(const QString& sql);
