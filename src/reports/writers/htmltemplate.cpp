/*
 * Fills a report's HTML template, either by repeating its row or by putting a finished table into
 * it. Write chooses: exactly one table row and no table marker makes that row the pattern for each
 * record, while other templates go through WriteLines, which puts the table at the marker. Both
 * ways append to m_page in page order, and WriteTable looks at its end to see whether a table is
 * already open.
 */
#include "reports/writers/htmltemplate.h"

#include "db/documentjob.h"
#include "reports/writers/htmlfields.h"
#include "reports/writers/htmlpage.h"
#include "reports/writers/htmltable.h"
#include "util/text/replace.h"
#include "util/text/trim.h"

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView RowStart = u"<tr";
constexpr QStringView RowEnd = u"</tr>";

class HtmlTemplateWriter {
public:
    HtmlTemplateWriter(const ReportDefinition& report, const ReportTable& table)
        : m_report(report), m_table(table), m_fields(table.rows) {}

    QString Write(const QString& text) {
        // Stays empty for a report without records. Otherwise the first group must hold at least
        // one row.
        std::optional<SourceRecord> firstRow;
        if (!m_table.groups.empty())
            firstRow = m_table.rows.Record(m_table.groups.front().rows.front());

        const qsizetype start = text.indexOf(RowStart, 0, Qt::CaseInsensitive);
        const qsizetype end = text.indexOf(RowEnd, 0, Qt::CaseInsensitive);
        if (text.count(RowStart, Qt::CaseInsensitive) == 1 &&
            text.count(RowEnd, Qt::CaseInsensitive) == 1 && start < end &&
            !text.contains(HtmlTableMarker)) {
            WriteLines(text.first(start), firstRow);
            // The pattern runs from the start of the row through its end tag. The text behind it
            // is filled without a record.
            WriteRecords(text.sliced(start, end + RowEnd.size() - start));
            WriteLines(TrimAll(text.sliced(end + RowEnd.size())), {});
        } else {
            WriteLines(text, firstRow);
        }
        return m_page;
    }

private:
    void WriteLines(const QString& text, const std::optional<SourceRecord>& row) {
        // Splitting gives at least one line even for an empty text, so back() has something to
        // return. A blank last line is dropped, because each written line gets its own line break.
        QStringList lines = ReplaceLineBreaks(text, u"\n"_s).split(u'\n');
        if (lines.back().trimmed().isEmpty())
            lines.removeLast();
        for (const QString& line : std::as_const(lines)) {
            if (const qsizetype marker = line.indexOf(HtmlTableMarker); marker >= 0)
                WriteTable(m_fields.Fill(TrimAll(line.first(marker)), row),
                           m_fields.Fill(line.sliced(marker + HtmlTableMarker.size()), row));
            else
                m_page += m_fields.Fill(line, row);
            m_page += u"\r\n";
        }
    }

    void WriteTable(QString before, const QString& after) {
        if (before.contains(u"<table", Qt::CaseInsensitive))
            m_page += GetFiltersHtml(m_report);
        m_page += before.replace(u"<table>"_s, HtmlTableTag.toString(), Qt::CaseInsensitive);
        // The text before the marker must be in m_page by now. If it ends in an open table, as in
        // the default template, only rows are added. Otherwise they get a table of their own.
        m_page += GetTableDataHtml(
            m_table, {.ownTable = !EndsInsideHtmlTable(m_page), .groupCount = m_report.groupCount});
        m_page += after + GetRecordCountHtml(m_table);
    }

    void WriteRecords(const QString& rowTemplate) {
        RunProgress progress(u"Обработка данных..."_s, m_table.rows.RowCount());
        qint64 done = 0;
        for (const qint64 row : m_table.OrderedRows()) {
            m_page += m_fields.Fill(rowTemplate, m_table.rows.Record(row)) + u"\r\n"_s;
            progress.Show(++done);
        }
    }

    const ReportDefinition& m_report;
    const ReportTable& m_table;
    HtmlFieldFiller m_fields;
    QString m_page;
};

}  // namespace

QString GetDefaultReportTemplate() {
    return u"<html>\r\n<h1>Отчет №1</h1>\r\n<table>  <%TableContent%>  </table>\r\n</html>\r\n"_s;
}

QString FillReportTemplate(const QString& pageTemplate, const ReportDefinition& report,
                           const ReportTable& table) {
    return HtmlTemplateWriter(report, table).Write(pageTemplate);
}
