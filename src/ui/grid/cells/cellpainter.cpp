#include "ui/grid/cells/cellpainter.h"

#include "ui/grid/cells/drawtext.h"
#include "ui/grid/celltext.h"
#include "ui/grid/gridparts.h"
#include "ui/looks/colours.h"
#include "util/values/value.h"

#include <QPainter>
#include <QStyleOption>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr int margin = 3;
/// A line's room above and below its text.
constexpr int lineSpace = 5;

/// Returns what a cell on paper has beside its text: the margins, the line and a picture.
int RoomBeside(const GridStyle& style, const QFont& font, QPaintDevice& paper) {
    const int picture = style.picture.isNull() ? 0 : QFontMetrics(font, &paper).height() + margin;
    return 2 * margin + 1 + picture;
}

void PaintFocusFrame(QPainter& painter, const QRect& rect, const QPalette& palette) {
    painter.setPen(palette.color(QPalette::Highlight));
    painter.drawRect(rect.adjusted(0, 0, -1, -1));
    painter.drawRect(rect.adjusted(1, 1, -2, -2));
}

}  // namespace

Qt::Alignment CellPainter::AlignmentOf(const GridColumn& column) {
    const int type = GridColumns::TypeOf(column);
    switch (column.GetAlignment()) {
        case GridColumn::Alignment::Right:
            return Qt::AlignRight;
        case GridColumn::Alignment::Center:
            return Qt::AlignHCenter;
        case GridColumn::Alignment::Left:
            return Qt::AlignLeft;
        default:
            return Ado::IsNumber(type) || Ado::IsDate(type) ? Qt::AlignRight : Qt::AlignLeft;
    }
}

QColor CellPainter::LineColor(const QPalette& palette) {
    return Blend(palette.color(QPalette::Base), palette.color(QPalette::Text), 0.18);
}

void CellPainter::Paint(QPainter& painter, const QRect& exposed) const {
    const GridView& view = m_parts.view;
    const QColor& empty = m_parts.settings.emptyColor;
    painter.fillRect(exposed, empty.isValid() ? empty : view.palette().color(QPalette::Button));

    QList<std::pair<const GridColumn*, QRect>> cells;
    for (const GridColumn* column : m_parts.columns.OnScreen()) {
        const QRect rect = view.ColumnRect(*column);
        if (rect.right() >= exposed.left() && rect.left() <= exposed.right() && !rect.isEmpty())
            cells.emplaceBack(column, rect);
    }
    const int last = std::min(view.TopLine() + view.ShownLines(), m_parts.model.rowCount());
    for (int line = view.TopLine(); line < last; ++line) {
        const int top = view.rowViewportPosition(line);
        if (top > exposed.bottom() || top + view.LineHeight() <= exposed.top())
            continue;
        Row row = RowAt(line);
        row.isFirst = line == view.TopLine();
        for (const auto& [column, rect] : cells)
            PaintCell(painter, {rect.left(), top, rect.width(), view.LineHeight()}, *column, row);
    }
    if (const GridColumn* column = m_parts.cursor.Column())
        PaintButton(painter, *column);
    // If no cell is current, a frame round all rows shows that the grid has the focus.
    if (m_parts.frame.HasFocus() && m_parts.cursor.Line() < 0)
        PaintFocusFrame(painter, view.viewport()->rect(), view.palette());
}

CellPainter::Row CellPainter::RowAt(int line) const {
    Row row{
        .line = line, .palette = m_parts.grid.palette(), .bookmark = m_parts.model.Bookmark(line)};
    row.isCurrent = line == m_parts.cursor.Line();
    row.isMarked = m_parts.marks.Has(row.bookmark);
    if (Values::HasValue(row.bookmark)) {
        m_parts.AskLooks([&](GridEvents& events) {
            events.FetchRowStyle(m_parts.grid, row.bookmark, row.style);
        });
    }
    return row;
}

GridStyle CellPainter::StyleOf(const GridColumn& column, const Row& row) const {
    const QPalette& palette = row.palette;
    const QColor base = m_parts.settings.backColor.isValid() ? m_parts.settings.backColor
                                                             : palette.color(QPalette::Base);
    const QColor text = palette.color(QPalette::Text);
    GridStyle style{.backColor = base, .foreColor = text};
    if (column.NotByHand())
        style.backColor = Blend(base, text, 0.04);
    style.Add(column.Style());
    style.Add(row.style);

    const GridControl::MarqueeStyle marquee = m_parts.settings.marquee;
    const bool isCurrentCell = row.isCurrent && &column == m_parts.cursor.Column();
    const QColor highlight = palette.color(QPalette::Highlight);
    if (row.isMarked || (isCurrentCell && marquee == GridControl::CellMarquee)) {
        style.Add({.backColor = highlight, .foreColor = palette.color(QPalette::HighlightedText)});
    } else if (row.isCurrent &&
               (marquee == GridControl::RowMarquee || marquee == GridControl::RaisedCellMarquee)) {
        style.Add({.backColor = CurrentRowColor(base, palette), .foreColor = text});
    }
    if (column.FetchStyle() && Values::HasValue(row.bookmark)) {
        m_parts.AskLooks([&](GridEvents& events) {
            events.FetchCellStyle(m_parts.columns[column.ColIndex()], row.bookmark, style);
        });
    }
    return style;
}

void CellPainter::PaintCell(QPainter& painter, const QRect& rect, const GridColumn& column,
                            const Row& row) const {
    const GridStyle style = StyleOf(column, row);
    const bool joinsBelow = Merges(column) && IsSame(column, row.line, row.line + 1);

    painter.fillRect(rect, *style.backColor);
    if (!style.background.isNull())
        style.background.paint(&painter, rect);
    const bool isTypedIn = row.isCurrent && m_parts.cell.Box() && m_parts.cell.IsOpenIn(column);
    if (!isTypedIn && !JoinsAbove(column, row))
        PaintContent(painter, rect.adjusted(margin, 0, -margin - 1, -1), column, row, style);

    // The line is one physical pixel wide, whatever the scale of the screen is.
    painter.setPen(QPen(LineColor(row.palette), 0));
    painter.drawLine(rect.topRight(), rect.bottomRight());
    if (!joinsBelow)
        painter.drawLine(rect.bottomLeft(), rect.bottomRight());
    const GridControl::MarqueeStyle marquee = m_parts.settings.marquee;
    if (row.isCurrent && &column == m_parts.cursor.Column() &&
        (marquee == GridControl::RaisedCellMarquee || marquee == GridControl::FloatingEditor)) {
        if (m_parts.frame.HasFocus())
            return PaintFocusFrame(painter, rect, row.palette);
        painter.setPen(Blend(*style.backColor, *style.foreColor, 0.3));
        painter.drawRect(rect.adjusted(0, 0, -1, -1));
    }
}

void CellPainter::PaintContent(QPainter& painter, QRect rect, const GridColumn& column,
                               const Row& row, const GridStyle& style) const {
    if (column.Items().GetPresentation() == ValueItems::CheckBox)
        return PaintTick(painter, rect, column, row.line, *style.backColor);
    const int textHeight = painter.fontMetrics().height();
    // In a low row, a single line is centred; in a high one it stays near the top.
    const int top = std::max(0, (std::min(rect.height(), textHeight + lineSpace) - textHeight) / 2);
    if (!style.picture.isNull()) {
        const bool isAlone = style.pictureAt == GridStyle::PictureAt::PictureAlone;
        const QRect place(rect.left(), rect.top() + top, textHeight, textHeight);
        style.picture.paint(&painter, isAlone ? rect : place);
        if (isAlone)
            return;
        rect.setLeft(place.right() + margin);
    }
    const QFont font = painter.font();
    painter.setFont(style.FontFrom(font));
    // If text and background have the same colour, the column shows only colours, so the text must
    // stay invisible.
    const bool isSwatch = style.foreColor == style.backColor;
    painter.setPen(isSwatch ? *style.foreColor : LegibleOn(*style.backColor, *style.foreColor));
    rect.setTop(rect.top() + top);
    const int anyLines = rect.height();
    QString text = Text(column, row.line, row.onPaper);
    if (row.firstTextLine > 0 || row.textLines > 0)
        text = LinesOf(text, row.firstTextLine, row.textLines > 0 ? row.textLines : -1,
                       rect.width(), painter.font(), *painter.device());
    DrawText(painter, rect, AlignmentOf(column), text,
             column.WrapText() || row.onPaper ? anyLines : 1);
    painter.setFont(font);
}

void CellPainter::PaintTick(QPainter& painter, const QRect& rect, const GridColumn& column,
                            int line, const QColor& back) const {
    QStyleOptionButton option;
    option.palette = m_parts.grid.palette();
    // On a light row in a dark palette, an empty dark check box would look filled.
    if (option.palette.color(QPalette::Base).lightnessF() < 0.5 && back.lightnessF() >= 0.5) {
        option.palette.setColor(QPalette::Base, back);
        option.palette.setColor(QPalette::Text, LegibleOn(back, Qt::black));
    }
    option.state = IsTicked(m_parts.model.Value(line, GridColumns::FieldOf(column)))
                       ? QStyle::State_On
                       : QStyle::State_Off;
    option.state.setFlag(QStyle::State_Enabled, m_parts.grid.isEnabled() && !column.Locked());
    const QStyle& look = *m_parts.grid.style();
    const QSize size(look.pixelMetric(QStyle::PM_IndicatorWidth),
                     look.pixelMetric(QStyle::PM_IndicatorHeight));
    option.rect = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, rect);
    look.drawPrimitive(QStyle::PE_IndicatorCheckBox, &option, &painter);
}

void CellPainter::PaintButton(QPainter& painter, const GridColumn& column) const {
    const QRect rect = ButtonRect(column);
    if (rect.isEmpty())
        return;
    QStyleOptionButton option;
    option.palette = m_parts.grid.palette();
    option.rect = rect;
    option.state = QStyle::State_Enabled | QStyle::State_Raised;
    const QStyle& look = *m_parts.grid.style();
    look.drawPrimitive(QStyle::PE_PanelButtonCommand, &option, &painter);
    const std::optional<QIcon> picture = column.CellButton();
    if (!picture) {
        option.rect = rect.adjusted(4, 4, -4, -4);
        look.drawPrimitive(QStyle::PE_IndicatorArrowDown, &option, &painter);
    } else if (!picture->isNull()) {
        picture->paint(&painter, rect.adjusted(2, 2, -2, -2));
    } else {
        painter.setPen(option.palette.color(QPalette::ButtonText));
        painter.drawText(rect, Qt::AlignCenter, u"..."_s);
    }
}

QRect CellPainter::ButtonRect(const GridColumn& column) const {
    const int line = m_parts.cursor.Line();
    const bool isEdited =
        m_parts.settings.allowUpdate || m_parts.cursor.OnEmptyLine() || m_parts.row.IsNew();
    const bool opensList = CellList::Exists(column) && !column.Locked() && isEdited;
    if (line < 0 || &column != m_parts.cursor.Column() || (!column.CellButton() && !opensList))
        return {};
    QRect rect = m_parts.view.CellRect(line, column).adjusted(0, 0, -1, -1);
    const int side = std::min(rect.height(), m_parts.grid.fontMetrics().height() + 5);
    rect.setHeight(side);
    rect.setLeft(std::max(rect.left(), rect.right() + 1 - side));
    return rect;
}

QRect CellPainter::BoxRect(const GridColumn& column, int line) const {
    QRect rect = m_parts.view.CellRect(line, column).adjusted(1, 1, -2, -2);
    if (const QRect button = ButtonRect(column); !button.isEmpty())
        rect.setRight(button.left() - 1);
    return rect;
}

QString CellPainter::Text(const GridColumn& column, int line, bool onPaper) const {
    const bool isEmptyLine = line >= 0 && line == m_parts.model.EmptyLine();
    const QVariant value = isEmptyLine ? column.DefaultValue()
                                       : m_parts.model.Value(line, GridColumns::FieldOf(column));
    QString text = ShownText(column, value);
    if (column.NumberFormat() == u"FormatText Event") {
        const QVariant bookmark = m_parts.model.Bookmark(line);
        m_parts.AskLooks([&](GridEvents& events) {
            events.FormatText(m_parts.columns[column.ColIndex()], text, bookmark, onPaper);
        });
    }
    return text;
}

int CellPainter::WidthOnPaper(const GridColumn& column, const Row& row, const QFont& font,
                              QPaintDevice& paper) const {
    if (column.Items().GetPresentation() == ValueItems::CheckBox)
        return 0;
    const GridStyle style = StyleOf(column, row);
    const QFontMetricsF metrics(style.FontFrom(font), &paper);
    const double text = metrics.horizontalAdvance(Text(column, row.line, true));
    return int(std::ceil(text)) + RoomBeside(style, font, paper);
}

int CellPainter::HeightOnPaper(const GridColumn& column, const Row& row, int width,
                               const QFont& font, QPaintDevice& paper) const {
    const QFontMetrics metrics(font, &paper);
    int lines = 1;
    if (column.Items().GetPresentation() != ValueItems::CheckBox && !JoinsAbove(column, row)) {
        const GridStyle style = StyleOf(column, row);
        lines = CountLines(Text(column, row.line, true), width - RoomBeside(style, font, paper),
                           style.FontFrom(font), paper) -
                row.firstTextLine;
    }
    return std::max(lines, 1) * metrics.lineSpacing() + lineSpace;
}

int CellPainter::TextLinesIn(int height, const QFont& font, QPaintDevice& paper) {
    return std::max((height - lineSpace) / QFontMetrics(font, &paper).lineSpacing(), 1);
}

bool CellPainter::ShowsWhole(const GridColumn& column, int line) const {
    const QRect rect = m_parts.view.CellRect(line, column).adjusted(margin, 0, -margin - 1, -1);
    const QFontMetrics metrics(column.Style().FontFrom(m_parts.grid.font()));
    const QString text = Text(column, line);
    if (!column.WrapText())
        return metrics.horizontalAdvance(text) <= rect.width();
    return metrics.boundingRect(rect, Qt::TextWordWrap, text).height() <= rect.height();
}

bool CellPainter::Merges(const GridColumn& column) const {
    return (column.Merge() && !column.SortImageName().isEmpty()) ||
           m_parts.columns.Grouped().contains(&column);
}

bool CellPainter::JoinsAbove(const GridColumn& column, const Row& row) const {
    return !row.isFirst && Merges(column) && IsSame(column, row.line, row.line - 1);
}

bool CellPainter::MergesCells() const {
    return std::ranges::any_of(m_parts.columns.InOrder(),
                               [this](const GridColumn* column) { return Merges(*column); });
}

bool CellPainter::IsSame(const GridColumn& column, int line, int neighbour) const {
    const int records = m_parts.model.Records();
    if (line >= records || neighbour >= records)
        return false;
    // A group also ends where the group that contains it ends.
    const QList<GridColumn*>& grouped = m_parts.columns.Grouped();
    const qsizetype outer = std::max<qsizetype>(grouped.indexOf(&column), 0);
    return Text(column, line) == Text(column, neighbour) &&
           std::all_of(grouped.begin(), grouped.begin() + outer, [&](const GridColumn* holder) {
               return Text(*holder, line) == Text(*holder, neighbour);
           });
}
