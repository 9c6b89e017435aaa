#pragma once

#include <QHeaderView>

struct GridParts;

/// The record selectors beside the rows. The user marks rows here and drags their edges to change
/// the height of all rows. They also show which row is current and whether it is being edited.
class GridSelectors : public QHeaderView {
    Q_OBJECT

public:
    explicit GridSelectors(GridParts& parts);

    QSize sizeHint() const override;

protected:
    void paintSection(QPainter* painter, const QRect& rect, int line) const override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool viewportEvent(QEvent* event) override;

private:
    bool IsEdge(int y) const;

    GridParts& m_parts;
    bool m_isMarking = false;
    /// Where the user pressed a selector, or -1 once the mouse has left that place.
    int m_markedFrom = -1;
    int m_markedTo = -1;     ///< The line under the mouse up to which rows are marked.
    int m_sizedFrom = -1;    ///< The place where the user pressed the lower edge of a row, or -1.
    int m_heightBefore = 0;  ///< The height before the drag, in twips.
    int m_shownBefore = 0;
};
