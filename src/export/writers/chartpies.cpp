/*
 * Splits the place into equal cells, one for each series, and paints a pie into each. Within a
 * cell the room for texts is taken off first, the rest gives the radius, and the radius decides
 * which slices are too thin to stand alone. Slices are filled clockwise from the top, the rim is
 * drawn over their edges, and the labels go around it.
 */
#include "export/writers/chartpies.h"

#include "export/writers/chartdata.h"

#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double Gap = 8;
constexpr double LabelRoom = 60;
constexpr double NameRoom = 180;
/// In pixels along the rim.
constexpr double ThinnestSlice = 2;

/// A part of a full turn, clockwise from the top.
struct PieSlice {
    double start;
    double size;
    qsizetype record;  ///< -1 for several thin ones.
};

// Values {98, 1, 1} with a thinnest share of 0.02 give a slice of 0.98 and then a grey one, which
// begins at 0.98 and grows from 0.01 to 0.02. Thin slices join only when no thick one lies between
// them. Without a value above zero the list stays empty, and nothing is divided by the total of
// zero.
std::vector<PieSlice> SlicesOf(const std::vector<double>& values, double thinnest) {
    double total = 0;
    for (const double value : values)
        total += std::max(value, 0.0);
    std::vector<PieSlice> slices;
    double start = 0;
    for (qsizetype i = 0; i < std::ssize(values); ++i) {
        if (values[i] <= 0)
            continue;
        const double size = values[i] / total;
        if (size < thinnest && !slices.empty() && slices.back().record < 0)
            slices.back().size += size;
        else
            slices.push_back({start, size, size < thinnest ? -1 : i});
        start += size;
    }
    return slices;
}

/// A record has the same colour in every pie, and neighbours are far apart in hue.
QColor ColorOf(const PieSlice& slice) {
    // Each record moves the hue on by 137 degrees: records 0, 1 and 2 get 210, 347 and 124.
    return slice.record < 0 ? QColor(Qt::lightGray)
                            : QColor::fromHsv(int((210 + slice.record * 137) % 360), 160, 230);
}

/// Leaves out the labels that would touch another one or leave the cell.
void PaintLabels(QPainter& painter, const QRectF& cell, double radius,
                 const std::vector<PieSlice>& slices, const QStringList& labels) {
    const QFontMetricsF metrics(painter.font());
    std::vector<QRectF> taken;
    for (const PieSlice& slice : slices) {
        // The list returns an empty text for an index out of range, so the grey slices, whose
        // record is -1, get no label.
        const QString label = labels.value(slice.record);
        if (label.isEmpty())
            continue;
        const double angle = (slice.start + slice.size / 2) * 2 * std::numbers::pi;
        // The angle runs clockwise from the top and y grows downwards, so 0 gives (0, -1) and a
        // quarter turn gives (1, 0).
        const QPointF way(std::sin(angle), -std::cos(angle));
        QRectF text(0, 0, metrics.horizontalAdvance(label) + Gap, metrics.height());
        // Half the text's own size is added in the same direction, so that its near edge, not its
        // middle, lies just outside the rim.
        text.moveCenter(cell.center() + way * (radius + Gap / 2) +
                        QPointF(way.x() * text.width(), way.y() * text.height()) / 2);
        if (!cell.contains(text) ||
            std::ranges::any_of(taken, [&](const QRectF& other) { return other.intersects(text); }))
            continue;
        painter.drawText(text, Qt::AlignCenter, label);
        taken.push_back(text);
    }
}

void PaintPie(QPainter& painter, QRectF cell, const ChartData::Series& series,
              const ChartData& chart) {
    const QFontMetricsF metrics(painter.font());
    if (chart.legend)
        cell.setBottom(cell.bottom() - metrics.height());
    const QStringList& labels = chart.labels.isEmpty() ? chart.names : chart.labels;
    const QSizeF rim = labels.isEmpty() ? QSizeF(Gap, Gap)
                                        : QSizeF(chart.labels.isEmpty() ? NameRoom : LabelRoom,
                                                 metrics.height() + Gap);
    const double radius =
        std::min(cell.width() / 2 - rim.width(), cell.height() / 2 - rim.height());
    // A cell as small as this stays empty, without even the name of its series.
    if (radius < 1)
        return;
    const QRectF disc(cell.center() - QPointF(radius, radius), QSizeF(radius, radius) * 2);
    const double circumference = 2 * std::numbers::pi * radius;
    const std::vector<PieSlice> slices = SlicesOf(series.values, ThinnestSlice / circumference);
    for (const PieSlice& slice : slices) {
        QPainterPath path(disc.center());
        // Qt counts degrees counterclockwise from three o'clock, so 90 is the top and a negative
        // sweep runs clockwise.
        path.arcTo(disc, 90 - slice.start * 360, -slice.size * 360);
        path.closeSubpath();
        painter.fillPath(path, ColorOf(slice));
    }
    painter.setPen(Qt::gray);
    painter.setBrush(Qt::NoBrush);
    painter.drawEllipse(disc);

    painter.setPen(Qt::black);
    PaintLabels(painter, cell, radius, slices, labels);
    if (chart.legend)
        painter.drawText(
            QRectF(cell.left(), disc.bottom() + rim.height(), cell.width(), metrics.height()),
            Qt::AlignCenter, metrics.elidedText(series.name, Qt::ElideRight, cell.width()));
}

}  // namespace

void PaintChartPies(QPainter& painter, const QRectF& place, const ChartData& chart) {
    const int count = int(chart.series.size());
    const auto cellOf = [&](int columns) {
        return QSizeF(place.width() / columns, place.height() / ((count + columns - 1) / columns));
    };
    const auto side = [](QSizeF cell) { return std::min(cell.width(), cell.height()); };
    // The number of columns that gives the largest pies.
    int columns = 1;
    for (int tried = 2; tried <= count; ++tried) {
        // Three pies in 600 by 300 units have sides of 100, 150 and 200 in one, two and three
        // columns, so three columns win. A tie keeps the fewer columns.
        if (side(cellOf(tried)) > side(cellOf(columns)))
            columns = tried;
    }

    const QSizeF cell = cellOf(columns);
    painter.setRenderHint(QPainter::Antialiasing);
    for (int i = 0; i < count; ++i) {
        const QPointF corner(i % columns * cell.width(), i / columns * cell.height());
        PaintPie(painter, {place.topLeft() + corner, cell}, chart.series[i], chart);
    }
}
