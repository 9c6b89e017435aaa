#include "ui/grid/print/gridpages.h"

#include "ui/grid/cells/drawtext.h"
#include "ui/grid/frame/gridheader.h"
#include "ui/grid/gridparts.h"
#include "ui/looks/fonts.h"
#include "ui/looks/twips.h"
#include "util/text/lists.h"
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

/// Returns the height that a part of the grid has with the usual system font. Tables are enlarged
/// with a larger one, but their pages stay the same.
int UsualHeight(int height) {
    return int(std::lround(height / TextScale()));
}

/// Printed pages are white, whatever the colours of the screen are.
QPalette PaperPalette() {
    QPalette palette(QColor(240, 240, 240), Qt::white);
    palette.setColor(QPalette::Base, Qt::white);
    palette.setColor(QPalette::Text, Qt::black);
    palette.setColor(QPalette::ButtonText, Qt::black);
    return palette;
}

/// Widths and texts are judged by the first rows.
constexpr size_t mostRowsJudged = 500;
/// Measuring reads every row before the first page is painted. In longer lists, the texts of a row
/// are cut as on the screen.
constexpr size_t mostRowsMeasured = 100'000;
constexpr int cellMargin = 4;

bool HoldsLongTexts(const GridColumn& column) {
    const int type = GridColumns::TypeOf(column);
    return type == Ado::LongVarChar || type == Ado::LongVarWChar;
}

/// For the column that names the row on each page on which it goes on.
CellPainter::Row WithAllText(CellPainter::Row row) {
    row.firstTextLine = row.textLines = 0;
    return row;
}

}  // namespace

GridPages::GridPages(GridParts& parts, const GridPrint& print, QPrinter& printer)
    : m_parts(parts),
      m_print(print),
      m_printer(printer),
      m_font(OnPaper(parts.grid.font())),
      m_scale(printer.logicalDpiX() / screenDots) {
    m_font.setPixelSize(int(std::lround(m_font.pixelSize() / TextScale())));
    m_size = (QSizeF(printer.pageRect(QPrinter::DevicePixel).size()) / m_scale).toSize();
    m_edge = QFontMetrics(OnPaper(print.headerFont)).height() + 8;
    m_heading = parts.settings.columnHeaders
                    ? UsualHeight(parts.view.horizontalHeader()->sizeHint().height())
                    : 0;
    m_room = m_size.height() - 2 * m_edge - m_heading;
    // The totals belong to all rows, so they are not printed when only the marked rows are.
    const bool hasTotals = parts.settings.columnFooters && !print.markedOnly;
    m_totalsHeight = hasTotals ? UsualHeight(parts.frame.FooterHeight()) : 0;
    FindRows();
    PartColumns();
    PartRows();
}

void GridPages::FindRows() {
    for (int line = 0; line < m_parts.model.Records(); ++line) {
        if (!m_print.markedOnly || m_parts.marks.Has(m_parts.model.Bookmark(line)))
            m_rows.push_back({line, int(m_rows.size()) + 1});
    }
}

const GridColumn* GridPages::NamingColumn(const QList<GridColumn*>& columns) const {
    const auto given = std::ranges::find(columns, m_print.namingField, &GridColumn::DataField);
    if (given != columns.end())
        return *given;
    QList<const GridColumn*> candidates;
    QList<QStringList> texts;
    for (const GridColumn* column : columns) {
        if (!Ado::IsText(GridColumns::TypeOf(*column)) || HoldsLongTexts(*column))
            continue;
        candidates += column;
        QStringList& shown = texts.emplace_back();
        for (size_t i = 0; i < std::min(m_rows.size(), mostRowsJudged); ++i)
            shown += m_parts.painter.Text(*column, m_rows[i].line, true);
    }
    return candidates.value(FindNamingColumn(texts), columns.value(0));
}

void GridPages::PartColumns() {
    QList<GridColumn*> shown = m_parts.columns.OnScreen();
    erase_if(shown, [](const GridColumn* column) { return !column->Visible(); });
    const GridColumn* naming = NamingColumn(shown);
    if (naming && !HoldsLongTexts(*naming))
        m_naming = naming;
    m_columns.resize(1);
    for (const GridColumn* column : shown)
        m_columns[0].push_back({column, ToPixels(column->Width())});
    if (shown.size() == 1)
        m_columns[0][0].width = std::min(m_columns[0][0].width, m_size.width());
    else if (SpareRoom(m_columns[0]) < 0)
        PartAround(*naming, shown);

    std::vector<CellPainter::Row> judged;
    for (size_t i = 0; i < std::min(m_rows.size(), mostRowsJudged); ++i)
        judged.push_back(RowAt(i, true));
    for (Columns& columns : m_columns)
        ShareSpareRoom(columns, judged);
    if (Columns& last = m_columns.back(); m_parts.settings.extendRightColumn && !last.empty())
        last.back().width += SpareRoom(last);
}

/// Parts the columns on sheets that all show the naming one. It may become as narrow as a quarter
/// of the sheet to leave room for the others, since texts wrap on paper.
void GridPages::PartAround(const GridColumn& naming, const QList<GridColumn*>& shown) {
    const QString longest = QString::number(std::max<size_t>(m_rows.size(), 100));
    m_numberWidth = QFontMetrics(m_font).horizontalAdvance(longest) + 2 * cellMargin + 1;
    const int sheet = m_size.width() - m_numberWidth;
    const int wanted = ToPixels(naming.Width());
    const int most = sheet - std::min(wanted, sheet / 4);
    m_columns.assign(1, {});
    int room = most;
    for (const GridColumn* column : shown) {
        if (column == &naming)
            continue;
        const int width = std::min(ToPixels(column->Width()), most);
        if (width > room) {
            m_columns.emplace_back();
            room = most;
        }
        m_columns.back().push_back({column, width});
        room -= width;
    }
    // On the first sheet it keeps its place, if that is there.
    const size_t place = size_t(shown.indexOf(&naming));
    for (Columns& columns : m_columns) {
        const PrintedColumn named{&naming, std::min(wanted, SpareRoom(columns))};
        const bool isInPlace = &columns == &m_columns[0] && place <= columns.size();
        columns.insert(columns.begin() + (isInPlace ? place : 0), named);
    }
}

int GridPages::SpareRoom(const Columns& columns) const {
    return std::accumulate(
        columns.begin(), columns.end(), m_size.width() - m_numberWidth,
        [](int room, const PrintedColumn& printed) { return room - printed.width; });
}

/// Widens the columns whose texts are cut, those that need least first.
void GridPages::ShareSpareRoom(Columns& columns,
                               const std::vector<CellPainter::Row>& judged) const {
    int spare = SpareRoom(columns);
    std::vector<std::pair<int, PrintedColumn*>> narrow;
    for (PrintedColumn& printed : columns) {
        int widest = 0;
        for (const CellPainter::Row& row : judged)
            widest = std::max(
                widest, m_parts.painter.WidthOnPaper(*printed.column, row, m_font, m_printer));
        if (const int lack = widest - printed.width; lack > 0)
            narrow.emplace_back(lack, &printed);
    }
    std::ranges::sort(narrow);
    for (size_t i = 0; i < narrow.size(); ++i) {
        const int more = std::min(narrow[i].first, spare / int(narrow.size() - i));
        narrow[i].second->width += more;
        spare -= more;
    }
}

CellPainter::Row GridPages::RowAt(size_t index, bool isFirst) const {
    const int line = m_rows[index].line;
    CellPainter::Row row = m_parts.painter.RowAt(line);
    row.palette = PaperPalette();
    row.isCurrent = row.isMarked = false;
    row.onPaper = true;
    // A merged cell ends where rows between two lines are left out.
    row.isFirst = isFirst || m_rows[index - 1].line != line - 1;
    row.firstTextLine = m_rows[index].firstTextLine;
    row.textLines = m_rows[index].textLines;
    return row;
}

int GridPages::HeightOf(size_t index, bool isFirst) const {
    int height = std::min(UsualHeight(m_parts.view.LineHeight()), m_room);
    if (m_rows.size() > mostRowsMeasured)
        return height;
    const CellPainter::Row row = RowAt(index, isFirst);
    const CellPainter::Row whole = WithAllText(row);
    for (const Columns& columns : m_columns) {
        for (const auto& [column, width] : columns) {
            const bool isNaming = column == m_naming;
            const int needed = m_parts.painter.HeightOnPaper(*column, isNaming ? whole : row, width,
                                                             m_font, m_printer);
            height = std::max(height, isNaming ? std::min(needed, m_room) : needed);
        }
    }
    return height;
}

void GridPages::PartRows() {
    const int mostLines = CellPainter::TextLinesIn(m_room, m_font, m_printer);
    int filled = 0;
    m_firstRows = {0};
    for (size_t i = 0; i < m_rows.size(); ++i) {
        int height = HeightOf(i, i == m_firstRows.back());
        if (filled > 0 && filled + height > m_room) {
            m_firstRows.push_back(i);
            filled = 0;
            height = HeightOf(i, true);
        }
        if (CellPainter::TextLinesIn(height, m_font, m_printer) > mostLines) {
            PrintedRow rest = m_rows[i];
            rest.firstTextLine += mostLines;
            m_rows[i].textLines = mostLines;
            m_rows.insert(m_rows.begin() + ptrdiff_t(i) + 1, rest);
        }
        m_rows[i].height = std::min(height, m_room);
        filled += m_rows[i].height;
    }
    if (filled > 0 && filled + m_totalsHeight > m_room)
        m_firstRows.push_back(m_rows.size());
}

int GridPages::PageCount() const {
    return int(m_firstRows.size() * m_columns.size());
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
    int left = m_numberWidth;
    for (const auto& [column, width] : columns) {
        cells.push_back({*column, QRect(left, top, width, height)});
        left += width;
    }
    return cells;
}

void GridPages::PaintPage(QPainter& painter, int page) const {
    PaintEdge(painter, m_print.header, m_print.headerFont, 0, page);
    PaintEdge(painter, m_print.footer, m_print.footerFont, m_size.height() - m_edge, page);
    const Columns& columns = m_columns[size_t(page) % m_columns.size()];
    const size_t high = size_t(page) / m_columns.size();
    const bool isLast = high + 1 == m_firstRows.size();
    painter.setFont(m_font);
    PaintHeadings(painter, Cells(columns, m_edge, m_heading));
    int bottom = PaintRows(painter, columns, m_firstRows[high],
                           isLast ? m_rows.size() : m_firstRows[high + 1]);
    if (m_totalsHeight > 0 && isLast) {
        const QPalette palette = PaperPalette();
        PaintTotals(painter, Cells(columns, bottom, m_totalsHeight),
                    palette.color(QPalette::Button), palette);
        bottom += m_totalsHeight;
    }
    painter.setPen(QPen(CellPainter::LineColor(PaperPalette()), 0));
    painter.drawLine(0, m_edge, 0, bottom - 1);
}

int GridPages::PaintRows(QPainter& painter, const Columns& columns, size_t first,
                         size_t last) const {
    const int oneLine = painter.fontMetrics().height() + 4;
    int top = m_edge + m_heading;
    for (size_t i = first; i < last; ++i) {
        const int height = m_rows[i].height;
        const CellPainter::Row row = RowAt(i, i == first);
        const CellPainter::Row whole = WithAllText(row);
        for (const auto& [column, rect] : Cells(columns, top, height))
            m_parts.painter.PaintCell(painter, rect, column, &column == m_naming ? whole : row);
        PaintNumber(painter, QString::number(m_rows[i].number), top, height, oneLine);
        top += height;
    }
    return top;
}

/// Paints what stands left of the columns. The text is centred in the first `textHeight` pixels.
void GridPages::PaintNumber(QPainter& painter, const QString& text, int top, int height,
                            int textHeight) const {
    if (m_numberWidth == 0)
        return;
    const QRect rect(0, top, m_numberWidth, height);
    painter.setPen(QPen(CellPainter::LineColor(PaperPalette()), 0));
    painter.drawLine(rect.topRight(), rect.bottomRight());
    painter.drawLine(rect.bottomLeft(), rect.bottomRight());
    painter.setPen(Qt::black);
    DrawText(painter, {cellMargin, top, m_numberWidth - 2 * cellMargin, textHeight},
             Qt::AlignRight | Qt::AlignVCenter, text);
}

void GridPages::PaintHeadings(QPainter& painter, const std::vector<PlacedCell>& cells) const {
    const QPalette palette = PaperPalette();
    painter.fillRect(0, m_edge, m_numberWidth, m_heading, palette.color(QPalette::Button));
    PaintNumber(painter, u"№"_s, m_edge, m_heading, m_heading);
    for (const auto& [column, rect] : cells) {
        painter.fillRect(rect, palette.color(QPalette::Button));
        painter.setPen(QPen(CellPainter::LineColor(palette), 0));
        painter.drawRect(rect.adjusted(0, 0, -1, -1));
        painter.setPen(Qt::black);
        DrawText(painter, rect.adjusted(cellMargin, 0, -cellMargin, 0), Qt::AlignVCenter,
                 column.Caption(), m_parts.settings.headLines);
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
