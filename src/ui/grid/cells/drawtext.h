#pragma once

#include <QRect>
#include <QString>

class QFont;
class QPaintDevice;
class QPainter;

/// Draws a text in at most `lines` lines, which are broken between words. Only whole lines are
/// drawn, and a text that is too long ends in "…". Where there may be several lines, tabs stay.
void DrawText(QPainter& painter, const QRect& rect, Qt::Alignment alignment, const QString& text,
              int lines = 1);

/// Returns how many lines `DrawText` needs for the whole text.
int CountLines(const QString& text, int width, const QFont& font, QPaintDevice& device);

/// Returns `count` of these lines, beginning with the line `first`.
QString LinesOf(const QString& text, int first, int count, int width, const QFont& font,
                QPaintDevice& device);
