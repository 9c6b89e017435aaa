#pragma once

#include <QFrame>
#include <QLabel>
#include <QPointer>

class GridColumn;
struct GridParts;

/// The drag of a heading to another place, into a group or out of one.
class HeadingDrag {
public:
    explicit HeadingDrag(GridParts& parts);

    /// Returns whether the mouse has moved far enough to begin a drag, and headings may be moved.
    bool IsWanted(QPoint from, QPoint to) const;
    bool IsRunning() const { return m_column; }
    /// `point` is in pixels of the grid.
    void Move(GridColumn& column, QPoint point);
    void Drop();

private:
    enum class Target { None, Order, Group };

    void FindTarget(QPoint point);
    void FindOrder(QPoint point);
    void ShowMark(const QRect& rect);

    GridParts& m_parts;
    QLabel m_ghost;
    QFrame m_mark;  ///< Shows where the heading would be dropped.
    QPointer<GridColumn> m_column;
    Target m_target = Target::None;
    int m_place = 0;  ///< The place among all columns or among the groups; -1 for outside the
                      ///< groups.
};
