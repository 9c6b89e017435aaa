/*
 * Writes the records of a table into a new Word document. The chosen names are first resolved to
 * columns and sub-tables; then the title, the records and the totals are added in that order to a
 * document in memory. Each field's value passes through the export rules before it becomes a
 * paragraph. Saving starts only when the whole document is built, and opening it comes last.
 */
#include "office/word/tabletoword.h"

#include "db/formulas/recordcondition.h"
#include "formats/converter.h"
#include "formats/word/worddocument.h"
#include "office/templates/documentfiles.h"
#include "sql/fieldtypes.h"
#include "util/files/fileerror.h"
#include "util/messages.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Keeps references to the source and the choices, and pointers into the source's columns and
// sub-tables, so both must outlive it. `Write` adds to the one document, so a second call would
// repeat the content.
class TableWriter {
public:
    TableWriter(const RowSource& source, const WordExport& choices);

    const Package& Write();

private:
    void WriteRecord(const SourceRecord& record);
    void WriteField(const SourceRecord& record, const SourceColumn& column);
    void WriteSubTable(const SourceRecord& record, const SourceSubTable& subTable);
    void WriteTotals();

    const RowSource& m_source;
    const WordExport& m_choices;
    std::vector<const SourceColumn*> m_columns;
    std::vector<const SourceSubTable*> m_subTables;
    WordDocument m_document;
};

TableWriter::TableWriter(const RowSource& source, const WordExport& choices)
    : m_source(source),
      m_choices(choices),
      m_document({.font = {u"Verdana"_s, 8}, .landscape = choices.landscape}) {
    for (const QString& field : choices.fields)
        if (const SourceColumn* column = source.FindColumn(field))
            m_columns.push_back(column);
    for (const QString& name : choices.subTables) {
        // A caption goes before a name: if a text is the caption of one sub-table and the name of
        // another, the first is taken.
        const auto byCaption =
            std::ranges::find(source.SubTables(), name, &SourceSubTable::Caption);
        if (byCaption != source.SubTables().end())
            m_subTables.push_back(&*byCaption);
        else if (const SourceSubTable* byName = source.FindSubTable(name))
            m_subTables.push_back(byName);
    }
}

const Package& TableWriter::Write() {
    if (!m_choices.caption.isEmpty())
        m_document.AddParagraph(m_choices.caption, {.size = 12, .bold = true, .underline = true});
    RunProgress progress(u"Экспорт данных в Microsoft Word..."_s, m_source.RowCount());
    for (qint64 row = 0; row < m_source.RowCount(); ++row) {
        WriteRecord(m_source.Record(row));
        // Rows count from 0, but progress shows how many are done.
        progress.Show(row + 1);
    }
    if (m_choices.fieldTotals && !m_source.Totals().empty())
        WriteTotals();
    return m_document.ToPackage();
}

void TableWriter::WriteRecord(const SourceRecord& record) {
    // A single column gives a plain list without gaps. With more, an empty paragraph sets each
    // record apart.
    if (m_columns.size() > 1)
        m_document.AddParagraph();
    for (const SourceColumn* column : m_columns)
        WriteField(record, *column);
    for (const SourceSubTable* subTable : m_subTables)
        WriteSubTable(record, *subTable);
}

void TableWriter::WriteField(const SourceRecord& record, const SourceColumn& column) {
    const QVariant value = record.Value(column);
    // For binary and yes/no values the column supplies the text; the others are converted without
    // the column's help.
    const QString text =
        column.IsBinary() || column.type == Ado::Boolean ? column.Text(value) : VarToText(value);
    const ExportedField field =
        m_choices.rules.Apply(column.field, text, [&](const ExportFieldRule& rule) {
            // A condition may name a field other than the one being written, so it is tested on
            // the record and not on `column`.
            return TestRecordCondition(*record.Rows(), rule.field, rule.op, rule.value);
        });
    // Nothing is written for a hidden field, not even its caption.
    if (!field.shown)
        return;
    const WordFont font{.bold = field.bold, .color = field.color};
    const QString header = m_choices.fieldHeaders ? column.caption + u": "_s : QString();
    // Everything goes into one paragraph: the caption "Diagnosis", the prefix "Urgent: " and the
    // text "flu" give "Diagnosis: Urgent: flu".
    if (!column.IsBinary())
        return m_document.AddParagraph(header + field.prefix + field.text + field.suffix, font);

    // A picture can't share a line of text, so the parts of a binary field become paragraphs of
    // their own, and empty parts are skipped to avoid blank lines.
    const auto addLine = [&](const QString& line) {
        if (!line.isEmpty())
            m_document.AddParagraph(line, font);
    };
    addLine(header);
    addLine(field.prefix);
    // For other binary data, or bytes that give no picture, only the caption, prefix and suffix
    // remain.
    if (column.IsPicture())
        if (const auto picture = EmbeddedPicture::FromBytes(value.toByteArray()))
            m_document.AddPicture(*picture);
    addLine(field.suffix);
}

void TableWriter::WriteSubTable(const SourceRecord& record, const SourceSubTable& subTable) {
    m_document.AddParagraph();
    if (m_choices.subTableCaptions)
        m_document.AddParagraph(subTable.Caption(), {.bold = true});
    // An empty sub-table gives no table. The word for "none" is then written only under a caption,
    // since without one it would not tell what is missing.
    if (const auto table = WriteGridToWordTable(PlaceholderRows::Whole(record.SubRows(subTable)),
                                                m_choices.subTableRows))
        m_document.AddTable(*table);
    else if (m_choices.subTableCaptions)
        m_document.AddParagraph(u"Нет"_s, {.italic = true});
}

void TableWriter::WriteTotals() {
    m_document.AddParagraph(u"\nИТОГИ"_s, {.bold = true});
    // Goes through all columns of the source, so a total can appear for a field that was not
    // chosen for the records.
    for (const SourceColumn& column : m_source.Columns())
        if (const QString total = m_source.FooterText(column); !total.trimmed().isEmpty())
            m_document.AddParagraph(column.caption + u": "_s + total);
}

void Save(const Package& document, const OutputFile& file) {
    Messages::Installed().ShowStatus(u"Сохраняем..."_s);
    QDir().mkpath(QFileInfo(file.Path()).absolutePath());
    // Only file errors get the advice to try another path, with their own text kept after it.
    // Other exceptions pass through unchanged.
    try {
        SaveOfficeFile(document, PackageKind::Word, file);
    } catch (const FileError& error) {
        throw FileError(
            u"Не удалось сохранить файл по каким-то причинам. Попробуйте указать "
            u"другой путь.\n\n"_s +
            error.Text());
    }
}

}  // namespace

bool ExportTableToWord(const RowSource& source, const WordExport& choices) {
    return RunDocumentJob(u"ExportTableToWord"_s, [&] {
        // The writer must live until `Save` is done, because `Write` returns a reference. An
        // exception from either step skips the opening below.
        TableWriter writer(source, choices);
        Save(writer.Write(), choices.file);
        if (choices.openAfter)
            OpenDocument(choices.file.Path());
    });
}
