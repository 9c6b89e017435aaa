#include "ui/grid/frame/gridselectors.h"

#include "ui/grid/frame/gridscale.h"
#include "ui/grid/gridparts.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QStyleOptionHeader>

#include <algorithm>
#include <cstdlib>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

void PaintPencil(QPainter& painter, const QRectF& rect) {
    const QColor color = painter.pen().color();
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const QPointF tip = rect.bottomLeft();
    const QPointF neck = tip + QPointF(3, -3);
    painter.setPen(QPen(color, 3, Qt::SolidLine, Qt::FlatCap));
    painter.drawLine(neck, rect.topRight());
    painter.setPen(QPen(color, 1));
    painter.drawLine(tip, neck);
    painter.restore();
}

}  // namespace

GridSelectors::GridSelectors(GridParts& parts)
    : QHeaderView(Qt::Vertical, &parts.view), m_parts(parts) {
    setMinimumSectionSize(1);
    setSectionResizeMode(Fixed);
    setMouseTracking(true);
}

QSize GridSelectors::sizeHint() const {
    return {fontMetrics().height() + 4, QHeaderView::sizeHint().height()};
}

void GridSelectors::paintSection(QPainter* painter, const QRect& rect, int line) const {
    QStyleOptionHeader option;
    option.initFrom(this);
    option.rect = rect;
    option.state |= QStyle::State_Raised;
    option.orientation = Qt::Vertical;
    option.position = QStyleOptionHeader::Middle;
    style()->drawControl(QStyle::CE_HeaderSection, &option, painter, this);
    if (m_parts.marks.Has(m_parts.model.Bookmark(line)))
        painter->fillRect(rect.adjusted(0, 0, -1, -1), palette().color(QPalette::Highlight));

    painter->setPen(palette().color(QPalette::ButtonText));
    if (line != m_parts.cursor.Line()) {
        if (line == m_parts.model.EmptyLine())
            painter->drawText(rect, Qt::AlignCenter, u"*"_s);
        return;
    }
    option.rect = QRect(0, 0, 9, 9);
    option.rect.moveCenter(rect.center());
    if (m_parts.row.IsPending() || m_parts.cell.IsOpen())
        PaintPencil(*painter, option.rect);
    else
        style()->drawPrimitive(QStyle::PE_IndicatorArrowRight, &option, painter, this);
}

bool GridSelectors::IsEdge(int y) const {
    // Scrolled to the end, the rows don't begin at the top.
    const int reach = 2;
    const int above = logicalIndexAt(y - reach);
    return m_parts.settings.allowRowSizing && y > reach && above >= 0 &&
           above != logicalIndexAt(y + reach);
}

void GridSelectors::mousePressEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    m_parts.frame.TellMouse(*viewport(), point, &GridEvents::MouseDown, event->button());
    const int line = logicalIndexAt(point);
    if (event->button() != Qt::LeftButton)
        return;
    if (IsEdge(point.y())) {
        m_sizedFrom = point.y();
        m_heightBefore = m_parts.settings.rowHeight;
        m_shownBefore = defaultSectionSize();
    } else if (GridColumn* column = m_parts.cursor.Column(); line >= 0 && column) {
        m_isMarking = m_parts.cursor.MoveTo(line, *column);
        if (m_isMarking)
            m_parts.marks.Click(m_parts.cursor.Line(), event->modifiers());
        m_markedFrom = point.y();
        // The marked row may have moved away from the mouse.
        m_markedTo = logicalIndexAt(point);
    }
}

void GridSelectors::mouseMoveEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    m_parts.frame.TellMouseMove(*viewport(), point);
    if (m_sizedFrom >= 0) {
        const int moved = point.y() - m_sizedFrom;
        m_parts.grid.SetRowHeight(moved ? FromScaledPixels(std::max(1, m_shownBefore + moved))
                                        : m_heightBefore);
    } else if (const int line = logicalIndexAt(point); m_isMarking && line >= 0) {
        // A click must not mark the next row because the hand has slipped.
        if (m_markedFrom >= 0 &&
            std::abs(point.y() - m_markedFrom) < QApplication::startDragDistance())
            return;
        m_markedFrom = -1;
        if (std::exchange(m_markedTo, line) != line)
            m_parts.marks.Click(line, Qt::ShiftModifier);
    } else {
        setCursor(IsEdge(point.y()) ? Qt::SplitVCursor : Qt::ArrowCursor);
    }
}

void GridSelectors::mouseReleaseEvent(QMouseEvent* event) {
    m_isMarking = false;
    if (std::exchange(m_sizedFrom, -1) >= 0 && m_parts.settings.rowHeight != m_heightBefore) {
        bool cancel = false;
        m_parts.Tell([&](GridEvents& events) { events.RowResize(m_parts.grid, cancel); });
        if (cancel)
            m_parts.grid.SetRowHeight(m_heightBefore);
    }
    m_parts.frame.TellMouseUp(*viewport(), event->position().toPoint(), event->button());
}

bool GridSelectors::viewportEvent(QEvent* event) {
    return event->type() == QEvent::ToolTip || QHeaderView::viewportEvent(event);
}
