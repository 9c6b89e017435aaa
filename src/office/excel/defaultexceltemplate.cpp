/*
 * Builds a starter template from the columns of a table: a heading, a row per field with its
 * caption and bracketed name, and a placeholder for the first sub-table. `CreateExcelTemplate`
 * settles the path, then asks, fills and saves within one document job.
 */
#include "office/excel/defaultexceltemplate.h"

#include "formats/workbook/workbook.h"
#include "office/templates/documentfiles.h"
#include "util/files/paths.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

// A name that has its brackets already keeps them: both `Name` and `[Name]` give `[Name]`.
CellValue BracketedName(const QString& name) {
    return {name.startsWith(u'[') && name.endsWith(u']') ? name : u'[' + name + u']'};
}

void WritePlaceholders(Worksheet& sheet, const RowSource& table) {
    sheet.SetValue({1, 1}, {table.Caption()});
    sheet.SetStyle(CellAddress{1, 1}, {.fontSize = 14, .bold = true, .underline = true});
    sheet.SetRowHeight(1, 30);

    std::vector<SourceColumn> columns = table.Columns();
    std::ranges::sort(columns, {}, &SourceColumn::index);
    int row = 3;
    for (const SourceColumn& column : columns) {
        sheet.SetValue({row, 1}, {column.caption + u':'});
        sheet.SetStyle(CellAddress{row, 1}, {.color = qRgb(160, 160, 160)});
        sheet.SetValue({row++, 2}, BracketedName(column.field));
    }
    // With four fields, rows 3 to 6 are taken and `row` is 7. It stays empty, the sub-table's
    // caption goes to row 8 and its placeholder to row 9.
    if (!table.SubTables().empty()) {
        const SourceSubTable& first = table.SubTables().front();
        sheet.SetValue({row + 1, 1}, {first.Caption()});
        sheet.SetStyle(CellAddress{row + 1, 1}, {.italic = true});
        sheet.SetValue({row + 2, 1}, BracketedName(first.Table()));
    }
    sheet.FitColumn(1);
    sheet.FitColumn(2);
}

}  // namespace

QString CreateExcelTemplate(const RowSource& table, const QString& file) {
    Messages& messages = Messages::Installed();
    QString path = FromStoredPath(file);
    // This comes before the question about replacing, which must concern the file that is really
    // written.
    if (path.endsWith(".xls"_L1, Qt::CaseInsensitive))
        path = path.chopped(4) + u".xlsx"_s;
    const bool made = RunDocumentJob(u"CreateExcelTemplate"_s, [&] {
        const std::optional<OutputFile> output = OutputFile::Ask(path);
        if (!output)
            return;
        messages.ShowStatus(u"Создаем файл-шаблон \"%1\"..."_s.arg(GetFileNameOfPath(path, true)));
        Workbook book;
        WritePlaceholders(book.ActiveSheet(), table);
        messages.ShowStatus(u"Сохраняем..."_s);
        QDir().mkdir(GetFolderOfPath(path));
        book.Save(*output);
    });
    return made ? path : QString();
}
