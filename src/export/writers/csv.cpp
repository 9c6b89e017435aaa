/*
 * Writes the rows of a table as separated text, one line for each row, between optional captions
 * and totals. The writer picks its columns once and can then run twice: the first pass tries
 * Windows-1251, and when a character does not fit there, a second pass writes everything anew in
 * UTF-8. Lines gather in a buffer that goes out in blocks, and the file is committed only after
 * the last block has been converted.
 */
#include "export/writers/csv.h"

#include "db/documentjob.h"
#include "formats/encoding.h"
#include "sql/fieldtypes.h"
#include "ui/services/shell.h"
#include "util/files/filereplacement.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/text/replace.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView LineEnd = u"\r\n";
constexpr qsizetype CharactersPerWrite = 64 * 1024;

enum class CsvEncoding { CodePage1251, Utf8 };

// An empty setting means a semicolon, and the word Tab means the tab character. Other texts are
// used as they are.
QString SeparatorOf(const QString& text) {
    if (text.isEmpty())
        return u";"_s;
    return text == u"Tab" ? u"\t"_s : text;
}

class CsvWriter {
public:
    CsvWriter(const RowSource& rows, const CsvExport& options)
        : m_rows(rows), m_options(options), m_separator(SeparatorOf(options.separator)) {
        // What a rule hides for the current record may matter in the others.
        for (const SourceColumn& column : rows.Columns()) {
            if ((column.visible || column.hiddenByRule) && !column.IsBinary())
                m_columns.push_back(column);
        }
        // Calculated together with the reading of the rows, before anybody can change them.
        if (options.totals)
            rows.Totals();
    }

    /// Returns false, and writes no file, when the encoding lacks a character.
    bool Write(CsvEncoding encoding) {
        FileReplacement file(m_options.file);
        if (encoding == CsvEncoding::Utf8)
            file.Write(Utf8Mark);
        m_text.clear();
        if (m_options.captions)
            AddLine([](const SourceColumn& column) { return QuoteValue(column.caption, u'"'); });
        m_text += LineEnd;

        const qint64 count = m_rows.RowCount();
        RunProgress progress(u"Идет экспорт..."_s, count);
        for (qint64 row = 0; row < count; ++row) {
            AddLine([&](const SourceColumn& column) { return Kept(FieldText(row, column)); });
            if (m_text.size() < CharactersPerWrite)
                continue;
            // The character that does not fit may come after earlier blocks have gone out. Leaving
            // without Commit gives those up as well.
            if (!Flush(file, encoding))
                return false;
            progress.Show(row + 1);
        }

        if (m_options.totals) {
            m_text += LineEnd;
            AddLine([&](const SourceColumn& column) { return Kept(m_rows.FooterText(column)); });
        }
        if (!Flush(file, encoding))
            return false;
        file.Commit();
        return true;
    }

private:
    void AddLine(const auto& textOf) {
        for (const SourceColumn& column : m_columns) {
            // The address tells the first column from the others, which works because the loop
            // takes references into m_columns.
            if (&column != m_columns.data())
                m_text += m_separator;
            m_text += textOf(column);
        }
        m_text += LineEnd;
    }

    QString FieldText(qint64 row, const SourceColumn& column) const {
        const QVariant value = m_rows.Value(row, column);
        // A null turns into false and is written as 0.
        if (column.type == Ado::Boolean)
            return value.toBool() ? u"1"_s : u"0"_s;
        const QString text = VarToText(value);
        return IsTextFieldType(column.type) ? Cleaned(text) : text;
    }

    QString Cleaned(const QString& text) const {
        const bool breaks =
            std::ranges::any_of(text, [](QChar c) { return c == u'\r' || c == u'\n'; });
        if (!breaks && !text.contains(m_separator) && !text.contains(u"  "))
            return text;
        // Double spaces go last, since the steps before can create them: with a semicolon as
        // separator, "a; b" first becomes "a  b" and then "a b".
        return ReplaceLineBreaks(text, u" "_s, true)
            .replace(m_separator, u" "_s)
            .replace(u"  "_s, u" "_s);
    }

    /// Quotes keep "12,5" one field when the separator is a comma.
    QString Kept(const QString& text) const {
        return text.contains(m_separator) ? QuoteValue(text, u'"') : text;
    }

    bool Flush(FileReplacement& file, CsvEncoding encoding) {
        // The code page may yield no bytes. Then the block is dropped, and the caller has to stop
        // on the false result.
        const std::optional<QByteArray> bytes =
            encoding == CsvEncoding::Utf8 ? m_text.toUtf8() : ToCodePage1251(m_text);
        if (bytes)
            file.Write(*bytes);
        // Unlike clear, this keeps the memory for the next block.
        m_text.resize(0);
        return bytes.has_value();
    }

    const RowSource& m_rows;
    const CsvExport& m_options;
    const QString m_separator;
    std::vector<SourceColumn> m_columns;
    QString m_text;  ///< The lines that are not written yet.
};

}  // namespace

bool ExportToCsv(const RowSource& rows, const CsvExport& options) {
    Messages& messages = Messages::Installed();
    bool inUtf8 = false;
    // The flag is declared outside the job because the notice is shown after the job has ended.
    const bool written = RunDocumentJob(u"ExportToCsv"_s, [&] {
        messages.ShowStatus(u"Идет экспорт..."_s);
        // Makes just the last folder of the path. The result is ignored, as it is also false when
        // the folder exists already.
        QDir().mkdir(QFileInfo(options.file.Path()).absolutePath());
        CsvWriter writer(rows, options);
        // The second pass begins at the first row again, since one file can't mix two encodings.
        // The chosen columns and the separator stay the same.
        if (!writer.Write(CsvEncoding::CodePage1251))
            inUtf8 = writer.Write(CsvEncoding::Utf8);
        // The file is opened only after Write has returned, when its replacement has been
        // committed and closed.
        if (options.openAfter) {
            messages.ShowStatus(u"Открываем..."_s);
            OpenAsText(options.file.Path());
        }
    });
    if (inUtf8)
        messages.ShowNotice(
            u"Файл записан в кодировке UTF-8: в таблице есть знаки, которых нет в Windows-1251"_s,
            5);
    return written;
}
