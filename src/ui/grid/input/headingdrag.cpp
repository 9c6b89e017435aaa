#include "ui/grid/input/headingdrag.h"

#include "ui/grid/frame/gridheader.h"
#include "ui/grid/gridparts.h"
#include "ui/grid/input/arranging.h"

#include <QApplication>
#include <QPainter>

#include <algorithm>
#include <utility>

HeadingDrag::HeadingDrag(GridParts& parts)
    : m_parts(parts), m_ghost(&parts.grid), m_mark(&parts.grid) {
    m_ghost.hide();
    m_mark.hide();
    m_mark.setAutoFillBackground(true);
    m_mark.setBackgroundRole(QPalette::Highlight);
    for (QWidget* sign : {static_cast<QWidget*>(&m_ghost), static_cast<QWidget*>(&m_mark)})
        sign->setAttribute(Qt::WA_TransparentForMouseEvents);
}

bool HeadingDrag::IsWanted(QPoint from, QPoint to) const {
    return IsRunning() || ((m_parts.settings.allowColMove || m_parts.settings.grouping) &&
                           (to - from).manhattanLength() >= QApplication::startDragDistance());
}

void HeadingDrag::Move(GridColumn& column, QPoint point) {
    if (!IsRunning()) {
        m_column = &column;
        const QSize size(std::min(std::max(m_parts.view.columnWidth(column.ColIndex()), 40), 200),
                         m_parts.grid.fontMetrics().lineSpacing() + 8);
        QPixmap picture(size * m_parts.grid.devicePixelRatio());
        picture.setDevicePixelRatio(m_parts.grid.devicePixelRatio());
        QPainter painter(&picture);
        PaintHeading(painter, QRect({}, size), column, m_parts.grid, 1);
        m_ghost.setPixmap(picture);
        m_ghost.resize(size);
    }
    m_ghost.move(point - QPoint(m_ghost.width() / 2, m_ghost.height() / 2));
    m_ghost.show();
    m_ghost.raise();
    FindTarget(point);
}

void HeadingDrag::FindTarget(QPoint point) {
    const GroupArea& area = m_parts.frame.Area();
    m_target = Target::None;
    m_mark.hide();
    if (m_parts.settings.grouping && area.geometry().contains(point)) {
        m_target = Target::Group;
        m_place = area.PlaceAt(point.x());
        const QRect heading = area.HeadingRect(m_place).translated(area.pos());
        ShowMark({heading.left() - 3, heading.top(), 2, heading.height()});
    } else if (m_parts.columns.Grouped().contains(m_column)) {
        m_target = Target::Group;
        m_place = -1;
    } else if (m_parts.settings.allowColMove) {
        FindOrder(point);
    }
}

void HeadingDrag::FindOrder(QPoint point) {
    const QPoint corner = m_parts.view.viewport()->mapTo(&m_parts.grid, QPoint());
    int edge = 0;
    int order = 0;
    for (const GridColumn* column : m_parts.columns.OnScreen()) {
        const QRect cell = m_parts.view.ColumnRect(*column);
        if (cell.isEmpty() || m_parts.columns.Grouped().contains(column))
            continue;
        const bool isBefore = point.x() - corner.x() < cell.center().x();
        edge = isBefore ? cell.left() : cell.right();
        order = column->Order() + int(!isBefore);
        if (isBefore)
            break;
    }
    m_target = Target::Order;
    m_place = order - int(m_column->Order() < order);
    const int top = m_parts.view.y();
    ShowMark({corner.x() + edge - 1, top, 2, m_parts.view.height()});
}

void HeadingDrag::ShowMark(const QRect& rect) {
    m_mark.setGeometry(rect);
    m_mark.show();
    m_mark.raise();
}

void HeadingDrag::Drop() {
    const QPointer<GridColumn> column = std::exchange(m_column, nullptr);
    m_ghost.hide();
    m_mark.hide();
    if (!column || column->ColIndex() < 0)
        return;
    if (m_target == Target::Order) {
        MoveByHand(m_parts, *column, m_place);
    } else if (m_target == Target::Group) {
        QList<GridColumn*> grouped = m_parts.columns.Grouped();
        const qsizetype from = grouped.indexOf(column);
        grouped.removeOne(column);
        if (m_place >= 0)
            grouped.insert(m_place - int(from >= 0 && from < m_place), column);
        GroupByHand(m_parts, grouped);
    }
}
