#pragma once

#include <QString>
#include <QStringView>

/// The number before the first "," or "."; 0 when that is none or needs more than 32 bits.
int TextToLong(const QString& text);

/// The number that a cell shows: blanks, quotation marks and what follows it do not matter, and the
/// decimal sign may be "," or ".".
double TextToDouble(const QString& text);

/// "True", "Да" and "Yes" in any letter case, or a number other than 0 at the beginning.
bool TextToBoolean(const QString& text);

/// The first run of digits; the characters of `allowed` may stand inside it.
QString GetFirstNumber(const QString& text, QStringView allowed = {});
/// The digits at the end of the trimmed text, with `skipBlanks` across blanks.
QString GetTrailingNumber(const QString& text, bool skipBlanks = false);

/// Where a thing of that size begins when it stands in the middle.
constexpr double CenterOffset(double size, double start, double end) {
    return start + (end - start - size) / 2;
}

/// Lower-case Latin letters, digits, or either when both flags are equal.
QString RandomText(int shortest, int longest, bool letters = false, bool digits = false);
