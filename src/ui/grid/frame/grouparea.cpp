#include "ui/grid/frame/grouparea.h"

#include "ui/grid/frame/gridheader.h"
#include "ui/grid/gridparts.h"
#include "ui/looks/colours.h"

#include <QMouseEvent>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {
constexpr int areaMargin = 5;
}

GroupArea::GroupArea(GridParts& parts) : QWidget(&parts.grid), m_parts(parts) {
    setObjectName(u"GroupArea"_s);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
}

QSize GroupArea::sizeHint() const {
    return {0, fontMetrics().lineSpacing() + 4 * areaMargin};
}

QRect GroupArea::HeadingRect(int place) const {
    const QList<GridColumn*>& columns = m_parts.columns.Grouped();
    int left = areaMargin;
    int width = 0;
    for (int i = 0; i <= place; ++i) {
        left += i > 0 ? width + areaMargin : 0;
        const QString caption = i < columns.size() ? columns[i]->Caption() : QString();
        width = std::min(fontMetrics().horizontalAdvance(caption) + 45, 200);
    }
    return {left, areaMargin, width, height() - 2 * areaMargin};
}

int GroupArea::PlaceAt(int x) const {
    int place = 0;
    while (place < m_parts.columns.Grouped().size() && HeadingRect(place).center().x() < x)
        ++place;
    return place;
}

void GroupArea::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), palette().color(QPalette::Mid));
    const QList<GridColumn*>& columns = m_parts.columns.Grouped();
    for (int i = 0; i < columns.size(); ++i)
        PaintHeading(painter, HeadingRect(i), *columns[i], *this, 1);
    if (columns.isEmpty()) {
        painter.setPen(LegibleOn(palette().color(QPalette::Mid), palette().color(QPalette::Text)));
        painter.drawText(rect().adjusted(areaMargin, 0, -areaMargin, 0), Qt::AlignVCenter,
                         u"Перетащите сюда заголовок поля для группировки"_s);
    }
}

void GroupArea::mousePressEvent(QMouseEvent* event) {
    m_pressPoint = event->position().toPoint();
    const QList<GridColumn*>& columns = m_parts.columns.Grouped();
    m_pressed = nullptr;
    for (int i = 0; i < columns.size(); ++i) {
        if (HeadingRect(i).contains(m_pressPoint))
            m_pressed = columns[i];
    }
}

void GroupArea::mouseMoveEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    if (m_pressed && m_parts.drag.IsWanted(m_pressPoint, point))
        m_parts.drag.Move(*m_pressed, mapToParent(point));
}

void GroupArea::mouseReleaseEvent(QMouseEvent*) {
    m_pressed = nullptr;
    m_parts.drag.Drop();
}
