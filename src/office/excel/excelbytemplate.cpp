/*
 * Fills Excel templates with records. Both exports leave the template and the files to
 * `TemplateJob` and hand it `Fill` as the step that turns the template's package into a document,
 * so a single export and a run treat the sheet alike.
 */
#include "office/excel/excelbytemplate.h"

#include "formats/workbook/workbook.h"
#include "office/templates/templatejob.h"

namespace {

FilledTemplate Fill(Package model, const SourceRecord& record, const SheetTableOptions& tables) {
    Workbook book(std::move(model));
    Worksheet& sheet = book.ActiveSheet();
    // A template may begin with a note to its editor.
    if (sheet.Text({1, 1}).startsWith(u"Документ по данному шаблону"))
        sheet.SetValue({1, 1}, {});
    // The note has to be gone by now, or brackets in it would be taken for tokens. Column 2 is
    // fitted afterwards, when it holds the data instead of the tokens.
    const QStringList unresolved = FillSheetTokens(sheet, record, tables);
    if (tables.autoFit)
        sheet.FitColumn(2);
    return {book.ToPackage(), unresolved};
}

}  // namespace

QString ExportToExcelByTemplate(const SourceRecord& record, const QString& templateName,
                                const OutputFile& file, const ExcelTemplateOptions& options) {
    return TemplateJob{PackageKind::Excel, templateName}.MakeOne(
        file, options.openAfter,
        [&](Package model) { return Fill(std::move(model), record, options.tables); });
}

bool ExportEachToExcelByTemplate(const RowSource& source, const QString& templateName,
                                 const std::function<QString(const SourceRecord&)>& fileOf,
                                 const SheetTableOptions& tables) {
    return TemplateJob{PackageKind::Excel, templateName}.MakeEach(
        source, fileOf, [&](Package model, const SourceRecord& record) {
            return Fill(std::move(model), record, tables);
        });
}
