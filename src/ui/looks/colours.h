#pragma once

#include <QColor>

class QPalette;

/// Colours are stored as numbers: red + 256 * green + 65536 * blue. &H80000000 plus a number stands
/// for a system colour, which depends on the user's palette.
namespace SystemColor {
inline constexpr int Window = int(0x80000005);
inline constexpr int WindowText = int(0x80000008);
inline constexpr int Workspace = int(0x8000000C);
inline constexpr int ButtonFace = int(0x8000000F);
inline constexpr int ButtonShadow = int(0x80000010);
inline constexpr int TipBackground = int(0x80000018);
}  // namespace SystemColor

/// Accepts system colours as negative numbers and as positive ones above 2147483647.
QColor ToColor(qint64 number);
int ToColorNumber(const QColor& color);

/// Returns the text colour if it is legible on the background. Otherwise it returns the same hue
/// with its lightness inverted, or black or white. This is needed since stored backgrounds are
/// light, while a dark palette has light texts.
QColor LegibleOn(const QColor& background, const QColor& text);

/// Mixes two colours. `part` is the share of `front`, from 0 to 1.
QColor Blend(const QColor& back, const QColor& front, double part);

/// Returns the background of the current row in a table whose other rows have the colour `base`.
QColor CurrentRowColor(const QColor& base, const QPalette& palette);
