/*
 * Builds a first template for a table, which the user can then edit. Under a title, each column
 * gets a grey caption and a bookmark with the field's name, and the first sub-table gets one with
 * its table name. The path is settled first, then `OutputFile::Ask` decides whether it may be
 * written, and only then is the document built and saved.
 */
#include "office/word/defaultwordtemplate.h"

#include "db/queries/rowsource.h"
#include "formats/word/worddocument.h"
#include "office/templates/documentfiles.h"
#include "util/messages.h"
#include "util/text/trim.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int MostPortraitColumns = 8;
constexpr quint32 CaptionGrey = 0xA0A0A0;

void WriteTemplate(const RowSource& source, const OutputFile& file) {
    const SourceSubTable* subTable = source.SubTables().empty() ? nullptr : &source.SubTables()[0];
    // Only columns that can be shown as text count towards the width: eight of them still fit a
    // portrait page, while nine turn it to landscape.
    const bool isWide = subTable && std::ranges::count_if(subTable->layout->columns,
                                                          std::not_fn(&SourceColumn::IsBinary)) >
                                        MostPortraitColumns;
    WordDocument document({.font = {u"Verdana"_s, 10}, .landscape = isWide});
    document.AddParagraph(source.Caption() + u'\n' + QString(45, u'_') + u'\n',
                          {.size = 14, .bold = true});

    // A copy is sorted, because the source is constant and its columns need not come in the order
    // of `index`.
    std::vector<SourceColumn> columns = source.Columns();
    std::ranges::sort(columns, {}, &SourceColumn::index);
    for (const SourceColumn& column : columns) {
        document.AddParagraph(column.caption + u':', {.color = CaptionGrey});
        document.AddBookmark(column.field);
        document.AddParagraph();
    }
    if (subTable) {
        document.AddParagraph(subTable->Caption());
        document.AddBookmark(subTable->Table());
    }
    document.ToPackage().Save(file);
}

}  // namespace

QString CreateWordTemplate(const RowSource& source, const QString& file) {
    const QString path = ReplaceSuffix(file, false, u".doc", u".docx");
    const QFileInfo target(path);
    const bool made = RunDocumentJob(u"CreateWordTemplate"_s, [&] {
        const std::optional<OutputFile> output = OutputFile::Ask(path);
        // Keeping the old template is not a failure, so the job just ends early.
        if (!output)
            return;
        Messages::Installed().ShowStatus(u"Создаем файл-шаблон \"%1\"..."_s.arg(target.fileName()));
        QDir().mkpath(target.absolutePath());
        WriteTemplate(source, *output);
    });
    return made ? path : QString();
}
