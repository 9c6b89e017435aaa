/*
 * Lays out a chart within a rectangle, from the outside in. The title takes its room from the top
 * and the legend from the right, both by shrinking the same free rectangle, and what is left goes
 * to the pies or to the plot. The order of these steps therefore decides the layout. Pies get no
 * legend here, as they write the names themselves. The painter's state is saved before the first
 * change and restored at the end.
 */
#include "export/writers/chartpainter.h"

#include "export/writers/chartpies.h"
#include "export/writers/chartplot.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr int TextSize = 12;
constexpr int TitleSize = 17;
constexpr double Margin = 14;
constexpr double Swatch = 11;

void SetTextSize(QPainter& painter, int size, bool bold) {
    QFont font = painter.font();
    font.setPixelSize(size);
    font.setBold(bold);
    painter.setFont(font);
}

// These two take their room from `free`.

void PaintTitle(QPainter& painter, QRectF& free, const QString& title) {
    SetTextSize(painter, TitleSize, true);
    const QFontMetricsF metrics(painter.font());
    painter.drawText(free, Qt::AlignHCenter | Qt::TextSingleLine,
                     metrics.elidedText(title, Qt::ElideRight, free.width()));
    free.setTop(free.top() + metrics.height() + Margin / 2);
}

void PaintLegend(QPainter& painter, QRectF& free, const ChartData& chart) {
    const QFontMetricsF metrics(painter.font());
    double width = 0;
    for (const ChartData::Series& series : chart.series)
        width = std::max(width, metrics.horizontalAdvance(series.name) + 2);
    width = std::min(width, free.width() / 4);
    const double count = double(chart.series.size());
    // Many series move their lines closer together to stay inside: 20 of them in 200 units get at
    // most 10 each.
    const double line = std::min(metrics.height() * 1.4, free.height() / count);

    QRectF text(free.right() - width, free.center().y() - count * line / 2, width, line);
    for (qsizetype i = 0; i < std::ssize(chart.series); ++i, text.translate(0, line)) {
        const QColor color = ChartSeriesColor(i);
        const QRectF swatch(text.left() - Swatch * 1.5, text.center().y() - Swatch / 2, Swatch,
                            Swatch);
        // The second square is one unit smaller on each side, which leaves a dark border of the
        // first.
        painter.fillRect(swatch, color.darker());
        painter.fillRect(swatch.adjusted(1, 1, -1, -1), color);
        painter.drawText(text, Qt::AlignVCenter | Qt::TextSingleLine,
                         metrics.elidedText(chart.series[i].name, Qt::ElideRight, width));
    }
    free.setRight(text.left() - Swatch * 1.5 - Margin);
}

}  // namespace

void PaintChart(QPainter& painter, const QRectF& place, const ChartData& chart) {
    painter.fillRect(place, Qt::white);
    QRectF free = place.adjusted(Margin, Margin, -Margin, -Margin);
    // Leaving before the save means that nothing has to be restored. It also keeps the legend from
    // dividing by zero series.
    if (chart.series.empty() || free.isEmpty())
        return;
    painter.save();
    // Intersecting keeps a clip that the caller has set.
    painter.setClipRect(place, Qt::IntersectClip);
    painter.setPen(Qt::black);
    if (!chart.title.isEmpty())
        PaintTitle(painter, free, chart.title);
    // The title leaves its large bold font behind, and the texts below it are measured with this
    // one.
    SetTextSize(painter, TextSize, false);
    if (chart.kind == ChartData::Kind::Pie) {
        PaintChartPies(painter, free, chart);
    } else {
        if (chart.legend)
            PaintLegend(painter, free, chart);
        PaintChartPlot(painter, free, chart);
    }
    painter.restore();
}

QColor ChartSeriesColor(qsizetype series) {
    constexpr QRgb colors[] = {0x00FF00, 0x0000FF, 0xFF0000, 0xFF00FF, 0xFFB000, 0x00B8C8,
                               0x8050C0, 0x906030, 0x808080, 0x207040, 0xF090A0, 0x90B0F0};
    // The twelve colours repeat, so series 12 looks like series 0.
    return colors[series % std::ssize(colors)];
}
