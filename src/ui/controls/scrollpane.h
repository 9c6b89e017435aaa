#pragma once

#include <QScrollArea>

class QLayout;

/// Holds the inputs of a dialog, and scrolls them when the screen is too small to show all. It asks
/// for as much room as they need, so only a window that is held to its screen makes it scroll.
class ScrollPane : public QScrollArea {
public:
    explicit ScrollPane(QLayout* inputs);

    QSize minimumSizeHint() const override;
    QSize sizeHint() const override;

protected:
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
};
