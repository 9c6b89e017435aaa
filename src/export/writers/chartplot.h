#pragma once

struct ChartData;
class QPainter;
class QRectF;

/// Paints the axes and the bars, lines, areas or steps of a chart that has series. With more
/// records than pixels, each column of pixels shows the least and the greatest of its values.
void PaintChartPlot(QPainter& painter, const QRectF& place, const ChartData& chart);
