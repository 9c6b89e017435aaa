#pragma once

#include <QPoint>
#include <QRect>
#include <QTimer>

struct GridParts;

/// The tip of the heading, cell or footer under the mouse.
class CellTips : public QObject {
    Q_OBJECT

public:
    explicit CellTips(GridParts& parts);

    /// In the grid's own pixels.
    void Follow(QPoint point);
    void Hide();

private:
    void Show();

    GridParts& m_parts;
    QTimer m_delay;
    QPoint m_point;
    QRect m_cell;  ///< While its tip is shown.
};
