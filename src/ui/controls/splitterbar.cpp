#include "ui/controls/splitterbar.h"

#include "ui/looks/colours.h"
#include "ui/looks/twips.h"

#include <QMouseEvent>

SplitterBar::SplitterBar(Qt::Orientation movement, std::function<Limits()> limits, QWidget* parent)
    : QWidget(parent), m_movement(movement), m_limits(std::move(limits)) {
    setAutoFillBackground(true);
    if (movement == Qt::Vertical) {
        setFixedHeight(ToPixels(thickness));
        setCursor(Qt::SplitVCursor);
    } else {
        setFixedWidth(ToPixels(thickness));
        setCursor(Qt::SplitHCursor);
    }
}

int SplitterBar::Along(QPoint point) const {
    return ToTwips(m_movement == Qt::Vertical ? point.y() : point.x());
}

int SplitterBar::Place() const {
    return Along(pos());
}

void SplitterBar::mousePressEvent(QMouseEvent* event) {
    if (event->buttons() != Qt::LeftButton)
        return;
    m_grip = Along(event->position().toPoint());
    raise();
    QPalette coloured = palette();
    coloured.setColor(QPalette::Window, ToColor(SystemColor::Workspace));
    setPalette(coloured);
}

void SplitterBar::mouseMoveEvent(QMouseEvent* event) {
    if (event->buttons() != Qt::LeftButton)
        return;
    MoveTo(Along(mapToParent(event->position().toPoint())) - m_grip);
}

void SplitterBar::MoveTo(int place) {
    const Limits limits = m_limits();
    // When the window has become smaller, the bar may be beyond its limit. The user can still move
    // it back.
    const bool back = m_movement == Qt::Horizontal && place < Place();
    if (place <= limits.least || (place >= limits.most && !back))
        return;
    if (m_movement == Qt::Vertical)
        move(x(), ToPixels(place));
    else
        move(ToPixels(place), y());
}

void SplitterBar::mouseReleaseEvent(QMouseEvent*) {
    setPalette({});
    Q_EMIT Released();
}
