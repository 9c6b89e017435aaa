#pragma once

#include "ui/grid/gridstyle.h"

#include <QPalette>
#include <QRect>
#include <QString>
#include <QVariant>

class GridColumn;
class QPainter;
struct GridParts;

/// Draws cells. The host is asked for drawn rows and cells only.
class CellPainter {
public:
    explicit CellPainter(GridParts& parts) : m_parts(parts) {}

    /// What all cells of a row share.
    struct Row {
        int line = -1;
        QPalette palette;
        QVariant bookmark;
        GridStyle style;
        bool isCurrent = false;
        bool isMarked = false;
        /// The first row on the page or screen: a merged cell has its text there.
        bool isFirst = false;
        bool onPaper = false;
    };

    void Paint(QPainter& painter, const QRect& exposed) const;
    Row RowAt(int line) const;
    void PaintCell(QPainter& painter, const QRect& rect, const GridColumn& column,
                   const Row& row) const;

    /// What a cell shows, the host asked.
    QString Text(const GridColumn& column, int line, bool onPaper = false) const;
    bool ShowsWhole(const GridColumn& column, int line) const;
    bool MergesCells() const;
    /// The button in the current cell; empty without one.
    QRect ButtonRect(const GridColumn& column) const;
    /// The rest of a cell, where its text is typed.
    QRect BoxRect(const GridColumn& column, int line) const;

    static QColor LineColor(const QPalette& palette);
    /// Numbers and dates stand at the right unless the column says otherwise.
    static Qt::Alignment AlignmentOf(const GridColumn& column);

private:
    GridStyle StyleOf(const GridColumn& column, const Row& row) const;
    bool Merges(const GridColumn& column) const;
    bool IsSame(const GridColumn& column, int line, int neighbour) const;
    void PaintContent(QPainter& painter, QRect rect, const GridColumn& column, const Row& row,
                      const GridStyle& style) const;
    void PaintTick(QPainter& painter, const QRect& rect, const GridColumn& column, int line,
                   const QColor& back) const;
    void PaintButton(QPainter& painter, const GridColumn& column) const;

    GridParts& m_parts;
};
