#pragma once

#include <QPoint>
#include <QRect>
#include <QTimer>

struct GridParts;

/// Shows the tool tip of the heading, cell or footer under the mouse.
class CellTips : public QObject {
    Q_OBJECT

public:
    explicit CellTips(GridParts& parts);

    /// Called when the mouse has moved. `point` is in pixels of the grid.
    void Follow(QPoint point);
    void Hide();

private:
    void Show();

    GridParts& m_parts;
    QTimer m_delay;
    QPoint m_point;
    QRect m_cell;  ///< The cell whose tip is shown.
};
