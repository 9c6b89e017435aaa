#pragma once

#include "ui/grid/gridprint.h"

#include <QPrinter>

#include <vector>

class GridColumn;
class QPainter;
struct GridParts;

/// A grid on paper: its lines from the first to the last, and what is wider than a page on pages of
/// its own.
class GridPages {
public:
    GridPages(GridParts& parts, const GridPrint& print, QPrinter& printer);

    /// All, or those that the printer was asked for. False when the printer failed.
    bool Paint();

private:
    using Columns = std::vector<const GridColumn*>;
    struct Cell {
        const GridColumn& column;
        QRect rect;
    };

    std::vector<int> FindLines() const;
    std::vector<Columns> PartColumns() const;
    std::vector<Cell> Cells(const Columns& columns, int top, int height) const;
    void PaintPage(QPainter& painter, int page) const;
    void PaintHeadings(QPainter& painter, const std::vector<Cell>& cells) const;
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
    std::vector<int> m_lines;
    std::vector<Columns> m_columns;
};
