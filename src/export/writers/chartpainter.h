#pragma once

#include "export/writers/chartdata.h"

#include <QColor>

class QPainter;
class QRectF;

/// Paints the chart on white, in the family of the painter's font. Texts and gaps are measured in
/// the painter's units, which should be about as large as the pixels of a screen.
void PaintChart(QPainter& painter, const QRectF& place, const ChartData& chart);

/// Series count from 0.
QColor ChartSeriesColor(qsizetype series);
