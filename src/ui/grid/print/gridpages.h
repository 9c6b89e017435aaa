#pragma once

#include "ui/grid/frame/gridfooter.h"
#include "ui/grid/print/gridprint.h"

#include <QPrinter>

#include <vector>

class GridColumn;
class QPainter;
struct GridParts;

/// Prints the rows of a grid, followed by its totals. Columns that don't fit are printed on further
/// sheets, each of which repeats the column by which a reader recognises the rows.
class GridPages {
public:
    GridPages(GridParts& parts, const GridPrint& print, QPrinter& printer);

    /// Prints all pages, or those that the user chose in the printer dialog. Returns false when the
    /// printer failed.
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
    double m_scale;  ///< Printer dots for each pixel of the screen.
    QSize m_size;    ///< The size of a page in pixels.
    int m_edge;      ///< The height of header and footer.
    int m_heading;
    int m_linesOnPage;
    int m_totalsHeight;  ///< 0 when no totals are printed.
    std::vector<int> m_lines;
    std::vector<Columns> m_columns;
};
