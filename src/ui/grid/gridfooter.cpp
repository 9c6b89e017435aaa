#include "ui/grid/gridfooter.h"

#include "ui/grid/drawtext.h"
#include "ui/grid/gridparts.h"
#include "ui/looks/colours.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>

namespace {
constexpr int margin = 3;
}

GridFooter::GridFooter(GridParts& parts) : QWidget(&parts.grid), m_parts(parts) {
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    setMouseTracking(true);
}

QSize GridFooter::sizeHint() const {
    qsizetype lines = 1;
    for (const GridColumn* column : m_parts.columns.InOrder())
        lines = std::max(lines, column->FooterText().count(u'\r') + 1);
    return {0, int(lines) * fontMetrics().lineSpacing() + 2 * margin};
}

void GridFooter::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QColor& own = m_parts.settings.footerBackColor;
    const QColor back = own.isValid() ? own : palette().color(QPalette::Button);
    painter.fillRect(rect(), back);
    const QRect rows = m_parts.view.viewport()->geometry();
    painter.setClipRect(rows.left(), 0, rows.width(), height());
    for (const GridColumn* column : m_parts.columns.OnScreen()) {
        const QRect cell = m_parts.view.ColumnRect(*column);
        if (cell.isEmpty())
            continue;
        const QRect place(rows.left() + cell.left(), 0, cell.width(), height());
        painter.setPen(QPen(CellPainter::LineColor(palette()), 0));
        painter.drawLine(place.topRight(), place.bottomRight());
        const QColor color = column->FooterColor();
        painter.setPen(LegibleOn(back, color.isValid() ? color : palette().color(QPalette::Text)));
        DrawText(painter, place.adjusted(margin, margin, -margin - 1, -margin),
                 CellPainter::AlignmentOf(*column), column->FooterText(), height());
    }
}

void GridFooter::mousePressEvent(QMouseEvent* event) {
    m_parts.frame.TellMouse(*this, event->position().toPoint(), &GridEvents::MouseDown,
                            event->button());
}

void GridFooter::mouseMoveEvent(QMouseEvent* event) {
    m_parts.frame.TellMouseMove(*this, event->position().toPoint());
}

void GridFooter::mouseReleaseEvent(QMouseEvent* event) {
    m_parts.frame.TellMouse(*this, event->position().toPoint(), &GridEvents::MouseUp,
                            event->button());
}
