#pragma once

#include "ui/grid/frame/gridfooter.h"
#include "ui/grid/frame/grouparea.h"
#include "ui/grid/gridcontrol.h"

#include <QObject>
#include <QScrollBar>

struct GridParts;

/// What stands around the rows: headings, record selectors, footers, the area for groups and the
/// scroll bar below them. Knows what lies where, and whether the grid has the focus.
class GridFrame : public QObject {
    Q_OBJECT

public:
    explicit GridFrame(GridParts& parts);

    GroupArea& Area() { return m_area; }

    /// Shows what the settings ask for, as high as it has to be.
    void LayOut();
    /// Columns in their order, as wide as they are.
    void PlaceColumns();
    void FollowScrolling();
    int FooterHeight() const { return m_footer.sizeHint().height(); }

    /// Returns whether the grid or its open cell has the keyboard in its window.
    bool HasFocus() const { return m_hasFocus; }

    GridControl::Place PlaceAt(QPoint point) const;
    /// A mouse event of a part of the grid, with the point in twips of the grid.
    using MouseEvent = void (GridEvents::*)(GridControl&, Qt::MouseButton, QPoint);
    void TellMouse(const QWidget& part, QPoint point, MouseEvent event, Qt::MouseButton button);
    /// After the right button the grid emits `customContextMenuRequested`, in its own pixels.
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
