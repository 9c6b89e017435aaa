/*
 * Does the work around the filling of a Word or Excel template, while the caller's `fill` does the
 * filling itself. The template is opened once, filled for one record or for each, and saved, and
 * the user is told what was lacking. Missing global constants are handled apart from other missing
 * names: an administrator may enter them at once, after which the same record is filled again.
 */
#include "office/templates/templatejob.h"

#include "commands/commandtable.h"
#include "db/cdb.h"
#include "db/dictionary.h"
#include "formats/converter.h"
#include "office/templates/documentfiles.h"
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

/// Tells which global constants the document lacks, and lets an administrator enter them. Returns
/// whether he has, so that the template must be filled anew.
bool AskForConstants(const QStringList& unresolved) {
    const KeyedList<> constants = GetConstantsDictionary();
    QStringList empty = unresolved;
    // `unresolved` mixes two sorts of names. Constants stay here, while a column such as
    // "tblExams.Price" drops out and is left to `TellUnresolved`.
    empty.removeIf([&](const QString& name) { return !constants.Contains(name); });
    empty.removeDuplicates();
    if (empty.isEmpty())
        return false;
    const QString text =
        u"Этот документ берёт данные организации из глобальных констант, а они не заполнены: %1."_s
            .arg(empty.join(u", "));
    const QString command = u"ShowGlobalConstants"_s;
    Messages& messages = Messages::Installed();
    if (!CanRunCommand(command) || !MayRunCommand(command)) {
        messages.ShowMessage(text +
                                 u" На их местах будет пусто.\n\nИх вводит администратор: меню "
                                 u"\"Сервис\", \"Глобальные константы...\"."_s,
                             Messages::Icon::Warning);
        return false;
    }
    if (!messages.AskYesNo(text + u"\n\nВвести их сейчас? Вместо того, чего у Вас нет, поставьте "
                                  u"прочерк. Позже их можно изменить в меню \"Сервис\", "
                                  u"\"Глобальные константы...\"."_s))
        return false;
    // True means that the command was run, not that each constant has a value now.
    RunCommand(command);
    return true;
}

/// Names what the database doesn't have, before somebody signs a document in which it is missing.
void TellUnresolved(QStringList placeholders, const QString& templateName) {
    const KeyedList<> constants = GetConstantsDictionary();
    placeholders.removeIf([&](const QString& name) { return constants.Contains(name); });
    placeholders.removeDuplicates();
    if (!placeholders.isEmpty())
        Messages::Installed().ShowMessage(
            u"В документе не хватает данных. Шаблон \"%1\" просит то, чего в базе нет: %2.\n\n"
            u"Проверьте документ, прежде чем подписывать его. Поле могли переименовать, удалить "
            u"или скрыть от Вас, а в имени закладки могла быть опечатка."_s.arg(
                GetFileNameOfPath(templateName, true), placeholders.join(u", ")),
            Messages::Icon::Warning);
}

}  // namespace

QString TemplateJob::MakeOne(const OutputFile& file, bool openAfter,
                             const std::function<FilledTemplate(Package)>& fill) const {
    const QString templatePath = FindDocumentTemplate(templateName);
    if (templatePath.isEmpty() || !PrepareDocumentFolder(file.Path()))
        return {};
    const bool made = RunDocumentJob(PlaceOf(kind), [&] {
        const Package model = OpenTemplate(templatePath, kind);
        Messages::Installed().ShowStatus(fillingStatus);
        // The batch ends with each fill, so it isn't held while the user answers or enters
        // constants. `fill` takes its package by value from the const `model`, so that a second
        // fill starts from the template again.
        const auto fillIt = [&] {
            const ReadBatch batch(CDb::Instance().Con());
            return fill(model);
        };
        FilledTemplate filled = fillIt();
        if (AskForConstants(filled.unresolved))
            filled = fillIt();
        TellUnresolved(filled.unresolved, templateName);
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
    // Kept outside the job, because a folder that can't be prepared ends the loop without failing
    // the job. The result needs both to be true.
    bool hasFolder = true;
    const bool finished = RunDocumentJob(PlaceOf(kind), [&] {
        RunFileNames names;
        QStringList paths;
        for (qint64 row = 0; row < source.RowCount(); ++row)
            paths += names.Take(WithEndingOfTemplate(fileOf(source.Record(row)), templatePath));
        // All names are settled and asked about before the first document is filled, so questions
        // about files don't interrupt the run. The answers stand in the order of the rows, which
        // `files[row]` relies on.
        const std::vector<std::optional<OutputFile>> files = OutputFile::Ask(paths);

        const Package model = OpenTemplate(templatePath, kind);
        OfficeFileSaver saver(kind);
        RunProgress progress(fillingStatus, source.RowCount());
        QStringList unresolved;
        bool hasAsked = false;
        for (qint64 row = 0; row < source.RowCount(); ++row) {
            // A row without a file is skipped, which doesn't make the result false.
            if (!files[row])
                continue;
            // Prepared for each row, since `fileOf` can lead to different folders.
            hasFolder = PrepareDocumentFolder(files[row]->Path());
            if (!hasFolder)
                break;
            const auto fillIt = [&] {
                const ReadBatch batch(CDb::Instance().Con());
                return fill(model, source.Record(row));
            };
            FilledTemplate filled = fillIt();
            // The constants are the same for all records, so the question can come up only after
            // the first document that is filled. `std::exchange` sets the mark even when nothing
            // was missing.
            if (!std::exchange(hasAsked, true) && AskForConstants(filled.unresolved))
                filled = fillIt();
            // Gathered over the run, so that one message at the end names each missing thing once.
            unresolved += filled.unresolved;
            unresolved.removeDuplicates();
            saver.Save(filled.package, *files[row]);
            progress.Show(row + 1);
        }
        Messages::Installed().ShowStatus(u"Сохраняем..."_s);
        // Reached after the `break` as well, so the documents saved before it are still finished.
        saver.Finish();
        TellUnresolved(unresolved, templateName);
    });
    return finished && hasFolder;
}
