#pragma once

#include "ui/grid/cells/cellpainter.h"
#include "ui/grid/frame/gridfooter.h"
#include "ui/grid/print/gridprint.h"

#include <QPrinter>

#include <vector>

class GridColumn;
class QPainter;
struct GridParts;

/// Prints the rows of a grid, followed by its totals. Rows grow with their texts, and go on
/// overleaf when a text needs more than a page. Columns that don't fit are printed on further
/// sheets. Then each sheet shows the numbers of the rows, and repeats the column that names them.
class GridPages {
public:
    GridPages(GridParts& parts, const GridPrint& print, QPrinter& printer);

    /// Prints all pages, or those that the user chose in the printer dialog. Returns false when the
    /// printer failed.
    bool Paint();

private:
    /// A row, or the part of it that stands on one page.
    struct PrintedRow {
        int line;
        int number;
        int height = 0;
        int firstTextLine = 0;
        int textLines = 0;  ///< 0 for all that follow.
    };
    struct PrintedColumn {
        const GridColumn* column;
        int width;
    };
    using Columns = std::vector<PrintedColumn>;

    void FindRows();
    const GridColumn* NamingColumn(const QList<GridColumn*>& columns) const;
    void PartColumns();
    void PartAround(const GridColumn& naming, const QList<GridColumn*>& shown);
    int SpareRoom(const Columns& columns) const;
    void ShareSpareRoom(Columns& columns, const std::vector<CellPainter::Row>& judged) const;
    CellPainter::Row RowAt(size_t index, bool isFirst) const;
    int HeightOf(size_t index, bool isFirst) const;
    void PartRows();
    std::vector<PlacedCell> Cells(const Columns& columns, int top, int height) const;
    void PaintPage(QPainter& painter, int page) const;
    int PaintRows(QPainter& painter, const Columns& columns, size_t first, size_t last) const;
    void PaintHeadings(QPainter& painter, const std::vector<PlacedCell>& cells) const;
    void PaintNumber(QPainter& painter, const QString& text, int top, int height,
                     int textHeight) const;
    void PaintEdge(QPainter& painter, const QString& text, const QFont& font, int top,
                   int page) const;
    int PageCount() const;

    GridParts& m_parts;
    const GridPrint& m_print;
    QPrinter& m_printer;
    QFont m_font;
    double m_scale;  ///< Printer dots for each pixel of the screen.
    QSize m_size;    ///< The size of a page in pixels.
    int m_edge;      ///< The height of header and footer.
    int m_heading;
    int m_room;             ///< The height of a page that is left for rows.
    int m_totalsHeight;     ///< 0 when no totals are printed.
    int m_numberWidth = 0;  ///< 0 when all columns fit on one sheet.
    std::vector<PrintedRow> m_rows;
    /// Repeated where a row goes on overleaf. Null when only long texts could name it.
    const GridColumn* m_naming = nullptr;
    /// The first row of each page. Totals that don't fit under the last rows have a page without
    /// rows.
    std::vector<size_t> m_firstRows;
    std::vector<Columns> m_columns;
};
