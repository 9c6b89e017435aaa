/*
 * Writes the rows of a source into a sheet as one block of title, captions, records and totals.
 * The constructor settles the column of each field; `Fill` then makes room, writes from top to
 * bottom and styles the result. `m_row` is the cursor that the writing methods share: captions and
 * records move it on, so the order of the calls decides where things land. The functions after the
 * class also serve the code that fills templates and exports tables.
 */
#include "office/excel/sheetfiller.h"

namespace {

using Horizontal = CellStyle::Horizontal;
using Vertical = CellStyle::Vertical;

constexpr int LongText = 25;
constexpr double NarrowColumn = 150;
constexpr double TwoLines = 28;
constexpr int FittedColumns = 26;

class SheetFiller {
public:
    // The title takes the block's first row, so a block at row 5 with a title has its captions in
    // row 6. The filler keeps references and pointers into `rows`, which must outlive it.
    SheetFiller(Worksheet& sheet, const PlaceholderRows& rows, const SheetBlock& block)
        : m_sheet(sheet), m_rows(rows.rows), m_block(block), m_row(block.start.row + block.title) {
        PlaceColumns(rows.columns);
    }

    FilledBlock Fill() {
        CheckRowCount(m_rows);
        const bool hasTotals = m_block.footers && HasTotals();
        // The flags count as 0 or 1: captions, 10 records and totals give a `body` of 11 and 12
        // rows in all.
        const int body = m_block.headers + int(m_rows.RowCount());
        const FilledBlock filled{body + hasTotals,
                                 m_block.insertRows ? MakeRoom(body, hasTotals) : 0};
        // Taken before anything is written, while `m_row` is still the first row below the title.
        const CellRange area{m_block.start, {m_row + filled.rows - 1, m_lastColumn}};
        // A merged cell would hide the values of all its columns but the first.
        m_sheet.Unmerge(area);

        if (m_block.title) {
            m_sheet.SetValue(m_block.start, {m_rows.Caption()});
            m_sheet.SetStyle(m_block.start, {.bold = true, .underline = true});
        }
        if (m_block.headers)
            WriteCaptions();
        for (qint64 record = 0; record < m_rows.RowCount(); ++record)
            WriteRecord(record);
        if (hasTotals)
            WriteTotals();
        Frame(area);
        if (m_block.insertRows)
            m_sheet.WidenForNumbers(area);
        // This has to follow `Frame`, which gives an unframed block one colour and fill, the
        // totals' row included.
        if (hasTotals && m_block.colorTotals)
            ColorTotals(area.last.row);
        return filled;
    }

private:
    struct Place {
        int column;
        QString caption;
        /// Null for a blank column, and for the second mention of a field.
        const SourceColumn* source;
        std::optional<CellFormat> format;
        CellStyle style;
        // Judged by the width the column has before the block is written.
        bool isNarrow;
    };

    // Places the columns side by side from the block's start, or under matching captions when
    // `alignToRow` is set. In the second case a field whose caption isn't found is left out.
    void PlaceColumns(const std::vector<std::optional<SourceColumn>>& columns) {
        int column = m_block.start.column - 1;
        for (const std::optional<SourceColumn>& source : columns) {
            const QString caption = source ? source->caption : QString();
            if (m_block.alignToRow == 0)
                ++column;
            else if (const int found = FindExcelCaptionColumn(m_sheet, caption, m_block.alignToRow);
                     found > 0)
                column = m_block.start.column + found - 1;
            else
                continue;

            Place place{column,
                        caption,
                        nullptr,
                        {},
                        {.vertical = Vertical::Center},
                        m_sheet.ColumnWidth(column) < NarrowColumn};
            if (m_block.framed)
                place.style.borders = CellStyle::AllBorders;
            // A repeated field keeps its column and caption, but its cells stay empty and it gets
            // no total.
            if (source && !IsPlaced(*source)) {
                place.source = &*source;
                place.format = CellFormatOf(*source);
                if (HorizontalOf(*source) != Horizontal::Left)
                    place.style.horizontal = HorizontalOf(*source);
            }
            m_places.push_back(place);
            m_lastColumn = std::max(m_lastColumn, column);
        }
    }

    bool IsPlaced(const SourceColumn& column) const {
        return std::ranges::any_of(m_places, [&column](const Place& place) {
            return place.source && place.source->index == column.index;
        });
    }

    QString TotalOf(const Place& place) const {
        return place.source ? m_rows.FooterText(*place.source) : QString();
    }

    bool HasTotals() const {
        return std::ranges::any_of(m_places,
                                   [this](const Place& p) { return !TotalOf(p).isEmpty(); });
    }

    /// The rows are inserted before the empty one is deleted, so that a template's sum over the
    /// placeholder and the empty row below it comes to cover the records, but not their totals.
    int MakeRoom(int body, bool hasTotals) {
        // The placeholder's row serves as the first of the block, hence `body - 1`. With the
        // placeholder in row 10 and a `body` of 6, five rows go in at 11, and the old row 11 is
        // now row 16. If it is empty it is deleted, and a row for totals may take its place: the
        // shift is then 6 - 1 - 1 + 1 = 5.
        m_sheet.InsertRows(m_row + 1, body - 1);
        const bool hasSpareRow = IsExcelRowEmpty(m_sheet, m_row + body);
        m_sheet.DeleteRows(m_row + body, hasSpareRow);
        m_sheet.InsertRows(m_row + body, hasTotals);
        return body - 1 - hasSpareRow + hasTotals;
    }

    void WriteCaptions() {
        for (const Place& place : m_places) {
            m_sheet.SetValue({m_row, place.column}, {place.caption});
            m_sheet.SetStyle(CellAddress{m_row, place.column}, {.borders = place.style.borders});
        }
        if (m_block.framed) {
            m_sheet.SetRowHeight(m_row, 3 * m_sheet.RowHeight(m_row));
            m_sheet.SetRowStyle(m_row,
                                {.horizontal = Horizontal::Center, .vertical = Vertical::Center});
        } else {
            m_sheet.SetRowStyle(m_row, {.italic = true});
        }
        ++m_row;
    }

    void WriteRecord(qint64 record) {
        for (const Place& place : m_places) {
            const CellAddress cell{m_row, place.column};
            const QVariant value = place.source ? m_rows.Value(record, *place.source) : QVariant();
            // An empty value is written too, since it may have to replace the placeholder.
            m_sheet.SetValue(cell, place.format ? place.format->ToCell(value) : CellValue());
            m_sheet.SetStyle(cell, place.style);
            // A text of 25 characters is left as it is, one of 26 wraps. Values of other types
            // never do.
            if (value.typeId() == QMetaType::QString && value.toString().size() > LongText) {
                if (place.isNarrow)
                    m_sheet.SetRowHeight(m_row, TwoLines);
                m_sheet.LetRowGrow(m_row);
                m_sheet.SetStyle(cell, {.wrap = true});
            }
        }
        ++m_row;
    }

    void WriteTotals() {
        for (const Place& place : m_places) {
            if (const QString total = TotalOf(place); !total.isEmpty()) {
                m_sheet.SetValue({m_row, place.column}, {total});
                m_sheet.SetStyle(CellAddress{m_row, place.column},
                                 {.horizontal = place.style.horizontal});
            }
        }
    }

    void Frame(const CellRange& area) {
        m_sheet.DrawFrame(area);
        if (!m_block.framed) {
            m_sheet.SetStyle(
                area, {.fontSize = 7, .color = qRgb(90, 90, 90), .fill = qRgb(255, 255, 255)});
        } else if (m_block.autoFit) {
            for (int column = 1; column <= FittedColumns; ++column)
                m_sheet.FitColumn(column);
        }
    }

    void ColorTotals(int row) {
        const int first = m_block.start.column;
        const bool isAtLeft = GetExcelColumnName(first).startsWith(u'A');
        m_sheet.SetRowStyle(row, {.color = qRgb(128, 0, 0)});
        m_sheet.SetStyle({{row, first}, {row, m_lastColumn}},
                         {.fill = qRgb(255, 255, isAtLeft ? 202 : 0)});
    }

    Worksheet& m_sheet;
    const RowSource& m_rows;
    const SheetBlock& m_block;
    int m_row;
    // Initialized from `m_block`, so it has to be declared below it. It also keeps the area a
    // valid range when no column finds a place.
    int m_lastColumn = m_block.start.column;
    std::vector<Place> m_places;
};

}  // namespace

// `Fill` can count on at least one record, so `MakeRoom` is never asked for a negative number of
// rows.
FilledBlock FillExcelSheet(Worksheet& sheet, const PlaceholderRows& rows, const SheetBlock& block) {
    return rows.rows.RowCount() > 0 ? SheetFiller(sheet, rows, block).Fill() : FilledBlock();
}

int FindExcelCaptionColumn(const Worksheet& sheet, const QString& text, int row) {
    // Empty cells add up along the row; a filled cell between them doesn't start the count again.
    for (int column = 1, emptyCells = 0; column <= 256 && emptyCells < 3; ++column) {
        const QString caption = sheet.Text({row, column});
        if (caption.compare(text, Qt::CaseInsensitive) == 0)
            return column;
        emptyCells += caption.isEmpty();
    }
    return -1;
}

bool IsExcelRowEmpty(const Worksheet& sheet, int row) {
    return sheet.FilledCells(row).empty();
}

void CheckRowCount(const RowSource& rows) {
    // The count is capped while it still has 64 bits. A huge one would not fit into an int, and
    // one row too many is enough to fail the check.
    Worksheet::CheckFits({int(std::min<qint64>(rows.RowCount(), MaxSheetRows + 1)), 1});
}

CellFormat CellFormatOf(const SourceColumn& column) {
    return CellFormat(column.type, column.format);
}

CellStyle::Horizontal HorizontalOf(const SourceColumn& column) {
    switch (column.alignment) {
        case SourceColumn::Alignment::Right:
            return Horizontal::Right;
        case SourceColumn::Alignment::Center:
            return Horizontal::Center;
        default:
            return Horizontal::Left;
    }
}

bool PlacePicture(Worksheet& sheet, CellAddress cell, const QByteArray& bytes) {
    constexpr double maxRowHeight = 240;
    constexpr double pointsPerInch = 72;
    const std::optional<EmbeddedPicture> picture = EmbeddedPicture::FromBytes(bytes);
    if (!picture)
        return false;
    sheet.AddPicture(cell, *picture);
    // A picture two inches high needs 2 * 72 = 144 points. One of five inches would need 360, but
    // the row stops at 240.
    const double height = double(picture->height) / EmbeddedPicture::EmuPerInch * pointsPerInch;
    // Another picture or a text may need the row to stay as high as it is.
    sheet.SetRowHeight(cell.row,
                       std::max(sheet.RowHeight(cell.row), std::min(height, maxRowHeight)));
    return true;
}
