/*
 * Turns the records of a chart into bars, curves or filled shapes between two axes. The
 * constructor settles the geometry: it takes the room for tick texts, labels, depth and names from
 * the place, and the front rectangle that remains is the base for all later coordinates. Painting
 * then goes from back to front, with grid and texts first, shapes next and the axes on top. When
 * records outnumber the room, they are condensed into runs that keep their extremes, so that
 * single peaks stay visible.
 */
#include "export/writers/chartplot.h"

#include "export/writers/chartaxis.h"
#include "export/writers/chartpainter.h"

#include <QPainter>

#include <algorithm>
#include <cmath>
#include <span>

namespace {

using Kind = ChartData::Kind;

constexpr double TextGap = 6;
constexpr double TickDistance = 45;
/// Narrower shapes get neither an outline nor a gap.
constexpr double NarrowShape = 4;
/// The names of records are small, so that as many as possible can stand side by side.
constexpr int NameSize = 9;
constexpr QRgb GridColor = 0xDCDCDC;
constexpr QRgb AxisColor = 0x606060;

using Extremes = std::ranges::minmax_result<double>;

/// Divides the values into that many runs, and returns the extremes of each.
std::vector<Extremes> Condensed(std::span<const double> values, qsizetype runs) {
    std::vector<Extremes> extremes;
    // Ten values in 4 runs begin at 0, 2, 5 and 7, so the runs differ by one value at most and
    // leave none out. There must not be more runs than values: a run would be empty, and minmax
    // needs at least one value. Both callers limit the number to the count of records.
    for (qsizetype run = 0; run < runs; ++run) {
        const size_t first = run * values.size() / runs;
        const size_t end = (run + 1) * values.size() / runs;
        extremes.push_back(std::ranges::minmax(values.subspan(first, end - first)));
    }
    return extremes;
}

// The extremes start at zero, so the range contains zero even when all values are far above or
// below it. Bars, areas and the horizontal axis rely on that when they ask for Y(0). The last
// argument follows the height: 300 units give 6, and it stops at 10.
ChartAxis AxisOf(const ChartData& chart, double height) {
    Extremes all{0, 0};
    for (const ChartData::Series& series : chart.series) {
        for (const double value : series.values)
            all = {std::min(all.min, value), std::max(all.max, value)};
    }
    return {all.min, all.max, std::min(int(height / TickDistance), 10)};
}

/// Returns the series' numbers from front to back, so that a large area hides no small one.
std::vector<qsizetype> SmallestFirst(const ChartData& chart) {
    std::vector<double> sizes;
    std::vector<qsizetype> order;
    for (const ChartData::Series& series : chart.series) {
        order.push_back(std::ssize(order));
        double& size = sizes.emplace_back();
        for (const double value : series.values)
            size += std::abs(value);
    }
    // Sums of 30, 10 and 20 give the order 1, 2, 0. The sort is stable, so equal series keep the
    // order of the chart.
    std::ranges::stable_sort(order, {}, [&](qsizetype series) { return sizes[series]; });
    return order;
}

// Paints one chart once. It keeps references to the painter and the chart, so both must outlive
// it.
class ChartPlot {
public:
    ChartPlot(QPainter& painter, const QRectF& place, const ChartData& chart)
        : m_painter(painter),
          m_chart(chart),
          m_metrics(painter.font()),
          m_axis(AxisOf(chart, place.height())),
          m_count(chart.RecordCount()),
          m_seriesCount(std::ssize(chart.series)) {
        // The widest tick text decides where the plot begins on the left, so it is measured before
        // the front is laid out.
        double ticksWidth = 0;
        for (int i = 0; i < m_axis.TickCount(); ++i)
            ticksWidth = std::max(ticksWidth, m_metrics.horizontalAdvance(m_axis.TickText(i)));
        const double line = m_metrics.height();
        // Even without labels half a line stays free, because the text of the lowest tick is
        // centred on its line and reaches below it.
        m_belowAxis = chart.labels.isEmpty() ? line / 2 : line + TextGap;
        m_front = place.adjusted(ticksWidth + TextGap, line / 2, 0, -m_belowAxis);
        if (chart.deep) {
            // Bars share one row and need less depth than curves, whose lanes lie behind each
            // other. A front of 500 by 300 gets a depth of 12 for bars and 30 for the others. From
            // 400 units on, the depth grows no further.
            const double depth = std::min({m_front.width(), m_front.height(), 400.0}) /
                                 (chart.kind == Kind::Bars ? 25 : 10);
            m_depth = {depth, -depth * 0.7};
            // The depth points right and upwards, so its y is negative. Subtracting it lowers the
            // top edge, and the back wall fits into the place.
            m_front.adjust(0, -m_depth.y(), -m_depth.x(), 0);
        }
        // With more records than pixels, a bar stands for several of them.
        if (!chart.names.isEmpty() && m_count <= m_front.width())
            MakeRoomForNames();
        // Rounding comes last, after the names have taken their room. Whole units here let the
        // condensed columns begin on whole units too.
        m_front = m_front.toRect();
    }

    void Paint() {
        // The steps below divide by the width, so a plot without room is left out.
        if (m_front.width() < 1 || m_front.height() < 1)
            return;
        // Later steps paint over earlier ones, so the grid has to come first and the axes last.
        PaintGrid();
        PaintLabels();
        if (m_nameRoom > 0)
            PaintNames();
        if (m_count > 0 && m_chart.kind == Kind::Bars) {
            PaintBars();
        } else if (m_count > 0) {
            const std::vector<qsizetype> order = SmallestFirst(m_chart);
            // The last lane is the farthest. Painting it first lets the smaller series in front
            // cover it.
            for (qsizetype lane = m_seriesCount - 1; lane >= 0; --lane)
                PaintCurve(order[lane], lane);
        }
        m_painter.setRenderHint(QPainter::Antialiasing, false);
        m_painter.setPen(AxisColor);
        // It stands beside the plot: over it, it would hide a peak that is one pixel wide.
        m_painter.drawLine(m_front.topLeft() - QPointF(1, 0), m_front.bottomLeft() - QPointF(1, 0));
        m_painter.drawLine(QLineF(m_front.left(), Y(0), m_front.right(), Y(0)));
    }

private:
    double Y(double value) const {
        // With a front that is 200 high and ends at 250, a share of 0.25 gives 200. Rounding puts
        // shapes, grid and axis of the same value on the same line.
        return std::round(m_front.bottom() - m_axis.Share(value) * m_front.height());
    }
    /// `place` counts records from the left edge, so the middle of the first one is 0.5.
    double X(double place) const { return m_front.left() + place * m_front.width() / m_count; }

    void PaintGrid() {
        for (int i = 0; i < m_axis.TickCount(); ++i) {
            const QPointF start(m_front.left(), Y(m_axis.Tick(i)));
            const QPointF back = start + m_depth;
            m_painter.setPen(GridColor);
            // The line runs from the axis into the depth and then across the back wall. In a flat
            // chart the depth is zero, so only the level part is seen.
            m_painter.drawPolyline(QPolygonF({start, back, back + QPointF(m_front.width(), 0)}));
            m_painter.setPen(Qt::black);
            // The rectangle has no size and serves as an anchor: the text ends there and is
            // centred on the grid line, and it shows only because clipping is off.
            m_painter.drawText(QRectF(start.x() - TextGap, start.y(), 0, 0),
                               Qt::AlignRight | Qt::AlignVCenter | Qt::TextDontClip,
                               m_axis.TickText(i));
        }
    }

    /// Leaves out the labels that would touch the one before.
    void PaintLabels() {
        // Labels closer than 6 units could not be shown anyway, so most are not even measured:
        // 3000 records on 600 units look at every 30th. With few records the quotient falls below
        // 1, and the stride must not become zero.
        const qsizetype stride = std::max<qsizetype>(m_count * TextGap / m_front.width(), 1);
        double free = m_front.left() - TextGap;
        for (qsizetype i = 0; i < m_chart.labels.size(); i += stride) {
            const double width = m_metrics.horizontalAdvance(m_chart.labels[i]);
            const double left = X(i + 0.5) - width / 2;
            // A label may reach 6 units beyond either end of the axis. One that is skipped takes
            // no room, so the next still has its chance.
            if (width == 0 || left < free || left + width > m_front.right() + TextGap)
                continue;
            m_painter.drawText(QPointF(left, m_front.bottom() + TextGap + m_metrics.ascent()),
                               m_chart.labels[i]);
            free = left + width + TextGap * 1.5;
        }
    }

    QFont NameFont() const {
        QFont font = m_painter.font();
        font.setPixelSize(NameSize);
        return font;
    }

    /// Only every few records have room for their names.
    void MakeRoomForNames() {
        const QFontMetricsF metrics(NameFont());
        // A name stands upright and takes the height of a line in width. With 100 records on 500
        // units and lines of 11, that is 2.2 records, rounded up to a stride of 3.
        m_nameStride = std::max<qsizetype>(
            qsizetype(std::ceil(double(m_count) * metrics.height() / m_front.width())), 1);
        double longest = 0;
        // Measures just the names that PaintNames will show, as both loops use the same stride.
        // There must be a name for each record.
        for (qsizetype i = 0; i < m_count; i += m_nameStride)
            longest = std::max(longest, metrics.horizontalAdvance(m_chart.names[i]));
        // Names never take more than a third of the height; longer ones are shortened when they
        // are painted.
        m_nameRoom = std::min(longest + 1, m_front.height() / 3);
        m_front.setBottom(m_front.bottom() - m_nameRoom);
    }

    /// Each name reads upwards and ends under its record, to which a thin line leads.
    void PaintNames() {
        m_painter.save();
        m_painter.setFont(NameFont());
        const QFontMetricsF metrics(m_painter.font());
        const double line = metrics.height();
        for (qsizetype i = 0; i < m_count; i += m_nameStride) {
            // Names begin below the row of labels, so the two do not overlap.
            const QPointF foot(X(i + 0.5), m_front.bottom() + m_belowAxis);
            // With labels the leading line would run through their texts.
            if (m_chart.labels.isEmpty()) {
                m_painter.setPen(GridColor);
                m_painter.drawLine(QPointF(foot.x(), m_front.bottom()), foot);
            }
            const QTransform upright = m_painter.transform();
            // After the turn, x runs up the page. The rectangle from -m_nameRoom to 0 thus hangs
            // below the foot, and aligning to the right brings the end of the name up to it.
            m_painter.translate(foot);
            m_painter.rotate(-90);
            m_painter.setPen(Qt::black);
            m_painter.drawText(QRectF(-m_nameRoom, -line / 2, m_nameRoom, line),
                               Qt::AlignRight | Qt::AlignVCenter | Qt::TextSingleLine,
                               metrics.elidedText(m_chart.names[i], Qt::ElideRight, m_nameRoom));
            // Without this, each name would be shifted and turned from the one before.
            m_painter.setTransform(upright);
        }
        m_painter.restore();
    }

    void PaintBars() {
        // Each bar gets at least about one unit: 3 series on 600 units make at most 200 groups, so
        // 1000 records are joined by fives. The upper limit must be 1 or more, which Paint ensures
        // by checking the count.
        const qsizetype groups = std::clamp<qsizetype>(m_front.width() / m_seriesCount, 1, m_count);
        std::vector<std::vector<Extremes>> bars;
        for (const ChartData::Series& series : m_chart.series)
            bars.push_back(Condensed(series.values, groups));
        const double slot = m_front.width() / groups;
        // Paper has room for gaps where a screen has not.
        const double pixel = 1 / m_painter.deviceTransform().m11();
        const bool narrow = slot / m_seriesCount < NarrowShape * pixel;
        const bool outlined = slot / m_seriesCount >= NarrowShape;
        // A bar's right edge and the left edge of the next are the same number before rounding, so
        // they meet on the same pixel.
        const auto snap = [pixel](double x) { return std::round(x / pixel) * pixel; };
        // A slot of 40 with 2 series gives bars of 15 and leaves 10 free between groups.
        const double width = slot * (narrow ? 1 : 0.75) / m_seriesCount;

        // From left to right, so that each bar covers the side of its neighbour.
        for (qsizetype group = 0; group < groups; ++group) {
            double left = m_front.left() + (group + 0.5) * slot - width * m_seriesCount / 2;
            for (qsizetype series = 0; series < m_seriesCount; ++series, left += width) {
                const auto [least, greatest] = bars[series][group];
                // A bar always touches zero: values from 3 to 8 reach from 0 to 8, and values from
                // -2 to 5 cover both sides.
                const QRectF bar(QPointF(snap(left), Y(std::max(greatest, 0.0))),
                                 QPointF(snap(left + width), Y(std::min(least, 0.0))));
                PaintBar(bar, ChartSeriesColor(series), outlined);
            }
        }
    }

    void PaintBar(const QRectF& bar, const QColor& color, bool outlined) {
        m_painter.setPen(outlined ? QPen(color.darker()) : Qt::NoPen);
        if (m_chart.deep) {
            // The side and the top come first, so that the front covers their inner edges.
            PaintRibbon({bar.topRight(), bar.bottomRight()}, m_depth, color.darker(150));
            PaintRibbon({bar.topLeft(), bar.topRight()}, m_depth, color.lighter(140));
        }
        m_painter.setBrush(color);
        m_painter.drawRect(bar);
    }

    /// Paints the surface that an edge sweeps on its way into the depth.
    void PaintRibbon(const QLineF& edge, QPointF depth, const QColor& color) {
        m_painter.setBrush(color);
        m_painter.drawConvexPolygon(
            QPolygonF({edge.p1(), edge.p2(), edge.p2() + depth, edge.p1() + depth}));
    }

    /// With depth, each series has a lane of its own. Lanes count from the front.
    void PaintCurve(qsizetype series, qsizetype lane) {
        // The ribbons fill 0.7 of a lane, which leaves a gap before the next. With 3 series and a
        // depth of 30, lanes are 10 apart and ribbons reach 7 to the right.
        const QPointF step = m_depth / double(m_seriesCount);
        const QPointF depth = step * 0.7;
        const std::vector<double>& values = m_chart.series[series].values;
        m_painter.save();
        // Moving the painter into the lane lets the code below use front coordinates for every
        // series.
        m_painter.translate(step * double(lane));
        // Below two units for each record, single points can't be told apart. On 600 units this
        // begins at 301 records.
        if (m_count > m_front.width() / 2)
            PaintDenseCurve(values, ChartSeriesColor(series), depth);
        else if (m_chart.kind == Kind::Lines)
            PaintLine(PointsOf(values), ChartSeriesColor(series), depth);
        else
            PaintArea(PointsOf(values), ChartSeriesColor(series), depth);
        m_painter.restore();
    }

    QPolygonF PointsOf(const std::vector<double>& values) const {
        // One point would make no area.
        const bool stepped =
            m_chart.kind == Kind::Steps || (m_chart.kind == Kind::Areas && m_count == 1);
        // A stepped record gives two points, at its left and right border, and neighbours share
        // that border, so the line between them is upright. Otherwise there is one point in the
        // middle of the record.
        QPolygonF points;
        for (qsizetype i = 0; i < m_count; ++i) {
            if (stepped)
                points << QPointF(X(i), Y(values[i])) << QPointF(X(i + 1), Y(values[i]));
            else
                points << QPointF(X(i + 0.5), Y(values[i]));
        }
        return points;
    }

    void PaintRibbons(const QPolygonF& points, const QColor& color, QPointF depth) {
        for (qsizetype i = 1; i < points.size(); ++i) {
            const QLineF edge(points[i - 1], points[i]);
            // Since y grows downwards, a positive dy is a falling edge, which gets the darker
            // shade. The pen has the same colour, so no seam shows between ribbons.
            const QColor shade = color.darker(edge.dy() > 0 ? 160 : 120);
            m_painter.setPen(shade);
            PaintRibbon(edge, depth, shade);
        }
    }

    /// Segment by segment, since Qt strokes a long zigzag very slowly as one path.
    void PaintStroke(const QPolygonF& points, const QColor& color, double width) {
        // Round caps close the corners between segments that are drawn separately.
        m_painter.setPen(QPen(color, width, Qt::SolidLine, Qt::RoundCap));
        for (qsizetype i = 1; i < points.size(); ++i)
            m_painter.drawLine(points[i - 1], points[i]);
    }

    void PaintLine(const QPolygonF& points, const QColor& color, QPointF depth) {
        m_painter.setRenderHint(QPainter::Antialiasing);
        if (m_chart.deep)
            PaintRibbons(points, color, depth);
        PaintStroke(points, color.darker(115), 2);
        // The dots are 6 units wide and need 12 for each record, so 600 units show them for up to
        // 50 records.
        if (m_front.width() / m_count < 3 * NarrowShape)
            return;
        m_painter.setPen(color.darker());
        m_painter.setBrush(color);
        for (const QPointF& point : points)
            m_painter.drawEllipse(point, 3, 3);
    }

    void PaintArea(QPolygonF points, const QColor& color, QPointF depth) {
        // The two added points bring the outline down to zero at both ends. The list must not be
        // empty, which holds since curves are painted only when there are records.
        points.prepend({points.first().x(), Y(0)});
        points.append({points.last().x(), Y(0)});
        if (m_chart.deep) {
            m_painter.setPen(Qt::NoPen);
            // The base comes first, then the other surfaces, and the front face last, so that it
            // hides what lies behind it.
            PaintRibbon({points.first(), points.last()}, depth, color.darker(120));
            PaintRibbons(points, color, depth);
        }
        m_painter.setPen(Qt::NoPen);
        m_painter.setBrush(FillOf(color));
        m_painter.drawPolygon(points);
        // Steps have only level and upright edges, which look sharper without smoothing.
        m_painter.setRenderHint(QPainter::Antialiasing, m_chart.kind == Kind::Areas);
        PaintStroke(points, color.darker(), 1);
    }

    /// Flat areas let those behind them shine through.
    QColor FillOf(QColor color) const {
        if (m_seriesCount > 1 && !m_chart.deep)
            color.setAlpha(170);
        return color;
    }

    /// Always opaque, since Qt blends a thousand thin columns too slowly to follow a resize.
    void PaintDenseCurve(const std::vector<double>& values, const QColor& color, QPointF depth) {
        // A run is at least one unit wide and holds at least one record.
        const qsizetype runs = std::min<qsizetype>(m_front.width(), m_count);
        const std::vector<Extremes> extremes = Condensed(values, runs);
        const auto left = [&](qsizetype run) {
            // Neighbouring runs compute the same border, so rounding leaves neither a gap nor an
            // overlap.
            return m_front.left() + std::round(run * m_front.width() / runs);
        };
        m_painter.setPen(Qt::NoPen);
        for (qsizetype run = 0; run < runs; ++run) {
            // An area reaches zero, and a line the last value of the run before.
            const qsizetype before = std::max<qsizetype>(run * m_count / runs - 1, 0);
            // With 10 values in 4 runs, run 2 begins at value 5, so it is stretched to value 4 and
            // the line stays connected. The first run has nothing before it and uses its own first
            // value.
            const double joint = m_chart.kind == Kind::Lines ? values[before] : 0;
            // The extra unit keeps a column visible when its least and greatest values are equal.
            const QRectF column(QPointF(left(run), Y(std::max(extremes[run].max, joint))),
                                QPointF(left(run + 1), Y(std::min(extremes[run].min, joint)) + 1));
            if (m_chart.deep)
                PaintRibbon({column.topRight(), column.bottomRight()}, depth, color.darker(150));
            m_painter.fillRect(column, color);
        }
    }

    QPainter& m_painter;
    const ChartData& m_chart;
    const QFontMetricsF m_metrics;
    const ChartAxis m_axis;
    const qsizetype m_count;
    const qsizetype m_seriesCount;
    QRectF m_front;      ///< The room between the axes.
    QPointF m_depth;     ///< From there to the back wall.
    double m_belowAxis;  ///< The room for labels.
    // Zero means that no names are painted.
    double m_nameRoom = 0;
    qsizetype m_nameStride = 1;
};

}  // namespace

void PaintChartPlot(QPainter& painter, const QRectF& place, const ChartData& chart) {
    ChartPlot(painter, place, chart).Paint();
}
