#include "ui/grid/rows/gridview.h"

#include "ui/grid/gridparts.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QHeaderView>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>

GridView::GridView(GridParts& parts) : QTableView(&parts.grid), m_parts(parts), m_mouse(parts) {
    setModel(&parts.model);
    setSelectionModel(&parts.cursor);
    setItemDelegate(&parts.cell);
    setSelectionMode(NoSelection);
    setEditTriggers(NoEditTriggers);
    setFrameShape(NoFrame);
    setShowGrid(false);
    setTabKeyNavigation(false);
    setVerticalScrollMode(ScrollPerItem);
    setHorizontalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setMouseTracking(true);
}

int GridView::LineHeight() const {
    return verticalHeader()->defaultSectionSize();
}

int GridView::TopLine() const {
    return std::max(verticalHeader()->logicalIndexAt(0), 0);
}

int GridView::ShownLines() const {
    const int last = verticalHeader()->logicalIndexAt(viewport()->height() - 1);
    return (last < 0 ? m_parts.model.rowCount() : last + 1) - TopLine();
}

int GridView::LinesOnPage() const {
    return std::max(1, viewport()->height() / LineHeight());
}

QRect GridView::ColumnRect(const GridColumn& column) const {
    const int index = column.ColIndex();
    if (index < 0 || !column.Visible())
        return {};
    return {columnViewportPosition(index), 0, columnWidth(index), viewport()->height()};
}

QRect GridView::CellRect(int line, const GridColumn& column) const {
    const QRect rect = ColumnRect(column);
    return rect.isEmpty() ? rect
                          : QRect(rect.x(), rowViewportPosition(line), rect.width(), LineHeight());
}

void GridView::ShowCurrentCell() {
    if (currentIndex().isValid() && !m_mouse.IsPressed())
        scrollTo(currentIndex());
    RepaintLine(std::exchange(m_shownLine, m_parts.cursor.Line()));
    RepaintLine(m_shownLine);
    verticalHeader()->viewport()->update();
}

void GridView::RepaintLine(int line) {
    if (line >= 0)
        viewport()->update(0, rowViewportPosition(line), viewport()->width(), LineHeight());
}

void GridView::RepaintCells() {
    viewport()->update();
    verticalHeader()->viewport()->update();
}

void GridView::OpenBox(const QModelIndex& index) {
    const QScopedValueRollback opening(m_opening, true);
    edit(index, AllEditTriggers, nullptr);
}

bool GridView::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) {
    if (m_opening)
        return QTableView::edit(index, trigger, event);
    // The first character from an input method is reported here.
    GridColumn* column = m_parts.cursor.Column();
    return trigger == AnyKeyPressed && column && m_parts.cell.Open(*column);
}

void GridView::CloseBox(QWidget& box) {
    const QScopedValueRollback closing(m_closing, true);
    // Qt hides the box first, and the focus would then move to the next control.
    // Right after a list has closed, its own window isn't active yet.
    if (box.isAncestorOf(window()->focusWidget()))
        setFocus();
    QTableView::closeEditor(&box, QAbstractItemDelegate::NoHint);
}

void GridView::closeEditor(QWidget*, QAbstractItemDelegate::EndEditHint) {
    if (!m_closing)
        m_parts.cell.Close();
}

void GridView::LeaveByTab(bool forward) {
    QAbstractScrollArea::focusNextPrevChild(forward);
}

void GridView::paintEvent(QPaintEvent* event) {
    QPainter painter(viewport());
    for (const QRect& rect : event->region())
        m_parts.painter.Paint(painter, rect);
}

void GridView::resizeEvent(QResizeEvent* event) {
    QTableView::resizeEvent(event);
    m_parts.frame.PlaceColumns();
}

void GridView::scrollContentsBy(int dx, int dy) {
    QTableView::scrollContentsBy(dx, dy);
    m_parts.frame.FollowScrolling();
    // A merged cell shows its text in its first visible line.
    if (dy != 0 && m_parts.painter.MergesCells())
        viewport()->update();
}

bool GridView::viewportEvent(QEvent* event) {
    // `CellTips` shows the tool tips, with a delay of its own.
    return event->type() == QEvent::ToolTip || QTableView::viewportEvent(event);
}

bool GridView::event(QEvent* event) {
    // For Tab, Qt would move the focus out of the grid before `keyPressEvent` is called.
    if (event->type() == QEvent::KeyPress) {
        keyPressEvent(static_cast<QKeyEvent*>(event));
        return event->isAccepted();
    }
    return QTableView::event(event);
}

void GridView::keyPressEvent(QKeyEvent* event) {
    m_parts.keys.Press(*event);
}

void GridView::focusInEvent(QFocusEvent* event) {
    // The base class would move to the first cell.
    QAbstractScrollArea::focusInEvent(event);
    if (!m_closing)
        m_parts.cell.TakeFocus();
    RepaintCells();
}

void GridView::mousePressEvent(QMouseEvent* event) {
    m_mouse.Press(*event);
}

void GridView::mouseMoveEvent(QMouseEvent* event) {
    m_mouse.Move(*event);
}

void GridView::mouseReleaseEvent(QMouseEvent* event) {
    m_mouse.Release(*event);
}

void GridView::mouseDoubleClickEvent(QMouseEvent* event) {
    m_mouse.DoubleClick(*event);
}

void GridView::contextMenuEvent(QContextMenuEvent* event) {
    // Menus open when the right button is released. The menu key does the same as a click.
    if (event->reason() != QContextMenuEvent::Keyboard || !m_parts.cursor.Column())
        return;
    ShowCurrentCell();
    const QPoint point = CellRect(m_parts.cursor.Line(), *m_parts.cursor.Column()).center();
    m_parts.frame.TellMouse(*viewport(), point, &GridEvents::MouseDown, Qt::RightButton);
    m_parts.frame.TellMouseUp(*viewport(), point, Qt::RightButton);
}
