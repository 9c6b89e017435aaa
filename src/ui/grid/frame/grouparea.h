#pragma once

#include <QPointer>
#include <QWidget>

class GridColumn;
struct GridParts;

/// The area above a grid that takes dragged headings: its rows are grouped by them.
class GroupArea : public QWidget {
    Q_OBJECT

public:
    explicit GroupArea(GridParts& parts);

    /// Where a heading dropped there stands among the groups.
    int PlaceAt(int x) const;
    /// Of a heading, or of the room behind the last.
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
