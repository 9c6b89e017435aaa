/*
 * Writes a report's rows into a worksheet and its chart onto sheets of their own.
 * ReportSheetWriter settles in its constructor which sheet column each field gets and whether its
 * values are rounded. Write then goes down the sheet, with m_row as the next free row, which the
 * methods for group headings, records and sums move on. AddExcelChart copies the chart's values to
 * another sheet, because the chart refers to cell ranges. The file is written last, by the Save in
 * SaveReportWorkbook.
 */
#include "reports/writers/reportworkbook.h"

#include "db/documentjob.h"
#include "formats/workbook/workbook.h"
#include "reports/model/shownrounding.h"
#include "sql/fieldtypes.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr double SmallFont = 8;
constexpr QRgb GroupFill = qRgb(255, 255, 224);

const CellStyle HeaderStyle{.fontSize = SmallFont,
                            .bold = true,
                            .fill = qRgb(212, 212, 212),
                            .borders = CellStyle::AllBorders};
const CellStyle SubtotalStyle{
    .fontSize = SmallFont, .bold = true, .fill = GroupFill, .borders = CellStyle::AllBorders};
const CellStyle GrandTotalStyle{.fontSize = SmallFont,
                                .bold = true,
                                .color = qRgb(128, 0, 0),
                                .fill = qRgb(255, 255, 77),
                                .borders = CellStyle::AllBorders};

// Dates are asked for along with the numbers, so that they stand on the right too.
CellStyle::Horizontal AlignmentOf(int type) {
    if (IsNumericFieldType(type, {.dates = true}))
        return CellStyle::Horizontal::Right;
    return type == Ado::Boolean ? CellStyle::Horizontal::Center : CellStyle::Horizontal::Left;
}

class ReportSheetWriter {
public:
    ReportSheetWriter(Worksheet& sheet, const ReportTable& table) : m_sheet(sheet), m_table(table) {
        // The group column takes column 1, and the shown columns then start at 2. Unlike in the
        // HTML table, it is added even when the same field is the first shown one.
        if (table.groupColumn)
            m_groupColumn.emplace(1, *table.groupColumn, false);
        int number = table.groupColumn ? 2 : 1;
        for (const SourceColumn& column : table.columns) {
            // A column can have subtotals without a grand total, so both lists are searched.
            const bool isSummed =
                table.grandTotals.contains(column.field) ||
                std::ranges::count(table.subtotalColumns, column.field, &SourceColumn::field) > 0;
            m_columns.emplace_back(number++, column, isSummed);
        }
    }

    void Write(const QString& title) {
        m_sheet.SetLandscape(true);
        // A title takes row 1 and moves the headers to row 2.
        const int headerRow = title.isEmpty() ? 1 : 2;
        WriteHeaders(headerRow);
        if (!title.isEmpty())
            WriteTitle(title);

        m_row = headerRow + 1;
        RunProgress progress(u"Экспорт данных в Microsoft Excel..."_s, m_table.rows.RowCount());
        qint64 done = 0;
        for (const ReportGroup& group : m_table.groups) {
            if (m_groupColumn)
                WriteGroupHeading(group);
            for (const qint64 row : group.rows) {
                WriteRecord(row);
                progress.Show(++done);
            }
            WriteSums(group.subtotals, SubtotalStyle);
        }
        WriteSums(m_table.grandTotals, GrandTotalStyle);
        // Comes last, when the cells have their contents.
        FitColumns(headerRow);
    }

private:
    struct Column {
        Column(int number, const SourceColumn& source, bool isSummed)
            : number(number), source(source), format(source.type, source.format) {
            if (isSummed)
                rounding.emplace(source.format);
        }

        int number;
        SourceColumn source;
        CellFormat format;
        /// The cells hold what was added up, so that a SUM over them gives the same total.
        std::optional<ShownRounding> rounding;
    };

    // Returns copies, with the group column at the end. The order doesn't matter to the callers,
    // as each column knows its number.
    std::vector<Column> AllColumns() const {
        std::vector<Column> columns = m_columns;
        if (m_groupColumn)
            columns.push_back(*m_groupColumn);
        return columns;
    }

    void WriteTitle(const QString& title) {
        m_sheet.SetValue({1, 1}, {title});
        // WriteHeaders may have aligned column 1 to the right for its data, so the title cell
        // names its own alignment.
        m_sheet.SetStyle(CellAddress{1, 1}, {.horizontal = CellStyle::Horizontal::Left});
        m_sheet.SetRowStyle(1, {.fontSize = 12, .bold = true});
    }

    void WriteHeaders(int row) {
        Messages::Installed().ShowStatus(u"Экспорт заголовков полей..."_s);
        for (const Column& column : AllColumns()) {
            m_sheet.SetColumnStyle(column.number, {.horizontal = AlignmentOf(column.source.type)});
            m_sheet.SetValue({row, column.number}, {column.source.caption});
        }
        m_sheet.SetRowStyle(row, HeaderStyle);
    }

    void WriteGroupHeading(const ReportGroup& group) {
        const CellAddress cell{m_row, m_groupColumn->number};
        // The heading is the value of the group's first record rather than the group's text, so
        // that it goes through the column's cell format. This needs a group with at least one row.
        const QVariant value = m_table.rows.Value(group.rows.front(), m_groupColumn->source);
        m_sheet.SetValue(cell, m_groupColumn->format.ToCell(value));
        m_sheet.SetStyle(cell, {.fontSize = SmallFont, .bold = true, .underline = true});
        // With subtotals, their row carries this fill. Without them, the heading has to set the
        // groups apart.
        if (group.subtotals.isEmpty())
            m_sheet.SetRowStyle(m_row, {.fill = GroupFill});
        ++m_row;
    }

    void WriteRecord(qint64 row) {
        for (const Column& column : m_columns) {
            QVariant value = m_table.rows.Value(row, column.source);
            // Only doubles are rounded. Other values, such as an empty one, go on to the cell
            // format as they are.
            if (column.rounding && value.typeId() == QMetaType::Double)
                value = column.rounding->Apply(value.toDouble());
            const CellAddress cell{m_row, column.number};
            m_sheet.SetValue(cell, column.format.ToCell(value));
            if (IsMemoFieldType(column.source.type))
                m_sheet.SetStyle(cell, {.wrap = true});
            m_sheet.WrapLongText(cell);
        }
        m_sheet.LetRowGrow(m_row);
        m_sheet.SetRowStyle(m_row++, {.fontSize = SmallFont});
    }

    // Empty sums return before m_row moves, so they leave no blank row.
    void WriteSums(const ReportSums& sums, const CellStyle& style) {
        if (sums.isEmpty())
            return;
        for (const Column& column : m_columns) {
            if (!sums.contains(column.source.field))
                continue;
            const QString refusal = m_table.RefusalOf(column.source);
            m_sheet.SetValue({m_row, column.number},
                             refusal.isEmpty() ? column.format.ToCell(sums[column.source.field])
                                               : CellValue{refusal});
        }
        m_sheet.SetRowStyle(m_row++, style);
    }

    void FitColumns(int headerRow) {
        Messages::Installed().ShowStatus(u"Подгонка ширины полей..."_s);
        for (const Column& column : AllColumns())
            m_sheet.FitColumn(column.number, headerRow);
    }

    Worksheet& m_sheet;
    const ReportTable& m_table;
    std::optional<Column> m_groupColumn;
    std::vector<Column> m_columns;
    int m_row = 1;
};

/// Writes the records' names beside the series. Returns the column that labels the bars.
int WriteChartLabels(Worksheet& data, const ReportTable& table) {
    const SourceColumn* labels = table.LabelColumn();
    // Without a label column, the categories come from column 1, which holds the first series.
    if (!labels)
        return 1;
    // The series fill the columns from 1 on, so the labels go right behind them: column 4 for
    // three series.
    const int number = int(table.chartColumns.size()) + 1;
    data.SetValue({1, number}, {labels->caption});
    int sheetRow = 2;
    for (const qint64 row : table.OrderedRows())
        data.SetValue({sheetRow++, number}, {labels->Text(table.rows.Value(row, *labels))});
    data.FitColumn(number);
    return number;
}

void AddExcelChart(Workbook& book, const ReportTable& table) {
    Messages::Installed().ShowStatus(u"Создаем график в Microsoft Excel..."_s);
    Worksheet& data = book.AddSheet();
    const std::vector<qint64> rows = table.OrderedRows();
    // Row 1 holds the captions, so 10 records fill rows 2 to 11. Without records the range still
    // ends at row 2, as it would otherwise end above its start.
    const int lastRow = std::max(2, int(rows.size()) + 1);
    const int labels = WriteChartLabels(data, table);
    SheetChart chart{.kind = SheetChart::Kind::Bars,
                     .categories = {{2, labels}, {lastRow, labels}}};
    QStringList captions;
    for (const SourceColumn& column : table.chartColumns) {
        captions += column.caption;
        // The caption has been added already, so the size is the column's number, counted from 1.
        const int number = int(captions.size());
        data.SetValue({1, number}, {column.caption});
        int sheetRow = 2;
        // The same order as in WriteChartLabels, so that a record's values and label share a row.
        // An empty value becomes 0.
        for (const qint64 row : rows)
            data.SetValue({sheetRow++, number}, {table.rows.Value(row, column).toDouble()});
        data.FitColumn(number);
        chart.series.push_back({column.caption, {{2, number}, {lastRow, number}}});
    }
    chart.title = captions.join(u", ");
    book.AddChartSheet(chart, data);
}

}  // namespace

void SaveReportWorkbook(const QString& title, const ReportTable& table, const OutputFile& file) {
    Workbook book;
    ReportSheetWriter(book.ActiveSheet(), table).Write(title);
    if (!table.chartColumns.empty())
        AddExcelChart(book, table);
    book.Save(file);
}
