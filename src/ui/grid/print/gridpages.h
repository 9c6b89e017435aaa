#pragma once

#include "ui/grid/frame/gridfooter.h"
#include "ui/grid/print/gridprint.h"

#include <QPrinter>

#include <vector>

class GridColumn;
class QPainter;
struct GridParts;

/// Prints the rows of a grid and the totals after the last one. Columns that don't fit go on to
/// further sheets, each of which repeats the column that names the rows.
class GridPages {
public:
    GridPages(GridParts& parts, const GridPrint& print, QPrinter& printer);

    /// All, or those that the printer was asked for. False when the printer failed.
    bool Paint();

private:
    using Columns = std::vector<const GridColumn*>;

    std::vector<int> FindLines() const;
    int WidthOf(const GridColumn& column) const;
    std::vector<Columns> PartColumns() const;
    std::vector<PlacedCell> Cells(const Columns& columns, int top, int height) const;
    void PaintPage(QPainter& painter, int page) const;
    void PaintHeadings(QPainter& painter, const std::vector<PlacedCell>& cells) const;
    void PaintEdge(QPainter& painter, const QString& text, const QFont& font, int top,
                   int page) const;
    int PageCount() const;

    GridParts& m_parts;
    const GridPrint& m_print;
    QPrinter& m_printer;
    double m_scale;  ///< Dots of the printer to a pixel of the screen.
    QSize m_size;    ///< Of a page, in such pixels.
    int m_edge;      ///< Height of header and footer.
    int m_heading;
    int m_linesOnPage;
    int m_totalsHeight;  ///< 0 when no totals are printed.
    std::vector<int> m_lines;
    std::vector<Columns> m_columns;
};
