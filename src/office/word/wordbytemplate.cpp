/*
 * Fills the bookmarks of a Word template with data from records. The result is one document for
 * one record, one document that repeats the template for each record, or a file for each record.
 * `TemplateJob` is given a callback that turns the template's package into a filled one, and all
 * three ways meet in `FillWordBookmarks`. That function resolves the bookmarks by name and returns
 * the names that could not be filled along with the resolver's blanks.
 */
#include "office/word/wordbytemplate.h"

#include "db/documentjob.h"
#include "formats/word/worddocument.h"
#include "office/templates/templatejob.h"

namespace {

void FillWordBookmark(WordBookmarks& bookmarks, const QString& name, const Placeholder& placeholder,
                      WordTableRows subTables) {
    if (const auto* rows = std::get_if<PlaceholderRows>(&placeholder)) {
        // The wish for captions and totals concerns sub-tables only. Rows of the main table, or
        // those found by the fallback, get neither.
        const bool bare = rows->isMainTable || rows->byFallback;
        // Without rows or columns there is no table, and the bookmark is not set.
        if (const auto table = WriteGridToWordTable(*rows, bare ? WordTableRows() : subTables))
            bookmarks.SetTable(name, *table);
        return;
    }
    const auto& value = std::get<PlaceholderValue>(placeholder);
    // Bytes that give no picture likewise leave the bookmark unset, and its name is not reported
    // as unresolved.
    if (!value.IsPicture())
        bookmarks.SetText(name, value.text);
    else if (const auto picture = EmbeddedPicture::FromBytes(value.value.toByteArray()))
        bookmarks.SetPicture(name, *picture);
}

FilledTemplate Fill(Package model, const SourceRecord& record, WordTableRows subTables) {
    WordDocument document(std::move(model));
    WordBookmarks bookmarks = document.Bookmarks();
    const QStringList unresolved = FillWordBookmarks(bookmarks, record, subTables);
    // The package is taken after the filling, so that it holds the new content.
    return {document.ToPackage(), unresolved};
}

FilledTemplate FillPages(Package model, const RowSource& source, WordTableRows subTables) {
    WordDocument document(std::move(model));
    QStringList unresolved;
    RunProgress progress(TemplateJob::fillingStatus, source.RowCount());
    document.Repeat(source.RowCount(), [&](WordBookmarks& bookmarks, qsizetype row) {
        unresolved += FillWordBookmarks(bookmarks, source.Record(row), subTables);
        // Each record meets the same bookmarks, so an unknown one would be reported once for each
        // page: with 500 records, 500 times instead of once.
        unresolved.removeDuplicates();
        progress.Show(row + 1);
    });
    return {document.ToPackage(), unresolved};
}

}  // namespace

QStringList FillWordBookmarks(WordBookmarks& bookmarks, const SourceRecord& record,
                              WordTableRows subTables) {
    // One resolver serves all bookmarks of the record. It gathers its blanks while it resolves, so
    // they are read only after the loop.
    PlaceholderResolver resolver(record);
    QStringList unresolved;
    for (const QString& name : bookmarks.Names()) {
        if (const std::optional<Placeholder> placeholder = resolver.ResolveBookmark(name))
            FillWordBookmark(bookmarks, name, *placeholder, subTables);
        else
            unresolved << name;
    }
    return unresolved + resolver.Blanks();
}

QString ExportToWordByTemplate(const SourceRecord& record, const QString& templateName,
                               const OutputFile& file, const WordTemplateOptions& options) {
    return TemplateJob{PackageKind::Word, templateName}.MakeOne(
        file, options.openAfter,
        [&](Package model) { return Fill(std::move(model), record, options.subTables); });
}

QString ExportPagesToWordByTemplate(const RowSource& source, const QString& templateName,
                                    const OutputFile& file, const WordTemplateOptions& options) {
    return TemplateJob{PackageKind::Word, templateName}.MakeOne(
        file, options.openAfter,
        [&](Package model) { return FillPages(std::move(model), source, options.subTables); });
}

bool ExportEachToWordByTemplate(const RowSource& source, const QString& templateName,
                                const std::function<QString(const SourceRecord&)>& fileOf,
                                WordTableRows subTables) {
    return TemplateJob{PackageKind::Word, templateName}.MakeEach(
        source, fileOf, [&](Package model, const SourceRecord& record) {
            // The callback owns its package and can move it into the document, since the next
            // record gets a package of its own.
            return Fill(std::move(model), record, subTables);
        });
}
