#include "ui/controls/scrollpane.h"

#include <QApplication>
#include <QEvent>
#include <QLayout>
#include <QScrollBar>

ScrollPane::ScrollPane(QLayout* inputs) {
    auto* content = new QWidget;
    content->setLayout(inputs);
    inputs->setContentsMargins({});
    setWidget(content);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    content->setAutoFillBackground(false);
    viewport()->setAutoFillBackground(false);
    // Qt scrolls only when the focus moves inside. A click must not move what it was aimed at.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        if (now && widget()->isAncestorOf(now) && QApplication::mouseButtons() == Qt::NoButton)
            ensureWidgetVisible(now);
    });
}

QSize ScrollPane::minimumSizeHint() const {
    // The scroll bar must not cover the right edge, nor bring up a second one.
    return widget()->minimumSizeHint() + QSize(verticalScrollBar()->sizeHint().width(), 0);
}

QSize ScrollPane::sizeHint() const {
    return widget()->sizeHint().expandedTo(minimumSizeHint());
}

void ScrollPane::showEvent(QShowEvent* event) {
    // The inputs know their real sizes only now.
    updateGeometry();
    QScrollArea::showEvent(event);
}

bool ScrollPane::eventFilter(QObject* watched, QEvent* event) {
    if (watched == widget() && event->type() == QEvent::LayoutRequest)
        updateGeometry();
    return QScrollArea::eventFilter(watched, event);
}
