#pragma once

struct ChartData;
class QPainter;
class QRectF;

/// Paints a pie for each series, with a slice for each value above zero. The legend is the series'
/// name under its pie. Slices that are too thin to be seen are joined into grey ones.
void PaintChartPies(QPainter& painter, const QRectF& place, const ChartData& chart);
