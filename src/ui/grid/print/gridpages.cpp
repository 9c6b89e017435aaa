#include "ui/grid/print/gridpages.h"

#include "ui/grid/cells/drawtext.h"
#include "ui/grid/frame/gridheader.h"
#include "ui/grid/gridparts.h"
#include "ui/looks/twips.h"
#include "util/values/adotype.h"

#include <QPainter>

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

constexpr double screenDots = 96;

/// Sets the size in pixels, so that the printer does not scale the font again.
QFont OnPaper(QFont font) {
    if (font.pointSizeF() > 0)
        font.setPixelSize(int(std::lround(font.pointSizeF() * screenDots / 72)));
    return font;
}

/// Printed pages are white, whatever the colours of the screen are.
QPalette PaperPalette() {
    QPalette palette(QColor(240, 240, 240), Qt::white);
    palette.setColor(QPalette::Base, Qt::white);
    palette.setColor(QPalette::Text, Qt::black);
    palette.setColor(QPalette::ButtonText, Qt::black);
    return palette;
}

/// Returns the column by which a reader recognises a row: the first with texts, otherwise the first
/// one.
const GridColumn* NamingColumn(const QList<GridColumn*>& columns) {
    const auto text = std::ranges::find_if(columns, [](const GridColumn* column) {
        return Ado::IsText(GridColumns::TypeOf(*column));
    });
    return text != columns.end() ? *text : columns.value(0);
}

}  // namespace

GridPages::GridPages(GridParts& parts, const GridPrint& print, QPrinter& printer)
    : m_parts(parts),
      m_print(print),
      m_printer(printer),
      m_scale(printer.logicalDpiX() / screenDots) {
    m_size = (QSizeF(printer.pageRect(QPrinter::DevicePixel).size()) / m_scale).toSize();
    m_edge = QFontMetrics(OnPaper(print.headerFont)).height() + 8;
    m_heading =
        parts.settings.columnHeaders ? parts.view.horizontalHeader()->sizeHint().height() : 0;
    m_linesOnPage =
        std::max(1, (m_size.height() - 2 * m_edge - m_heading) / parts.view.LineHeight());
    // The totals belong to all rows, so they are not printed when only the marked rows are.
    const bool hasTotals = parts.settings.columnFooters && !print.markedOnly;
    m_totalsHeight = hasTotals ? parts.frame.FooterHeight() : 0;
    m_lines = FindLines();
    m_columns = PartColumns();
}

std::vector<int> GridPages::FindLines() const {
    std::vector<int> lines(size_t(m_parts.model.Records()));
    std::iota(lines.begin(), lines.end(), 0);
    if (m_print.markedOnly) {
        std::erase_if(
            lines, [this](int line) { return !m_parts.marks.Has(m_parts.model.Bookmark(line)); });
    }
    return lines;
}

int GridPages::WidthOf(const GridColumn& column) const {
    return std::min(ToPixels(column.Width()), m_size.width());
}

std::vector<GridPages::Columns> GridPages::PartColumns() const {
    QList<GridColumn*> shown = m_parts.columns.OnScreen();
    erase_if(shown, [](const GridColumn* column) { return !column->Visible(); });
    const GridColumn* naming = NamingColumn(shown);
    std::vector<Columns> parts(1);
    int room = m_size.width();
    for (const GridColumn* column : shown) {
        if (column == naming && parts.back().end() != std::ranges::find(parts.back(), naming))
            continue;
        if (WidthOf(*column) > room) {
            parts.emplace_back();
            room = m_size.width();
            if (column != naming && WidthOf(*naming) + WidthOf(*column) <= room) {
                parts.back().push_back(naming);
                room -= WidthOf(*naming);
            }
        }
        parts.back().push_back(column);
        room -= WidthOf(*column);
    }
    return parts;
}

int GridPages::PageCount() const {
    const int lineHeight = m_parts.view.LineHeight();
    // Totals that don't fit under the last rows are printed on a page of their own.
    const int lines = int(m_lines.size()) + (m_totalsHeight + lineHeight - 1) / lineHeight;
    const int high = (lines + m_linesOnPage - 1) / m_linesOnPage;
    return std::max(high, 1) * int(m_columns.size());
}

bool GridPages::Paint() {
    QPainter painter;
    if (!painter.begin(&m_printer))
        return false;
    const int first = std::max(m_printer.fromPage(), 1) - 1;
    const int last =
        m_printer.toPage() > 0 ? std::min(m_printer.toPage(), PageCount()) : PageCount();
    for (int page = first; page < last; ++page) {
        if (page > first && !m_printer.newPage())
            return false;
        painter.save();
        painter.scale(m_scale, m_scale);
        PaintPage(painter, page);
        painter.restore();
    }
    return painter.end();
}

std::vector<PlacedCell> GridPages::Cells(const Columns& columns, int top, int height) const {
    std::vector<PlacedCell> cells;
    int left = 0;
    for (const GridColumn* column : columns) {
        const bool fills = m_parts.settings.extendRightColumn && column == columns.back() &&
                           column == m_columns.back().back();
        const int width = fills ? m_size.width() - left : WidthOf(*column);
        cells.push_back({*column, QRect(left, top, width, height)});
        left += width;
    }
    return cells;
}

void GridPages::PaintPage(QPainter& painter, int page) const {
    PaintEdge(painter, m_print.header, m_print.headerFont, 0, page);
    PaintEdge(painter, m_print.footer, m_print.footerFont, m_size.height() - m_edge, page);
    const Columns& columns = m_columns[size_t(page) % m_columns.size()];
    const size_t first = size_t(page) / m_columns.size() * size_t(m_linesOnPage);
    const size_t last = std::min(first + size_t(m_linesOnPage), m_lines.size());
    painter.setFont(OnPaper(m_parts.grid.font()));
    PaintHeadings(painter, Cells(columns, m_edge, m_heading));

    int top = m_edge + m_heading;
    for (size_t i = first; i < last; ++i) {
        CellPainter::Row row = m_parts.painter.RowAt(m_lines[i]);
        row.palette = PaperPalette();
        row.isCurrent = row.isMarked = false;
        row.onPaper = true;
        // A merged cell ends where rows between two lines are left out.
        row.isFirst = i == first || m_lines[i - 1] != m_lines[i] - 1;
        for (const auto& [column, rect] : Cells(columns, top, m_parts.view.LineHeight()))
            m_parts.painter.PaintCell(painter, rect, column, row);
        top += m_parts.view.LineHeight();
    }
    if (m_totalsHeight > 0 && page >= PageCount() - int(m_columns.size())) {
        const QPalette palette = PaperPalette();
        PaintTotals(painter, Cells(columns, top, m_totalsHeight), palette.color(QPalette::Button),
                    palette);
        top += m_totalsHeight;
    }
    painter.setPen(QPen(CellPainter::LineColor(PaperPalette()), 0));
    painter.drawLine(0, m_edge, 0, top - 1);
}

void GridPages::PaintHeadings(QPainter& painter, const std::vector<PlacedCell>& cells) const {
    const QPalette palette = PaperPalette();
    for (const auto& [column, rect] : cells) {
        painter.fillRect(rect, palette.color(QPalette::Button));
        painter.setPen(QPen(CellPainter::LineColor(palette), 0));
        painter.drawRect(rect.adjusted(0, 0, -1, -1));
        painter.setPen(Qt::black);
        DrawText(painter, rect.adjusted(4, 0, -4, 0), Qt::AlignVCenter, column.Caption(),
                 m_parts.settings.headLines);
    }
}

void GridPages::PaintEdge(QPainter& painter, const QString& text, const QFont& font, int top,
                          int page) const {
    QString filled = text;
    filled.replace(u"\\t"_s, u"\t"_s)
        .replace(u"\\p"_s, QString::number(page + 1))
        .replace(u"\\P"_s, QString::number(PageCount()));
    const Qt::Alignment places[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};
    painter.setFont(OnPaper(font));
    painter.setPen(Qt::black);
    const QStringList parts = filled.split(u'\t');
    for (int i = 0; i < std::min<int>(int(parts.size()), 3); ++i)
        DrawText(painter, {0, top, m_size.width(), m_edge}, places[i] | Qt::AlignVCenter, parts[i]);
}
