#include "ui/grid/frame/gridfooter.h"

#include "ui/grid/cells/drawtext.h"
#include "ui/grid/gridparts.h"
#include "ui/looks/colours.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <limits>

namespace {

constexpr int footerMargin = 3;

int WidthOf(const QString& total, const QFontMetrics& metrics) {
    int width = 0;
    for (const QString& line : total.split(u'\r'))
        width = std::max(width, metrics.horizontalAdvance(line));
    return width + 2 * footerMargin + 2;
}

/// Returns the place for the total in `cells[index]`: its own cell, and as many empty cells beside
/// it as it needs. Cells left of `freeFrom` are used by another total.
QRect RoomFor(const std::vector<PlacedCell>& cells, size_t index, int width, int freeFrom) {
    QRect room = cells[index].rect;
    const int firstStep = CellPainter::AlignmentOf(cells[index].column) == Qt::AlignRight ? -1 : 1;
    for (const int step : {firstStep, -firstStep}) {
        for (size_t i = index + step; i < cells.size() && room.width() < width; i += step) {
            if (!cells[i].column.FooterText().isEmpty() || cells[i].rect.left() < freeFrom)
                break;
            room |= cells[i].rect;
        }
    }
    return room;
}

}  // namespace

void PaintTotals(QPainter& painter, const std::vector<PlacedCell>& cells, const QColor& back,
                 const QPalette& palette) {
    for (const auto& [column, rect] : cells) {
        painter.fillRect(rect, back);
        painter.setPen(QPen(CellPainter::LineColor(palette), 0));
        painter.drawLine(rect.topRight(), rect.bottomRight());
    }
    int freeFrom = std::numeric_limits<int>::min();
    for (size_t i = 0; i < cells.size(); ++i) {
        const GridColumn& column = cells[i].column;
        const QString total = column.FooterText();
        if (total.isEmpty())
            continue;
        const QRect room = RoomFor(cells, i, WidthOf(total, painter.fontMetrics()), freeFrom);
        freeFrom = room.right() + 1;
        painter.fillRect(room.adjusted(1, 0, -2, 0), back);
        const QColor color = column.FooterColor();
        painter.setPen(LegibleOn(back, color.isValid() ? color : palette.color(QPalette::Text)));
        DrawText(painter,
                 room.adjusted(footerMargin, footerMargin, -footerMargin - 1, -footerMargin),
                 CellPainter::AlignmentOf(column), total, room.height());
    }
}

GridFooter::GridFooter(GridParts& parts) : QWidget(&parts.grid), m_parts(parts) {
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    setMouseTracking(true);
}

QSize GridFooter::sizeHint() const {
    qsizetype lines = 1;
    for (const GridColumn* column : m_parts.columns.InOrder())
        lines = std::max(lines, column->FooterText().count(u'\r') + 1);
    return {0, int(lines) * fontMetrics().lineSpacing() + 2 * footerMargin};
}

void GridFooter::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QColor& own = m_parts.settings.footerBackColor;
    const QColor back = own.isValid() ? own : palette().color(QPalette::Button);
    painter.fillRect(rect(), back);
    const QRect rows = m_parts.view.viewport()->geometry();
    painter.setClipRect(rows.left(), 0, rows.width(), height());
    std::vector<PlacedCell> cells;
    for (const GridColumn* column : m_parts.columns.OnScreen()) {
        const QRect cell = m_parts.view.ColumnRect(*column);
        if (!cell.isEmpty())
            cells.push_back({*column, QRect(rows.left() + cell.left(), 0, cell.width(), height())});
    }
    PaintTotals(painter, cells, back, palette());
}

void GridFooter::mousePressEvent(QMouseEvent* event) {
    m_parts.frame.TellMouse(*this, event->position().toPoint(), &GridEvents::MouseDown,
                            event->button());
}

void GridFooter::mouseMoveEvent(QMouseEvent* event) {
    m_parts.frame.TellMouseMove(*this, event->position().toPoint());
}

void GridFooter::mouseReleaseEvent(QMouseEvent* event) {
    m_parts.frame.TellMouseUp(*this, event->position().toPoint(), event->button());
}
