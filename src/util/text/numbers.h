#pragma once

#include <QString>
#include <QStringView>

/// Returns the number before the first "," or ".". Returns 0 when there is no number or it does not
/// fit into 32 bits.
int TextToLong(const QString& text);

/// Returns the number at the beginning of a cell's text. Ignores blanks and quotation marks, and
/// accepts "," and "." as decimal sign.
double TextToDouble(const QString& text);

/// Returns true for "True", "Да" and "Yes" in any letter case, and for a text that begins with a
/// number other than 0.
bool TextToBoolean(const QString& text);

/// Returns the first run of digits, which may contain the characters of `allowed`.
QString GetFirstNumber(const QString& text, QStringView allowed = {});
/// Returns the digits at the end of the trimmed text. With `skipBlanks` they may be divided by
/// blanks.
QString GetTrailingNumber(const QString& text, bool skipBlanks = false);

/// Returns the position at which something of this size is centred between start and end.
constexpr double CenterOffset(double size, double start, double end) {
    return start + (end - start - size) / 2;
}

/// Returns a random text of lower-case Latin letters, of digits, or of both when the flags are
/// equal.
QString RandomText(int shortest, int longest, bool letters = false, bool digits = false);
