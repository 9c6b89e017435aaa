#pragma once

#include "ui/grid/gridcolumn.h"

#include <QPoint>
#include <QPointer>
#include <QVariant>

#include <optional>

class QMouseEvent;
struct GridParts;

/// Handles mouse events in the cells.
class GridMouse {
public:
    explicit GridMouse(GridParts& parts) : m_parts(parts) {}

    void Press(QMouseEvent& event);
    void Move(QMouseEvent& event);
    void Release(QMouseEvent& event);
    void DoubleClick(QMouseEvent& event);
    /// While a button is pressed, the rows don't scroll.
    bool IsPressed() const { return m_pressed; }

private:
    struct Cell {
        int line = -1;
        QPointer<GridColumn> column = {};
        bool operator==(const Cell&) const = default;
    };

    Cell CellAt(QPoint point) const;
    void Forget();
    /// Returns whether the mouse is where the button was pressed, even if the grid has moved.
    bool IsStill(const QMouseEvent& event) const;
    /// Returns whether the row in which the button was pressed is still current. It may have moved
    /// away from the mouse, since saving the row before can sort all rows anew.
    bool IsInPressedRow() const;
    /// Handles a click into the cell that was current before, or on a check box.
    void Click(QPoint point);

    GridParts& m_parts;
    bool m_pressed = false;
    /// The column in which the left button was pressed.
    QPointer<GridColumn> m_column;
    bool m_wasCurrent = false;
    /// What the pressed cell showed if it is a check box.
    bool m_wasTicked = false;
    /// On the screen. None if the pressed row could not become current.
    std::optional<QPoint> m_pressedAt;
    QVariant m_pressedRow;
};
