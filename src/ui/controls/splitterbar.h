#pragma once

#include <QWidget>

#include <functional>

/// A bar between two panes. During a drag only the bar moves; the panes are resized when the mouse
/// button is released.
class SplitterBar : public QWidget {
    Q_OBJECT

public:
    /// In twips.
    static constexpr int thickness = 60;
    /// In twips of the parent. The bar can't reach either value.
    struct Limits {
        int least;
        int most;
    };

    /// `movement` is the direction in which the bar can be dragged. `limits` is called at every
    /// move.
    SplitterBar(Qt::Orientation movement, std::function<Limits()> limits,
                QWidget* parent = nullptr);

    /// Returns the distance from the left or upper edge of the parent, in twips.
    int Place() const;

Q_SIGNALS:
    void Released();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    int Along(QPoint point) const;
    void MoveTo(int place);

    Qt::Orientation m_movement;
    std::function<Limits()> m_limits;
    int m_grip = 0;
};
