#pragma once

#include <QColor>

class QPalette;

/// Colours are stored as numbers: red + 256 * green + 65536 * blue, or &H80000000 and the number
/// of a system colour, which follows the user's palette.
namespace SystemColor {
inline constexpr int Window = int(0x80000005);
inline constexpr int WindowText = int(0x80000008);
inline constexpr int Workspace = int(0x8000000C);
inline constexpr int ButtonFace = int(0x8000000F);
inline constexpr int ButtonShadow = int(0x80000010);
inline constexpr int TipBackground = int(0x80000018);
}  // namespace SystemColor

/// Takes system colours as negative numbers and as positive ones above 2147483647.
QColor ToColor(qint64 number);
int ToColorNumber(const QColor& color);

/// The text colour when it can be read on the background, else its hue as light as it was dark, or
/// black or white: stored backgrounds are light, and a dark palette has light texts.
QColor LegibleOn(const QColor& background, const QColor& text);

/// `part`: how much of the front is seen, from 0 to 1.
QColor Blend(const QColor& back, const QColor& front, double part);

/// Behind the row of a table that the user is in, whose others have `base`.
QColor CurrentRowColor(const QColor& base, const QPalette& palette);
