#include "record/form/boxpage.h"

#include "grid/boxes/mybox.h"

#include <QStyle>

BoxPage::BoxPage() {
    setObjectName("picContEdit");
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setWidget(new QWidget);
    // The tab's own ground shows through.
    widget()->setAutoFillBackground(false);
    viewport()->setAutoFillBackground(false);
}

MyBox& BoxPage::AddBox() {
    m_boxes += new MyBox(widget());
    return *m_boxes.last();
}

QSize BoxPage::Arrange(int height) {
    constexpr int belowLast = 5;
    const int limit = m_columns.maxHeight > 0 ? std::min(height, m_columns.maxHeight) : height;
    QPoint next(m_columns.left, m_columns.top);
    QSize content(0, 0);
    for (MyBox* box : m_boxes) {
        if (box->isHidden())
            continue;
        const int boxHeight = box->heightForWidth(m_columns.width);
        if (next.y() > m_columns.top && next.y() + boxHeight + belowLast > limit)
            next = {next.x() + m_columns.width + m_columns.left, m_columns.top};
        box->setGeometry({next, QSize(m_columns.width, boxHeight)});
        content = content.expandedTo(
            {next.x() + m_columns.width + m_columns.left, next.y() + boxHeight + belowLast});
        next.ry() += boxHeight + m_columns.belowControl;
    }
    widget()->resize(content);
    return content;
}

void BoxPage::resizeEvent(QResizeEvent* event) {
    // The columns leave room for the scroll bar when they need one.
    if (Arrange().width() > width())
        Arrange(height() - style()->pixelMetric(QStyle::PM_ScrollBarExtent));
    QScrollArea::resizeEvent(event);
}
