#pragma once

#include <QRect>
#include <QString>

class QPainter;

/// Draws a text in at most so many lines, broken between words. Only whole lines are drawn, and
/// what has no room ends in "…".
void DrawText(QPainter& painter, const QRect& rect, Qt::Alignment alignment, const QString& text,
              int lines = 1);
