#include "office/word/wordbytemplate.h"

#include "formats/converter.h"
#include "formats/word/worddocument.h"
#include "office/templates/documentfiles.h"
#include "util/files/paths.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

const QString Place = u"ExportToWordByTemplate"_s;
const QString FillingStatus = u"Вставляем данные в закладки..."_s;

void FillWordBookmark(WordBookmarks& bookmarks, const QString& name, const Placeholder& placeholder,
                      WordTableRows subTables) {
    if (const auto* rows = std::get_if<PlaceholderRows>(&placeholder)) {
        const bool bare = rows->isMainTable || rows->byFallback;
        if (const auto table = WriteGridToWordTable(*rows, bare ? WordTableRows() : subTables))
            bookmarks.SetTable(name, *table);
        return;
    }
    const auto& value = std::get<PlaceholderValue>(placeholder);
    if (!value.IsPicture())
        bookmarks.SetText(name, value.text);
    else if (const auto picture = EmbeddedPicture::FromBytes(value.value.toByteArray()))
        bookmarks.SetPicture(name, *picture);
}

void TellUnresolved(const QStringList& names) {
    for (const QString& name : names)
        Messages::Installed().ShowStatus(UnresolvedPlaceholderText(name), 1);
}

Package OpenTemplate(const QString& path) {
    Messages::Installed().ShowStatus(u"Открываем..."_s);
    return OpenOfficeFile(path, PackageKind::Word);
}

/// The way of one output file. `fill` returns the names that it could not resolve.
QString MakeDocument(const QString& templateName, const QString& file, bool openAfter,
                     const std::function<QStringList(WordDocument&)>& fill) {
    const QString templatePath = FindDocumentTemplate(templateName);
    const QString output = WithEndingOfTemplate(FromStoredPath(file), templatePath);
    if (templatePath.isEmpty() || file.trimmed().isEmpty() || !PrepareDocumentFolder(output))
        return {};
    const bool made = RunDocumentJob(Place, [&] {
        WordDocument document(OpenTemplate(templatePath));
        TellUnresolved(fill(document));
        Messages::Installed().ShowStatus(u"Сохраняем..."_s);
        SaveOfficeFile(document.ToPackage(), PackageKind::Word, output);
        if (openAfter)
            OpenDocument(output);
    });
    return made ? output : QString();
}

}  // namespace

QStringList FillWordBookmarks(WordBookmarks& bookmarks, const SourceRecord& record,
                              WordTableRows subTables) {
    PlaceholderResolver resolver(record);
    QStringList unresolved;
    for (const QString& name : bookmarks.Names()) {
        if (const std::optional<Placeholder> placeholder = resolver.ResolveBookmark(name))
            FillWordBookmark(bookmarks, name, *placeholder, subTables);
        else
            unresolved << name;
    }
    return unresolved;
}

QString ExportToWordByTemplate(const SourceRecord& record, const QString& templateName,
                               const QString& file, const WordTemplateOptions& options) {
    return MakeDocument(templateName, file, options.openAfter, [&](WordDocument& document) {
        Messages::Installed().ShowStatus(FillingStatus);
        WordBookmarks bookmarks = document.Bookmarks();
        return FillWordBookmarks(bookmarks, record, options.subTables);
    });
}

QString ExportPagesToWordByTemplate(const RowSource& source, const QString& templateName,
                                    const QString& file, const WordTemplateOptions& options) {
    return MakeDocument(templateName, file, options.openAfter, [&](WordDocument& document) {
        QStringList unresolved;
        RunProgress progress(FillingStatus, source.RowCount());
        document.Repeat(source.RowCount(), [&](WordBookmarks& bookmarks, qsizetype row) {
            unresolved = FillWordBookmarks(bookmarks, source.Record(row), options.subTables);
            progress.Show(row + 1);
        });
        return unresolved;
    });
}

bool ExportEachToWordByTemplate(const RowSource& source, const QString& templateName,
                                const std::function<QString(const SourceRecord&)>& fileOf,
                                WordTableRows subTables) {
    const QString templatePath = FindDocumentTemplate(templateName);
    if (templatePath.isEmpty())
        return false;
    bool hasFolder = true;
    const bool finished = RunDocumentJob(Place, [&] {
        const Package model = OpenTemplate(templatePath);
        OfficeFileSaver saver(PackageKind::Word);
        RunFileNames names;
        RunProgress progress(FillingStatus, source.RowCount());
        QStringList unresolved;
        for (qint64 row = 0; row < source.RowCount(); ++row) {
            const SourceRecord record = source.Record(row);
            const QString file = names.Take(WithEndingOfTemplate(fileOf(record), templatePath));
            hasFolder = PrepareDocumentFolder(file);
            if (!hasFolder)
                break;
            WordDocument document(model);
            WordBookmarks bookmarks = document.Bookmarks();
            unresolved = FillWordBookmarks(bookmarks, record, subTables);
            saver.Save(document.ToPackage(), file);
            progress.Show(row + 1);
        }
        Messages::Installed().ShowStatus(u"Сохраняем..."_s);
        saver.Finish();
        TellUnresolved(unresolved);
    });
    return finished && hasFolder;
}
