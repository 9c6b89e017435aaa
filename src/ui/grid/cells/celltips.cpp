#include "ui/grid/cells/celltips.h"

#include "ui/grid/gridparts.h"

#include <QToolTip>

#include <utility>

CellTips::CellTips(GridParts& parts) : m_parts(parts) {
    m_delay.setSingleShot(true);
    connect(&m_delay, &QTimer::timeout, this, &CellTips::Show);
}

void CellTips::Follow(QPoint point) {
    m_point = point;
    if (!m_cell.contains(point))
        Hide();
    if (m_cell.isNull())
        m_delay.start(m_parts.settings.tipDelay);
}

void CellTips::Hide() {
    m_delay.stop();
    if (!std::exchange(m_cell, {}).isNull())
        QToolTip::hideText();
}

void CellTips::Show() {
    const GridView& view = m_parts.view;
    const GridControl::Place place = m_parts.frame.PlaceAt(m_point);
    const QPoint inRows = view.viewport()->mapFrom(&m_parts.grid, m_point);
    // The mouse may have gone on to something that shows a tip of its own.
    if (place == GridControl::Place::Outside || !m_parts.grid.isVisible() ||
        !m_parts.grid.underMouse())
        return;
    GridColumn& column = m_parts.columns[view.columnAt(inRows.x())];
    const bool isCell = place == GridControl::Place::Data;
    const int line = isCell ? view.rowAt(inRows.y()) : view.TopLine();
    const QString own = isCell                                ? m_parts.painter.Text(column, line)
                        : place == GridControl::Place::Header ? column.Caption()
                                                              : column.FooterText();
    const int width = view.columnWidth(column.ColIndex());
    const bool isWhole = isCell ? m_parts.painter.ShowsWhole(column, line)
                                : m_parts.grid.fontMetrics().horizontalAdvance(own) < width - 8;

    QString text = isCell || !isWhole ? own : QString();
    const QString proposed = text;
    m_parts.Tell([&](GridEvents& events) {
        events.FetchCellTips(column, isCell ? line - view.TopLine() : -1, text, isWhole);
    });
    if (text.isEmpty() || (isWhole && text == proposed))
        return;
    const QPoint corner =
        view.viewport()->mapTo(&m_parts.grid, view.CellRect(line, column).topLeft());
    m_cell = isCell ? QRect(corner, QSize(width, view.LineHeight())) : QRect(m_point, QSize(1, 1));
    const bool isAtCell = isCell && m_parts.settings.cellTips == GridControl::AtCell;
    const QPoint at = isAtCell ? m_cell.bottomLeft() : m_point + QPoint(12, 16);
    QToolTip::showText(m_parts.grid.mapToGlobal(at), text, &m_parts.grid);
}
