#include "office/templates/templatejob.h"

#include "formats/converter.h"
#include "office/templates/documentfiles.h"
#include "office/templates/placeholders.h"
#include "util/files/paths.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

QString PlaceOf(PackageKind kind) {
    return kind == PackageKind::Word ? u"ExportToWordByTemplate"_s : u"ExportToExcelByTemplate"_s;
}

Package OpenTemplate(const QString& path, PackageKind kind) {
    Messages::Installed().ShowStatus(u"Открываем..."_s);
    return OpenOfficeFile(path, kind);
}

void ShowUnresolved(const QStringList& placeholders, PackageKind kind) {
    const double seconds = kind == PackageKind::Word ? 1 : 1.5;
    for (const QString& placeholder : placeholders)
        Messages::Installed().ShowStatus(UnresolvedPlaceholderText(placeholder), seconds);
}

}  // namespace

QString TemplateJob::MakeOne(const OutputFile& file, bool openAfter,
                             const std::function<FilledTemplate(Package)>& fill) const {
    const QString templatePath = FindDocumentTemplate(templateName);
    if (templatePath.isEmpty() || !PrepareDocumentFolder(file.Path()))
        return {};
    const bool made = RunDocumentJob(PlaceOf(kind), [&] {
        Package model = OpenTemplate(templatePath, kind);
        Messages::Installed().ShowStatus(fillingStatus);
        const FilledTemplate filled = fill(std::move(model));
        ShowUnresolved(filled.unresolved, kind);
        Messages::Installed().ShowStatus(u"Сохраняем..."_s);
        SaveOfficeFile(filled.package, kind, file);
        if (openAfter)
            OpenDocument(file.Path());
    });
    return made ? file.Path() : QString();
}

bool TemplateJob::MakeEach(
    const RowSource& source, const std::function<QString(const SourceRecord&)>& fileOf,
    const std::function<FilledTemplate(Package, const SourceRecord&)>& fill) const {
    const QString templatePath = FindDocumentTemplate(templateName);
    if (templatePath.isEmpty())
        return false;
    bool hasFolder = true;
    const bool finished = RunDocumentJob(PlaceOf(kind), [&] {
        RunFileNames names;
        QStringList paths;
        for (qint64 row = 0; row < source.RowCount(); ++row)
            paths += names.Take(WithEndingOfTemplate(fileOf(source.Record(row)), templatePath));
        const std::vector<std::optional<OutputFile>> files = OutputFile::Ask(paths);

        const Package model = OpenTemplate(templatePath, kind);
        OfficeFileSaver saver(kind);
        RunProgress progress(fillingStatus, source.RowCount());
        QStringList unresolved;
        for (qint64 row = 0; row < source.RowCount(); ++row) {
            if (!files[row])
                continue;
            hasFolder = PrepareDocumentFolder(files[row]->Path());
            if (!hasFolder)
                break;
            const FilledTemplate filled = fill(model, source.Record(row));
            unresolved = filled.unresolved;
            saver.Save(filled.package, *files[row]);
            progress.Show(row + 1);
        }
        Messages::Installed().ShowStatus(u"Сохраняем..."_s);
        saver.Finish();
        ShowUnresolved(unresolved, kind);
    });
    return finished && hasFolder;
}
