#include "ui/grid/input/gridkeys.h"

#include "ui/grid/celltext.h"
#include "ui/grid/gridparts.h"
#include "ui/grid/input/arranging.h"
#include "ui/windows/keys.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QPushButton>

#include <algorithm>

namespace {

bool OpensList(const QKeyEvent& event) {
    return event.key() == Qt::Key_F4 ||
           (event.key() == Qt::Key_Down && event.modifiers() == Qt::AltModifier);
}

bool IsTab(const QKeyEvent& event) {
    return (event.key() == Qt::Key_Tab || event.key() == Qt::Key_Backtab) &&
           !(event.modifiers() & Qt::ControlModifier);
}

bool GoesBack(const QKeyEvent& event) {
    return event.key() == Qt::Key_Backtab || event.modifiers() & Qt::ShiftModifier;
}

}  // namespace

bool GridKeys::Press(QKeyEvent& event) {
    event.ignore();
    m_parts.Tell([&](GridEvents& events) { events.KeyDown(m_parts.grid, event); });
    if (event.isAccepted())
        return true;
    const bool taken = m_parts.cell.List().Press(event) ||
                       (m_parts.cell.IsOpen() ? PressInCell(event) : PressInGrid(event));
    event.setAccepted(taken);
    return taken;
}

bool GridKeys::PressInCell(QKeyEvent& event) {
    const CellBox* box = m_parts.cell.Box();
    if (event.key() == Qt::Key_Escape)
        m_parts.cell.Cancel();
    else if (OpensList(event))
        m_parts.PressButton(*m_parts.cursor.Column());
    else if (IsTab(event))
        Tab(!GoesBack(event));
    else if (IsEnter(event))
        EnterInCell(event);
    else if (box && box->IsMultiline())
        return false;
    else
        switch (event.key()) {
            case Qt::Key_Up:
            case Qt::Key_Down:
            case Qt::Key_PageUp:
            case Qt::Key_PageDown:
                return Move(event);
            default:
                return false;
        }
    return true;
}

/// Enter starts a new line where the cell can have several, and otherwise closes it, as Ctrl+Enter
/// always does.
void GridKeys::EnterInCell(const QKeyEvent& event) {
    CellBox* box = m_parts.cell.Box();
    if (box && box->IsMultiline() && !(event.modifiers() & Qt::ControlModifier))
        box->Type(QStringLiteral("\n"));
    else
        m_parts.cell.Close();
}

bool GridKeys::PressInGrid(QKeyEvent& event) {
    GridColumn* column = m_parts.cursor.Column();
    if (event.key() == Qt::Key_Escape) {
        const bool pending = m_parts.row.IsPending();
        m_parts.row.Discard();
        return pending;
    }
    if (event.key() == Qt::Key_Delete && !m_parts.marks.Bookmarks().isEmpty() &&
        m_parts.settings.allowDelete) {
        m_parts.row.DeleteMarked();
        return true;
    }
    if (IsEnter(event))
        return Enter();
    if (IsTab(event))
        return Tab(!GoesBack(event));
    if (!column)
        return false;
    if (OpensList(event)) {
        m_parts.PressButton(*column);
        return true;
    }
    if (event.key() == Qt::Key_F2)
        return m_parts.cell.Open(*column);
    return ArrangeByKey(m_parts, event) || Move(event) || Type(event);
}

bool GridKeys::Move(const QKeyEvent& event) {
    const GridColumns& columns = m_parts.columns;
    const qsizetype place = columns.OnScreen().indexOf(m_parts.cursor.Column());
    const qsizetype lastPlace = columns.Count() - 1;
    const int line = m_parts.cursor.Line();
    const int lastLine = m_parts.model.rowCount() - 1;
    const bool withControl = event.modifiers() & Qt::ControlModifier;
    switch (event.key()) {
        case Qt::Key_Up:
            Go(withControl ? 0 : line - 1, nullptr);
            break;
        case Qt::Key_Down:
            Go(withControl ? lastLine : line + 1, nullptr);
            break;
        case Qt::Key_PageUp:
            Go(line - m_parts.view.LinesOnPage(), nullptr);
            break;
        case Qt::Key_PageDown:
            Go(line + m_parts.view.LinesOnPage(), nullptr);
            break;
        case Qt::Key_Left:
            Go(line, columns.FocusableFrom(place - 1, -1));
            break;
        case Qt::Key_Right:
            Go(line, columns.FocusableFrom(place + 1, 1));
            break;
        case Qt::Key_Home:
            Go(withControl ? 0 : line, columns.FocusableFrom(0, 1));
            break;
        case Qt::Key_End:
            Go(withControl ? lastLine : line, columns.FocusableFrom(lastPlace, -1));
            break;
        default:
            return false;
    }
    if (event.modifiers() & Qt::ShiftModifier && m_parts.cursor.Line() != line)
        m_parts.marks.Extend(line, m_parts.cursor.Line());
    return true;
}

void GridKeys::Go(int line, GridColumn* column) {
    if (!column)
        column = m_parts.cursor.Column();
    const int lastLine = m_parts.model.rowCount() - 1;
    if (lastLine >= 0)
        m_parts.cursor.MoveTo(std::clamp(line, 0, lastLine), *column);
}

bool GridKeys::Tab(bool forward) {
    GridColumn* from = m_parts.cursor.Column();
    const bool pending = m_parts.row.IsPending();
    if (!m_parts.cell.Close())
        return true;
    // The host may have moved the cursor when the cell was closed.
    if (from && m_parts.cursor.Column() != from)
        return true;
    const int step = forward ? 1 : -1;
    const GridColumns& columns = m_parts.columns;
    const int line = m_parts.cursor.Line();
    const int nextLine = line + step;
    GridColumn* next = columns.FocusableFrom(columns.OnScreen().indexOf(from) + step, step);
    if (next && line >= 0)
        m_parts.cursor.MoveTo(line, *next);
    else if (pending && nextLine >= 0 && nextLine < m_parts.model.rowCount())
        m_parts.cursor.MoveTo(nextLine,
                              *columns.FocusableFrom(forward ? 0 : columns.Count() - 1, step));
    else
        m_parts.view.LeaveByTab(forward);
    return true;
}

bool GridKeys::Enter() {
    for (const QPushButton* button : m_parts.grid.window()->findChildren<QPushButton*>()) {
        // Returns false, so that the window presses its default button.
        if (button->isDefault() && button->isVisible() && button->isEnabled())
            return false;
    }
    if (m_parts.cursor.Line() >= 0)
        m_parts.Tell([&](GridEvents& events) { events.DblClick(m_parts.grid); });
    return true;
}

bool GridKeys::Type(const QKeyEvent& event) {
    GridColumn& column = *m_parts.cursor.Column();
    if (event.matches(QKeySequence::Copy)) {
        QApplication::clipboard()->setText(column.Text());
        return true;
    }
    const bool isTick = column.Items().GetPresentation() == ValueItems::CheckBox;
    if (isTick && event.key() == Qt::Key_Space) {
        m_parts.cell.Toggle(column, IsTicked(column.Value()));
        return true;
    }
    const bool isCommand = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier);
    const bool pastes = event.matches(QKeySequence::Paste);
    const QString typed = pastes      ? QApplication::clipboard()->text()
                          : isCommand ? QString()
                                      : event.text();
    if (isTick || typed.isEmpty() || (!pastes && !typed[0].isPrint()))
        return false;
    if (!CellEditor::Refuses(column, event) && m_parts.cell.Open(column, typed[0]))
        m_parts.cell.Box()->Type(typed);
    return true;
}
