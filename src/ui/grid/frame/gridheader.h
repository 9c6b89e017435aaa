#pragma once

#include <QHeaderView>
#include <QPointer>

class GridColumn;
struct GridParts;

/// The headings. Here the user changes the widths of columns and drags them to another place or
/// into a group.
class GridHeader : public QHeaderView {
    Q_OBJECT

public:
    explicit GridHeader(GridParts& parts);

    QSize sizeHint() const override;

protected:
    void paintSection(QPainter* painter, const QRect& rect, int index) const override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }
    bool viewportEvent(QEvent* event) override;

private:
    /// Returns the column whose right edge is at this place, or null when the user may not move
    /// that edge.
    GridColumn* EdgeAt(int x) const;
    GridColumn* ColumnAt(int x) const;

    GridParts& m_parts;
    QPointer<GridColumn> m_pressed;
    QPointer<GridColumn> m_sized;
    QPoint m_pressPoint;
    int m_widthBefore = 0;  ///< The width before the drag, in twips.
    int m_shownBefore = 0;
};

/// Paints a heading, in the header or in the area for groups.
void PaintHeading(QPainter& painter, const QRect& rect, const GridColumn& column,
                  const QWidget& widget, int lines);
