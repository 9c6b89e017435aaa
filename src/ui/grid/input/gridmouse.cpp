#include "ui/grid/input/gridmouse.h"

#include "ui/grid/celltext.h"
#include "ui/grid/gridparts.h"

#include <QApplication>
#include <QMouseEvent>
#include <QScopedValueRollback>

GridMouse::Cell GridMouse::CellAt(QPoint point) const {
    const QModelIndex index = m_parts.view.indexAt(point);
    return index.isValid() ? Cell{index.row(), &m_parts.columns[index.column()]} : Cell{};
}

void GridMouse::Press(QMouseEvent& event) {
    const QPoint point = event.position().toPoint();
    const bool isLeft = event.button() == Qt::LeftButton;
    m_parts.frame.TellMouse(*m_parts.view.viewport(), point, &GridEvents::MouseDown,
                            event.button());

    const Cell cell = CellAt(point);
    Forget();
    m_wasCurrent =
        cell.column && cell.line == m_parts.cursor.Line() && cell.column == m_parts.cursor.Column();
    if (!cell.column) {
        m_parts.cell.TakeFocus();
        return;
    }
    const QVariant clicked = m_parts.model.Bookmark(cell.line);
    // Saving the row before may bring other users' changes.
    m_wasTicked = IsTicked(m_parts.model.Value(cell.line, GridColumns::FieldOf(*cell.column)));
    if (isLeft)
        m_parts.marks.Set({});
    else
        m_parts.marks.TurnTo(clicked);
    const QScopedValueRollback pressed(m_pressed, true);
    // If the clicked column can't have the focus, the cursor stays in its own.
    GridColumn* column = cell.column->AllowFocus() ? cell.column.data() : m_parts.cursor.Column();
    if (!column)
        return;
    bool moved = m_parts.cursor.MoveTo(cell.line, *column);
    // The host may allow it in the new row.
    if (moved && cell.column && cell.column != column && cell.column->AllowFocus())
        moved = m_parts.cursor.MoveTo(m_parts.cursor.Line(), *cell.column);
    if (!moved)
        return m_parts.cell.ReturnToText();
    if (isLeft)
        m_column = cell.column;
    m_pressedAt = event.globalPosition().toPoint();
    m_pressedRow = clicked;
}

void GridMouse::Forget() {
    m_column = nullptr;
    m_pressedAt = {};
}

bool GridMouse::IsStill(const QMouseEvent& event) const {
    return m_pressedAt && (event.globalPosition().toPoint() - *m_pressedAt).manhattanLength() <
                              QApplication::startDragDistance();
}

bool GridMouse::IsInPressedRow() const {
    return m_pressedAt && m_pressedRow == m_parts.grid.Bookmark();
}

void GridMouse::Move(QMouseEvent& event) {
    m_parts.frame.TellMouseMove(*m_parts.view.viewport(), event.position().toPoint());
}

void GridMouse::Release(QMouseEvent& event) {
    const QPoint point = event.position().toPoint();
    if (event.button() == Qt::LeftButton && m_column && IsInPressedRow() &&
        (IsStill(event) || CellAt(point) == Cell{m_parts.cursor.Line(), m_column}))
        Click(point);
    m_column = nullptr;
    m_parts.frame.TellMouseUp(*m_parts.view.viewport(), point, event.button());
}

void GridMouse::Click(QPoint point) {
    GridColumn& column = *m_column;
    if (column.ColIndex() < 0 || !column.AllowFocus())
        return;
    if (m_parts.rowClicked)
        return m_parts.rowClicked();
    if (column.Items().GetPresentation() == ValueItems::CheckBox)
        return m_parts.cell.Toggle(column, m_wasTicked);
    if (!m_wasCurrent || &column != m_parts.cursor.Column())
        return;
    if (m_parts.painter.ButtonRect(column).contains(point))
        m_parts.PressButton(column);
    else if (m_parts.cell.Open(column))
        m_parts.cell.Box()->Clicked(point);
}

void GridMouse::DoubleClick(QMouseEvent& event) {
    // Both halves are meant for the row that the first one made current.
    const QPoint point = event.position().toPoint();
    if (IsStill(event) && IsInPressedRow() && CellAt(point).line != m_parts.cursor.Line()) {
        Forget();
        m_parts.Tell([&](GridEvents& events) { events.DblClick(m_parts.grid); });
        return;
    }
    Press(event);
    const Cell cell = CellAt(point);
    // The first click has set the tick, and the second one must not clear it again.
    if (cell.column && cell.column->Items().GetPresentation() == ValueItems::CheckBox)
        m_column = nullptr;
    if (cell.column && cell.line == m_parts.cursor.Line())
        m_parts.Tell([&](GridEvents& events) { events.DblClick(m_parts.grid); });
}
