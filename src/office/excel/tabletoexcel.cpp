/*
 * Exports a table to a new workbook, with the chosen sub-tables under each record.
 * `ExportTableToExcel` sees to the folder, then lets `TableWriter` fill the sheet and `Save` store
 * it within one document job. In `TableWriter`, `m_row` is the row being written, and
 * `m_captionsRow` is the one that sub-tables and column widths refer to. `WriteHead` sets both up
 * for the records, so it has to run first.
 */
#include "office/excel/tabletoexcel.h"

#include "formats/converter.h"
#include "formats/workbook/workbook.h"
#include "office/excel/sheetfiller.h"
#include "office/templates/documentfiles.h"
#include "sql/fieldtypes.h"
#include "util/files/fileerror.h"
#include "util/files/paths.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

constexpr double SmallFont = 8;

class TableWriter {
public:
    TableWriter(Worksheet& sheet, const RowSource& rows, const ExcelExport& options)
        : m_sheet(sheet), m_rows(rows), m_options(options) {
        for (const SourceColumn& column : rows.Columns()) {
            // Fields are chosen by caption, and only the chosen ones are numbered: if the second
            // of three is left out, the third goes into column 2.
            if (options.fieldCaptions.contains(column.caption))
                m_columns.push_back({int(m_columns.size()) + 1, column, CellFormatOf(column)});
        }
    }

    void Write() {
        CheckRowCount(m_rows);
        m_sheet.SetLandscape(m_options.landscape);
        WriteHead();
        RunProgress progress(u"Экспорт данных в Microsoft Excel..."_s, m_rows.RowCount());
        for (qint64 record = 0; record < m_rows.RowCount(); ++record) {
            progress.Show(record + 1);
            WriteRecord(record);
            WriteSubTables(record);
            ++m_row;
        }
        if (m_options.footers)
            WriteTotals();
        FitColumns();
    }

private:
    struct Column {
        int number;
        SourceColumn source;
        CellFormat format;
    };

    void WriteHead() {
        for (const Column& column : m_columns) {
            // The columns are styled before the caption is written, since its cell is in column 1
            // and has to be set back to the left.
            if (!column.source.IsBinary())
                m_sheet.SetColumnStyle(column.number, {.horizontal = HorizontalOf(column.source)});
        }
        if (!m_options.caption.isEmpty()) {
            m_sheet.SetValue({1, 1}, {m_options.caption});
            m_sheet.SetStyle(CellAddress{1, 1}, {.horizontal = CellStyle::Horizontal::Left});
            m_sheet.SetRowStyle(m_row++, {.fontSize = 12, .bold = true});
        }
        // Set even when no headers are written; it is then the row of the first record.
        m_captionsRow = m_row;
        if (!m_options.headers)
            return;
        Messages::Installed().ShowStatus(u"Экспорт заголовков полей..."_s);
        for (const Column& column : m_columns)
            m_sheet.SetValue({m_row, column.number}, {column.source.caption});
        m_sheet.SetRowStyle(m_row++, {.fontSize = SmallFont,
                                      .bold = true,
                                      .fill = qRgb(212, 212, 212),
                                      .borders = CellStyle::AllBorders});
    }

    void WriteRecord(qint64 record) {
        for (const Column& column : m_columns) {
            const CellAddress cell{m_row, column.number};
            // Bytes that are no picture leave the cell empty, as do binary fields of other kinds.
            if (column.source.IsPicture())
                PlacePicture(m_sheet, cell, m_rows.Value(record, column.source).toByteArray());
            else if (!column.source.IsBinary())
                m_sheet.SetValue(cell, column.format.ToCell(m_rows.Value(record, column.source)));
            if (IsMemoFieldType(column.source.type))
                m_sheet.SetStyle(cell, {.wrap = true});
            m_sheet.WrapLongText(cell);
        }
        m_sheet.LetRowGrow(m_row);
        m_sheet.SetRowStyle(m_row, {.fontSize = SmallFont});
    }

    void WriteSubTables(qint64 record) {
        for (const SourceSubTable& subTable : m_rows.SubTables()) {
            if (!m_options.subTableCaptions.contains(subTable.Caption()))
                continue;
            // Nothing has been written below the record yet, so no rows need to be inserted. For a
            // record in row 3, captions and 2 rows without a title take rows 4 to 6, and
            // `block.rows` is 3. `m_row` becomes 7, the gap, and the next record goes into row 8.
            // With a title the block takes rows 4 to 7, and the next record goes into row 8 as
            // well.
            const FilledBlock block = FillExcelSheet(
                m_sheet, PlaceholderRows::Whole(m_rows.Record(record).SubRows(subTable)),
                {.start = {m_row + 1, 1},
                 .headers = m_options.subTableHeaders,
                 .footers = m_options.subTableFooters,
                 .title = m_options.subTableTitles,
                 .alignToRow = m_options.alignSameFields ? m_captionsRow : 0,
                 .framed = m_options.subTableCaptions.size() > 1});
            // The further row is the title, or else a gap.
            if (block.rows > 0)
                m_row += block.rows + 1;
        }
    }

    // After the last record `m_row` is already one further, so the totals follow without a gap of
    // their own.
    void WriteTotals() {
        for (const Column& column : m_columns)
            m_sheet.SetValue({m_row, column.number}, {m_rows.FooterText(column.source)});
        m_sheet.SetRowStyle(m_row, {.fontSize = SmallFont,
                                    .bold = true,
                                    .color = qRgb(128, 0, 0),
                                    .fill = qRgb(255, 255, 77)});
    }

    void FitColumns() {
        Messages::Installed().ShowStatus(u"Подгонка ширины полей..."_s);
        for (const Column& column : m_columns) {
            if (!column.source.IsBinary())
                m_sheet.FitColumn(column.number, m_captionsRow);
        }
    }

    Worksheet& m_sheet;
    const RowSource& m_rows;
    const ExcelExport& m_options;
    std::vector<Column> m_columns;
    int m_row = 1;
    int m_captionsRow = 1;
};

// Puts a hint in front of a file error and keeps its own text behind it. Other exceptions pass
// through unchanged.
void Save(Workbook& book, const OutputFile& file) {
    try {
        SaveOfficeFile(book.ToPackage(), PackageKind::Excel, file);
    } catch (const FileError& error) {
        throw FileError(
            u"Не удалось сохранить файл по каким-то причинам. Попробуйте указать другой путь.\n\n"_s +
            error.Text());
    }
}

}  // namespace

bool ExportTableToExcel(const RowSource& rows, const ExcelExport& options) {
    const QString folder = GetFolderOfPath(options.file.Path());
    // `mkdir` makes just the last folder of the path. If its parent is missing too, the user is
    // told and the export ends before any work is done.
    if (!QDir(folder).exists() && !QDir().mkdir(folder)) {
        Messages::Installed().ShowMessage(u"Папка \"%1\" не найдена!"_s.arg(folder),
                                          Messages::Icon::Information);
        return false;
    }

    return RunDocumentJob(u"ExportTableToExcel"_s, [&] {
        Workbook book;
        TableWriter(book.ActiveSheet(), rows, options).Write();
        // A failure to save throws out of the job's function, so a document that wasn't written is
        // not opened.
        Save(book, options.file);
        if (options.openAfter)
            OpenDocument(options.file.Path());
    });
}
