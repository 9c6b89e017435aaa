#pragma once

#include <QPointer>
#include <QWidget>

class GridColumn;
struct GridParts;

/// The area above a grid into which the user drags headings to group the rows by these columns.
class GroupArea : public QWidget {
    Q_OBJECT

public:
    explicit GroupArea(GridParts& parts);

    /// Returns the place among the groups for a heading that is dropped here.
    int PlaceAt(int x) const;
    /// Returns the place of a heading, or the room behind the last one.
    QRect HeadingRect(int place) const;

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    GridParts& m_parts;
    QPointer<GridColumn> m_pressed;
    QPoint m_pressPoint;
};
