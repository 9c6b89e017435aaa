#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// One string after the other.
QString ReplaceAllOf(const QString& text, bool matchCase, const QString& replacement,
                     const QStringList& strings);
QString RemoveAllOf(const QString& text, bool matchCase, const QStringList& strings);

/// Cuts the last occurrence out, `count` times; below 0 until none is left.
QString RemoveLastOccurrences(const QString& text, QStringView part, bool matchCase = false,
                              int count = 1);

/// Only the digits and the characters of `more`.
QString KeepNumberChars(const QString& text, QStringView more = {});

/// CR LF, CR and LF alike. With `collapse` every pair of blanks then becomes one, in one pass:
/// four become two.
QString ReplaceLineBreaks(const QString& text, const QString& replacement, bool collapse = false);
/// Only a CR with neither CR nor LF beside it.
QString ReplaceLoneCarriageReturns(const QString& text, const QString& replacement);

/// Undoes the shift of character codes in which the program stores its paths.
QString UnshiftCharCodes(const QString& text, int amount);
