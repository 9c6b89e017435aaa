#pragma once

#include <QWidget>

#include <functional>

/// A bar between two panes. Only the bar follows the mouse; the panes follow when it is let go.
/// Arrow keys move it too when it has the focus.
class SplitterBar : public QWidget {
    Q_OBJECT

public:
    /// Twips.
    static constexpr int thickness = 60;
    /// In twips of the parent, both ends excluded.
    struct Limits {
        int least;
        int most;
    };

    /// `movement`: the direction in which it is dragged. The limits are asked for at every move.
    SplitterBar(Qt::Orientation movement, std::function<Limits()> limits,
                QWidget* parent = nullptr);

    /// Twips from the left or upper edge of the parent.
    int Place() const;

Q_SIGNALS:
    void Released();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    int Along(QPoint point) const;
    /// False beyond the limits.
    bool MoveTo(int place);
    void Colour(const QColor& color);

    Qt::Orientation m_movement;
    std::function<Limits()> m_limits;
    int m_grip = 0;
};
