#pragma once

#include <QFrame>
#include <QLabel>
#include <QPointer>

class GridColumn;
struct GridParts;

/// A heading on its way to another place, into a group or out of one.
class HeadingDrag {
public:
    explicit HeadingDrag(GridParts& parts);

    /// The mouse has moved far enough, and headings may be moved.
    bool IsWanted(QPoint from, QPoint to) const;
    bool IsRunning() const { return m_column; }
    /// In the grid's own pixels.
    void Move(GridColumn& column, QPoint point);
    void Drop();

private:
    enum class Target { None, Order, Group };

    void FindTarget(QPoint point);
    void FindOrder(QPoint point);
    void ShowMark(const QRect& rect);

    GridParts& m_parts;
    QLabel m_ghost;
    QFrame m_mark;  ///< Where it would be dropped.
    QPointer<GridColumn> m_column;
    Target m_target = Target::None;
    int m_place = 0;  ///< Among all columns or the groups, -1 out of the groups.
};
