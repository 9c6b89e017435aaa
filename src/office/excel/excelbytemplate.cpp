#include "office/excel/excelbytemplate.h"

#include "formats/converter.h"
#include "formats/workbook/workbook.h"
#include "office/templates/documentfiles.h"
#include "office/templates/placeholders.h"
#include "util/files/paths.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

const QString Place = u"ExportToExcelByTemplate"_s;
const QString FillingStatus = u"Вставляем данные в закладки..."_s;

Package OpenTemplate(const QString& path) {
    Messages::Installed().ShowStatus(u"Открываем..."_s);
    return OpenOfficeFile(path, PackageKind::Excel);
}

/// Returns the tokens that stand for nothing.
QStringList Fill(Workbook& book, const SourceRecord& record, const SheetTableOptions& tables) {
    Worksheet& sheet = book.ActiveSheet();
    // A template may begin with a note to its editor.
    if (sheet.Text({1, 1}).startsWith(u"Документ по данному шаблону"))
        sheet.SetValue({1, 1}, {});
    const QStringList unresolved = FillSheetTokens(sheet, record, tables);
    if (tables.autoFit)
        sheet.FitColumn(2);
    return unresolved;
}

void TellUnresolved(const QStringList& tokens) {
    for (const QString& token : tokens)
        Messages::Installed().ShowStatus(UnresolvedPlaceholderText(token), 1.5);
}

}  // namespace

QString ExportToExcelByTemplate(const SourceRecord& record, const QString& templateName,
                                const QString& file, const ExcelTemplateOptions& options) {
    const QString templatePath = FindDocumentTemplate(templateName);
    const QString output = WithEndingOfTemplate(FromStoredPath(file), templatePath);
    if (templatePath.isEmpty() || file.trimmed().isEmpty() || !PrepareDocumentFolder(output))
        return {};
    const bool made = RunDocumentJob(Place, [&] {
        Workbook book(OpenTemplate(templatePath));
        Messages::Installed().ShowStatus(FillingStatus);
        TellUnresolved(Fill(book, record, options.tables));
        Messages::Installed().ShowStatus(u"Сохраняем..."_s);
        SaveOfficeFile(book.ToPackage(), PackageKind::Excel, output);
        if (options.openAfter)
            OpenDocument(output);
    });
    return made ? output : QString();
}

bool ExportEachToExcelByTemplate(const RowSource& source, const QString& templateName,
                                 const std::function<QString(const SourceRecord&)>& fileOf,
                                 const SheetTableOptions& tables) {
    const QString templatePath = FindDocumentTemplate(templateName);
    if (templatePath.isEmpty())
        return false;
    bool hasFolder = true;
    const bool finished = RunDocumentJob(Place, [&] {
        const Package model = OpenTemplate(templatePath);
        OfficeFileSaver saver(PackageKind::Excel);
        RunFileNames names;
        RunProgress progress(FillingStatus, source.RowCount());
        QStringList unresolved;
        for (qint64 row = 0; row < source.RowCount(); ++row) {
            const SourceRecord record = source.Record(row);
            const QString file = names.Take(WithEndingOfTemplate(fileOf(record), templatePath));
            hasFolder = PrepareDocumentFolder(file);
            if (!hasFolder)
                break;
            Workbook book(model);
            unresolved = Fill(book, record, tables);
            saver.Save(book.ToPackage(), file);
            progress.Show(row + 1);
        }
        Messages::Installed().ShowStatus(u"Сохраняем..."_s);
        saver.Finish();
        TellUnresolved(unresolved);
    });
    return finished && hasFolder;
}
