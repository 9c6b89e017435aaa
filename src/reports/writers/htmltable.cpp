#include "reports/writers/htmltable.h"

#include "db/documentjob.h"
#include "reports/writers/htmltext.h"
#include "util/text/replace.h"

using namespace Qt::StringLiterals;

namespace {

QStringView AlignmentOf(const SourceColumn& column) {
    if (Ado::IsNumber(column.type))
        return u" align=\"right\"";
    return column.type == Ado::Boolean ? u" align=\"center\"" : u"";
}

class HtmlTableWriter {
public:
    HtmlTableWriter(const ReportTable& table, const HtmlTableOptions& options)
        : m_table(table), m_options(options), m_columns(table.columns) {
        m_hasBlankColumn = table.groupColumn && (m_columns.empty() || m_columns.front().field !=
                                                                          table.groupColumn->field);
        if (m_hasBlankColumn)
            m_columns.insert(m_columns.begin(), *table.groupColumn);
    }

    QString Write() {
        // Calculated before the progress is shown, while nobody can change the rows.
        const Footers totals = m_options.gridTotals ? m_table.rows.Totals() : Footers();
        m_html = m_options.ownTable ? u"\r\n\r\n%1\r\n"_s.arg(HtmlTableTag) : u"\r\n"_s;
        WriteColumnGroup();
        if (m_options.headers)
            WriteHeaders();
        RunProgress progress(u"Обработка данных..."_s, m_table.rows.RowCount());
        qint64 done = 0;
        for (const ReportGroup& group : m_table.groups) {
            if (m_table.groupColumn)
                WriteGroupHeading(group);
            for (const qint64 row : group.rows) {
                WriteRecord(row);
                progress.Show(++done);
            }
            WriteSums(u"GroupFooter", group.subtotals);
        }
        WriteSums(u"Footer", m_table.grandTotals);
        WriteGridTotals(totals);
        if (m_options.ownTable)
            m_html += u"</table>\r\n\r\n";
        return m_html;
    }

private:
    void WriteColumnGroup() {
        m_html += u"<colgroup>\r\n";
        int number = 0;
        for (const SourceColumn& column : m_columns)
            m_html += u"     <col%1 class=\"Column%2\" />\r\n"_s.arg(AlignmentOf(column),
                                                                     QString::number(++number));
        m_html += u"</colgroup>\r\n\r\n";
    }

    void WriteHeaders() {
        m_html += u"<tr class=Header>\r\n";
        for (const SourceColumn& column : m_columns)
            m_html += u"     <th>%1</th>\r\n"_s.arg(EscapeHtml(column.caption));
        m_html += u"</tr>\r\n";
    }

    void WriteGroupHeading(const ReportGroup& group) {
        QString text = group.text.isEmpty() ? u"&nbsp;"_s : EscapeHtml(group.text);
        if (m_options.groupCount) {
            const bool endsWithDigit = !group.text.isEmpty() && group.text.back().isDigit();
            text += (endsWithDigit ? u" (всего %1)"_s : u" (%1)"_s).arg(group.rows.size());
        }
        m_html +=
            u"<tr class=GroupHeader>\r\n"
            u"     <td colspan=%1 style=\"text-align: left\">%2</td>\r\n</tr>\r\n"_s.arg(
                QString::number(m_columns.size()), text);
    }

    void WriteRecord(qint64 row) {
        m_html += u"<tr>\r\n";
        for (const SourceColumn& column : m_columns) {
            if (m_hasBlankColumn && &column == &m_columns.front())
                m_html += u"     <td></td>\r\n";
            else
                WriteCell(column, column.Text(m_table.rows.Value(row, column)));
        }
        m_html += u"</tr>\r\n";
    }

    void WriteSums(QStringView rowClass, const ReportSums& sums) {
        if (sums.isEmpty())
            return;
        m_html += u"<tr class=%1>\r\n"_s.arg(rowClass);
        for (const SourceColumn& column : m_columns)
            WriteCell(column,
                      sums.contains(column.field) ? column.Text(sums[column.field]) : QString());
        m_html += u"</tr>\r\n";
    }

    void WriteGridTotals(const Footers& totals) {
        if (totals.empty())
            return;
        m_html += u"<tr class=Footer>\r\n";
        for (const SourceColumn& column : m_columns) {
            const Footer* footer = FindFooter(totals, column.field);
            const QString text =
                footer ? EscapeHtml(footer->Text()).replace(u'\r', u"<br>"_s) : QString();
            m_html += u"     <td%1>%2</td>\r\n"_s.arg(AlignmentOf(column),
                                                      text.isEmpty() ? u"&nbsp;"_s : text);
        }
        m_html += u"</tr>\r\n";
    }

    void WriteCell(const SourceColumn& column, const QString& text) {
        if (QStringView(text).trimmed().isEmpty()) {
            m_html += u"     <td>&nbsp;</td>\r\n";
            return;
        }
        QString content = EscapeHtml(text);
        if (Ado::IsText(column.type))
            content = ReplaceLineBreaks(content, u"<br />"_s, true);
        // Browsers ignore the alignment of a column, so each cell repeats it.
        m_html.append(u"     <td").append(AlignmentOf(column)).append(u'>');
        m_html.append(content).append(u"</td>\r\n");
    }

    const ReportTable& m_table;
    HtmlTableOptions m_options;
    std::vector<SourceColumn> m_columns;
    /// A group field that is not shown keeps a first column, which only has its caption.
    bool m_hasBlankColumn = false;
    QString m_html;
};

}  // namespace

QString GetTableDataHtml(const ReportTable& table, const HtmlTableOptions& options) {
    return HtmlTableWriter(table, options).Write();
}

bool EndsInsideHtmlTable(QStringView html) {
    const qsizetype open = html.lastIndexOf(u'<');
    const QStringView tag = open < 0 ? QStringView() : html.sliced(open + 1);
    return tag.startsWith(u"table", Qt::CaseInsensitive) ||
           tag.startsWith(u"tbody", Qt::CaseInsensitive);
}
