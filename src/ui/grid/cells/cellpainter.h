#pragma once

#include "ui/grid/gridstyle.h"

#include <QPalette>
#include <QRect>
#include <QString>
#include <QVariant>

class GridColumn;
class QPaintDevice;
class QPainter;
struct GridParts;

/// Paints cells. Asks the host only about rows and cells that are painted.
class CellPainter {
public:
    explicit CellPainter(GridParts& parts) : m_parts(parts) {}

    /// The properties that all cells of a row share.
    struct Row {
        int line = -1;
        QPalette palette;
        QVariant bookmark;
        GridStyle style;
        bool isCurrent = false;
        bool isMarked = false;
        /// True for the first row on the page or screen, in which merged cells show their text.
        bool isFirst = false;
        bool onPaper = false;
        /// The lines of its texts that are shown, when the others stand on other pages. A count of
        /// 0 means all that follow.
        int firstTextLine = 0;
        int textLines = 0;
    };

    void Paint(QPainter& painter, const QRect& exposed) const;
    Row RowAt(int line) const;
    void PaintCell(QPainter& painter, const QRect& rect, const GridColumn& column,
                   const Row& row) const;

    /// Returns the text that the cell shows, after the host could change it.
    QString Text(const GridColumn& column, int line, bool onPaper = false) const;
    /// Returns the width at which a cell shows its text on paper in one line. 0 for a tick.
    int WidthOnPaper(const GridColumn& column, const Row& row, const QFont& font,
                     QPaintDevice& paper) const;
    /// Returns the height of a cell that shows its text on paper, from the row's first line on.
    int HeightOnPaper(const GridColumn& column, const Row& row, int width, const QFont& font,
                      QPaintDevice& paper) const;
    /// Returns whether the cell has room for its whole text.
    bool ShowsWhole(const GridColumn& column, int line) const;
    bool MergesCells() const;
    /// Returns the place of the button in the current cell. Empty when the column has none.
    QRect ButtonRect(const GridColumn& column) const;
    /// Returns the rest of the cell, where its text is edited.
    QRect BoxRect(const GridColumn& column, int line) const;

    /// Returns how many lines of text a cell of that height shows on paper.
    static int TextLinesIn(int height, const QFont& font, QPaintDevice& paper);

    static QColor LineColor(const QPalette& palette);
    /// Numbers and dates are aligned to the right unless the column has another alignment.
    static Qt::Alignment AlignmentOf(const GridColumn& column);

private:
    GridStyle StyleOf(const GridColumn& column, const Row& row) const;
    bool Merges(const GridColumn& column) const;
    /// Returns whether the cell belongs to the one above, which shows their text.
    bool JoinsAbove(const GridColumn& column, const Row& row) const;
    bool IsSame(const GridColumn& column, int line, int neighbour) const;
    void PaintContent(QPainter& painter, QRect rect, const GridColumn& column, const Row& row,
                      const GridStyle& style) const;
    void PaintTick(QPainter& painter, const QRect& rect, const GridColumn& column, int line,
                   const QColor& back) const;
    void PaintButton(QPainter& painter, const GridColumn& column) const;

    GridParts& m_parts;
};
