#pragma once

#include "ui/grid/frame/gridfooter.h"
#include "ui/grid/frame/grouparea.h"
#include "ui/grid/gridcontrol.h"

#include <QObject>
#include <QScrollBar>

struct GridParts;

/// The parts around the rows: headings, record selectors, footers, the area for groups and the
/// scroll bar. Knows which part is at a point, and whether the grid has the focus.
class GridFrame : public QObject {
    Q_OBJECT

public:
    explicit GridFrame(GridParts& parts);

    GroupArea& Area() { return m_area; }

    /// Shows or hides the parts as the settings require, and updates their heights.
    void LayOut();
    /// Updates the order, the visibility and the widths of the columns on screen.
    void PlaceColumns();
    void FollowScrolling();
    int FooterHeight() const { return m_footer.sizeHint().height(); }

    /// Returns whether the grid or its open cell has the focus in its window. Another window may be
    /// active.
    bool HasFocus() const { return m_hasFocus; }

    GridControl::Place PlaceAt(QPoint point) const;
    /// A mouse event of `GridEvents`. The point is in twips of the grid.
    using MouseEvent = void (GridEvents::*)(GridControl&, Qt::MouseButton, QPoint);
    /// These inform the host about a mouse event in a part of the grid. `point` is in pixels of
    /// that part.
    void TellMouse(const QWidget& part, QPoint point, MouseEvent event, Qt::MouseButton button);
    /// If the right button was released, the grid also emits `customContextMenuRequested`, in
    /// pixels of the grid.
    void TellMouseUp(const QWidget& part, QPoint point, Qt::MouseButton button);
    void TellMouseMove(const QWidget& part, QPoint point);

private:
    void PlaceOnce();
    void FollowFocus(const QWidget* now);

    GridParts& m_parts;
    GroupArea m_area;
    GridFooter m_footer;
    QScrollBar m_scrollBar;
    bool m_placing = false;
    bool m_placeAgain = false;
    bool m_hasFocus = false;
};
