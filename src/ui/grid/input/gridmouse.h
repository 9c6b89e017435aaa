#pragma once

#include "ui/grid/gridcolumn.h"

#include <QPoint>
#include <QPointer>

class QMouseEvent;
struct GridParts;

/// What the mouse does among the cells.
class GridMouse {
public:
    explicit GridMouse(GridParts& parts) : m_parts(parts) {}

    void Press(QMouseEvent& event);
    void Move(QMouseEvent& event);
    void Release(QMouseEvent& event);
    void DoubleClick(QMouseEvent& event);
    /// The rows stand still under a pressed button.
    bool IsPressed() const { return m_pressed; }

private:
    struct Cell {
        int line = -1;
        QPointer<GridColumn> column = {};
        bool operator==(const Cell&) const = default;
    };

    Cell CellAt(QPoint point) const;
    /// A click into the cell that was current before, or on a check box.
    void Click(QPoint point);

    GridParts& m_parts;
    bool m_pressed = false;
    Cell m_cell;  ///< That the button went down on.
    bool m_wasCurrent = false;
};
