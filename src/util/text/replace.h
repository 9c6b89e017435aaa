#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// Replaces the strings one after the other, so a later one can match what an earlier one left.
QString ReplaceAllOf(const QString& text, bool matchCase, const QString& replacement,
                     const QStringList& strings);
QString RemoveAllOf(const QString& text, bool matchCase, const QStringList& strings);

/// Removes the last `count` occurrences, or all of them when `count` is below 0.
QString RemoveLastOccurrences(const QString& text, QStringView part, bool matchCase = false,
                              int count = 1);

/// Removes all characters but the digits and those of `more`.
QString KeepNumberChars(const QString& text, QStringView more = {});

/// Replaces every CR LF, CR and LF. With `collapse` it then replaces each pair of blanks by one
/// blank, in a single pass, so that four blanks become two.
QString ReplaceLineBreaks(const QString& text, const QString& replacement, bool collapse = false);
/// Replaces each CR that has no CR or LF beside it.
QString ReplaceLoneCarriageReturns(const QString& text, const QString& replacement);

/// Decodes a text whose character codes were all increased by `amount`.
QString UnshiftCharCodes(const QString& text, int amount);
