#pragma once

#include <QWidget>

#include <vector>

class GridColumn;
struct GridParts;

/// A column and the place of its cell in a row.
struct PlacedCell {
    const GridColumn& column;
    QRect rect;
};

/// Paints the totals of `cells`, which lie side by side, on the background `back`. A total that is
/// wider than its column runs on into empty neighbours.
void PaintTotals(QPainter& painter, const std::vector<PlacedCell>& cells, const QColor& back,
                 const QPalette& palette);

/// The totals below the rows, each under its column.
class GridFooter : public QWidget {
    Q_OBJECT

public:
    explicit GridFooter(GridParts& parts);

    /// The footer is as high as its longest text.
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    GridParts& m_parts;
};
