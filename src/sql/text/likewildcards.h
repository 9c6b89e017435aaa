#pragma once

#include <QString>

/// Escapes a text so that it stands for itself in a LIKE pattern of the database.
QString EscapeLike(const QString& text);

/// Converts the program's wildcards "*", "?" and "#" to those of the database's LIKE. Between
/// square brackets they are plain characters: "a[#]*".
QString ConvertLikeWildcards(const QString& pattern);
/// Returns the pattern of the program that `ConvertLikeWildcards` turns into this one.
QString ToProgramWildcards(const QString& databasePattern);
/// Converts the program's wildcards in a statement. Only the text behind each LIKE changes.
QString ConvertLikePatterns(const QString& sql);
