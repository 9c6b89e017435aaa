#pragma once

#include <QWidget>

struct GridParts;

/// The totals below the rows, each under its column.
class GridFooter : public QWidget {
    Q_OBJECT

public:
    explicit GridFooter(GridParts& parts);

    /// As high as the footer with the most lines.
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    GridParts& m_parts;
};
