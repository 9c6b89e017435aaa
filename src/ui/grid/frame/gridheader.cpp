#include "ui/grid/frame/gridheader.h"

#include "ui/grid/captionwidth.h"
#include "ui/grid/cells/drawtext.h"
#include "ui/grid/frame/gridscale.h"
#include "ui/grid/gridparts.h"
#include "ui/grid/input/arranging.h"
#include "ui/looks/colours.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QStyleOptionHeader>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int headingMargin = 4;

QColor HeadColor(const GridColumn& column, const QPalette& palette) {
    const QColor back = palette.color(QPalette::Button);
    if (column.HeadForeColor().isValid())
        return LegibleOn(back, column.HeadForeColor());
    if (column.Required())
        return back.lightnessF() < 0.5 ? QColor(255, 150, 140) : QColor(148, 0, 0);
    return palette.color(QPalette::ButtonText);
}

/// Paints the triangle of a sorted column, and its level when several columns are sorted. Returns
/// the width that it needed.
int PaintSortMark(QPainter& painter, const QRect& rect, const QString& name) {
    if (name.isEmpty())
        return 0;
    const double side = painter.fontMetrics().ascent() * 0.7;
    const QString level = name.back().isDigit() ? QString(name.back()) : QString();
    const int width = int(side) + painter.fontMetrics().horizontalAdvance(level) + headingMargin;
    const QPointF corner(rect.right() - width + headingMargin, rect.center().y() - side / 4);
    const bool isDown = name.contains(u"DESC"_s, Qt::CaseInsensitive);
    QPolygonF triangle{{0, side / 2}, {side / 2, 0}, {side, side / 2}};
    if (isDown)
        triangle = QPolygonF{{0, 0}, {side / 2, side / 2}, {side, 0}};
    QPainterPath path;
    path.addPolygon(triangle.translated(corner));
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(path, painter.pen().color());
    painter.restore();
    painter.drawText(rect, Qt::AlignRight | Qt::AlignVCenter, level);
    return width + headingMargin;
}

}  // namespace

void PaintHeading(QPainter& painter, const QRect& rect, const GridColumn& column,
                  const QWidget& widget, int lines) {
    QStyleOptionHeader option;
    option.initFrom(&widget);
    option.rect = rect;
    option.state |= QStyle::State_Raised | QStyle::State_Horizontal;
    option.orientation = Qt::Horizontal;
    option.position = QStyleOptionHeader::Middle;
    widget.style()->drawControl(QStyle::CE_HeaderSection, &option, &painter, &widget);

    QFont font = widget.font();
    font.setUnderline(column.Unique());
    painter.setFont(font);
    painter.setPen(HeadColor(column, widget.palette()));
    QRect text = rect.adjusted(headingMargin, 0, -headingMargin, 0);
    text.setRight(text.right() - PaintSortMark(painter, text, column.SortImageName()));
    DrawText(painter, text, Qt::AlignVCenter, column.Caption(), lines);
}

int CaptionWidth(const GridColumn& column) {
    // A scaled screen rounds the width, and one pixel less would cut the caption.
    constexpr int spare = 1;
    const int text = column.Grid().fontMetrics().horizontalAdvance(column.Caption());
    return FromScaledPixels(text + 2 * headingMargin + spare);
}

GridHeader::GridHeader(GridParts& parts)
    : QHeaderView(Qt::Horizontal, &parts.view), m_parts(parts) {
    setMinimumSectionSize(1);
    setSectionsClickable(true);
    setMouseTracking(true);
}

QSize GridHeader::sizeHint() const {
    const int lines = m_parts.settings.headLines;
    return {QHeaderView::sizeHint().width(),
            lines * fontMetrics().lineSpacing() + 2 * headingMargin};
}

void GridHeader::paintSection(QPainter* painter, const QRect& rect, int index) const {
    PaintHeading(*painter, rect, m_parts.columns[index], *this, m_parts.settings.headLines);
}

GridColumn* GridHeader::ColumnAt(int x) const {
    const int index = logicalIndexAt(x);
    return index < 0 ? nullptr : &m_parts.columns[index];
}

GridColumn* GridHeader::EdgeAt(int x) const {
    const int reach = style()->pixelMetric(QStyle::PM_HeaderGripMargin, nullptr, this);
    // Searches from the right, so that a column of width 0 can be made wider again.
    const QList<GridColumn*> columns = m_parts.columns.OnScreen();
    for (auto column = columns.rbegin(); column != columns.rend(); ++column) {
        const int index = (*column)->ColIndex();
        const int edge = sectionViewportPosition(index) + sectionSize(index);
        if ((*column)->Visible() && std::abs(x - edge) <= reach)
            return (*column)->AllowSizing() ? *column : nullptr;
    }
    return nullptr;
}

void GridHeader::mousePressEvent(QMouseEvent* event) {
    m_pressPoint = event->position().toPoint();
    m_parts.frame.TellMouse(*viewport(), m_pressPoint, &GridEvents::MouseDown, event->button());
    if (event->button() != Qt::LeftButton)
        return;
    m_sized = EdgeAt(m_pressPoint.x());
    m_pressed = m_sized ? nullptr : ColumnAt(m_pressPoint.x());
    if (m_sized) {
        m_widthBefore = m_sized->Width();
        m_shownBefore = sectionSize(m_sized->ColIndex());
    }
}

void GridHeader::mouseMoveEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    m_parts.frame.TellMouseMove(*viewport(), point);
    const int moved = point.x() - m_pressPoint.x();
    if (m_sized)
        m_sized->SetWidth(moved ? FromScaledPixels(std::max(1, m_shownBefore + moved))
                                : m_widthBefore);
    else if (m_pressed && m_parts.drag.IsWanted(m_pressPoint, point))
        m_parts.drag.Move(*m_pressed, viewport()->mapTo(&m_parts.grid, point));
    else if (!m_pressed)
        setCursor(EdgeAt(point.x()) ? Qt::SplitHCursor : Qt::ArrowCursor);
}

void GridHeader::mouseReleaseEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    const QPointer<GridColumn> pressed = std::exchange(m_pressed, nullptr);
    if (m_sized)
        FinishSizing(m_parts, *std::exchange(m_sized, nullptr), m_widthBefore);
    else if (m_parts.drag.IsRunning())
        m_parts.drag.Drop();
    else if (pressed && ColumnAt(point.x()) == pressed && viewport()->rect().contains(point))
        m_parts.Tell([&](GridEvents& events) { events.HeadClick(*pressed); });
    m_parts.frame.TellMouseUp(*viewport(), point, event->button());
}

bool GridHeader::viewportEvent(QEvent* event) {
    return event->type() == QEvent::ToolTip || QHeaderView::viewportEvent(event);
}
