#pragma once

#include <QHeaderView>

struct GridParts;

/// The record selectors beside the rows: they mark rows, show which is current and edited, and take
/// the drag that makes all rows higher.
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
    int m_sizedFrom = -1;    ///< Where the lower edge of the sized line was pressed.
    int m_heightBefore = 0;  ///< In twips.
    int m_shownBefore = 0;
};
