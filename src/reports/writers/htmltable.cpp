/*
 * Builds the HTML of a report's rows as one string. Write goes through the groups once and appends
 * to m_html in page order: a table's start with its widths and headings, the records, each group's
 * sums, then the grand totals and the grid's totals. m_partsGroups is settled first, since it
 * decides whether Open runs once for all rows or again for each group. EndsInsideHtmlTable lets a
 * caller find out whether to ask for bare rows.
 */
#include "reports/writers/htmltable.h"

#include "db/documentjob.h"
#include "reports/writers/htmltext.h"
#include "util/text/replace.h"

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

// Each result that isn't empty starts with a space, so that it can follow a tag name directly.
QStringView AttributesOf(const SourceColumn& column) {
    if (Ado::IsNumber(column.type))
        return u" align=\"right\"";
    // A time would stand below its day.
    if (Ado::IsDate(column.type))
        return u" nowrap";
    return column.type == Ado::Boolean ? u" align=\"center\"" : u"";
}

class HtmlTableWriter {
public:
    HtmlTableWriter(const ReportTable& table, const HtmlTableOptions& options)
        : m_table(table), m_options(options), m_columns(table.columns) {
        // If the group field is the first shown column, nothing is added. If it stands further
        // right or isn't shown, it gets a column of its own in front.
        m_hasBlankColumn = table.groupColumn && (m_columns.empty() || m_columns.front().field !=
                                                                          table.groupColumn->field);
        if (m_hasBlankColumn)
            m_columns.insert(m_columns.begin(), *table.groupColumn);
    }

    QString Write() {
        // Calculated before the progress is shown, while nobody can change the rows.
        const Footers totals = m_options.gridTotals ? m_table.rows.Totals() : Footers();
        // A report without groups falls back to the single table, so that it can still show its
        // headings.
        m_partsGroups = m_options.groupTables && m_table.groupColumn && !m_table.groups.empty();
        m_html = u"\r\n"_s;
        if (!m_partsGroups)
            Open(nullptr);
        RunProgress progress(u"Обработка данных..."_s, m_table.rows.RowCount());
        qint64 done = 0;
        for (const ReportGroup& group : m_table.groups) {
            if (m_partsGroups)
                Open(&group);
            else if (m_table.groupColumn)
                WriteGroupHeading(group);
            for (const qint64 row : group.rows) {
                WriteRecord(row);
                progress.Show(++done);
            }
            WriteSums(u"GroupFooter", group.subtotals);
            // The last group's table stays open, because the grand totals and the grid's totals
            // are rows of it.
            if (m_partsGroups && &group != &m_table.groups.back())
                m_html += u"</table>";
        }
        WriteSums(u"Footer", m_table.grandTotals);
        WriteGridTotals(totals);
        if (m_options.ownTable)
            m_html += u"</table>\r\n\r\n";
        return m_html;
    }

private:
    /// Begins the table of one group, or of all rows.
    void Open(const ReportGroup* group) {
        if (m_options.ownTable) {
            QString tag = HtmlTableTag.toString();
            if (group)
                tag.insert(tag.size() - 1, u" width=\"100%\" class=Group"_s);
            m_html += u"\r\n"_s + tag + u"\r\n"_s;
        }
        WriteColumnGroup();
        if (!m_options.headers && !group)
            return;
        m_html += u"<thead>\r\n";
        if (m_options.headers)
            WriteHeaders();
        if (group)
            WriteGroupHeading(*group);
        m_html += u"</thead>\r\n";
    }

    void WriteColumnGroup() {
        // The tables of the groups get the same widths, so that their columns stand in line.
        if (m_partsGroups && m_widths.empty()) {
            // Computed for the first group and then reused. Division rounds down, so the shares
            // never exceed 100 together: 5, 12 and 32 letters give 10, 24 and 65 percent. The sum
            // can't be zero, as GetColumnLetters returns at least 5 for each column.
            m_widths = GetColumnLetters(m_table, m_columns);
            const int sum = std::accumulate(m_widths.begin(), m_widths.end(), 0);
            for (int& width : m_widths)
                width = width * 100 / sum;
        }
        m_html += u"<colgroup>\r\n";
        for (size_t i = 0; i < m_columns.size(); ++i) {
            const QString width = m_partsGroups ? u" width=\"%1%\""_s.arg(m_widths[i]) : QString();
            m_html += u"     <col%1%2 class=\"Column%3\" />\r\n"_s.arg(
                AttributesOf(m_columns[i]), width, QString::number(i + 1));
        }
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
            // A bare count behind a number is easily misread, so 2024 with 12 records becomes
            // "2024 (всего 12)", while other headings just get "(12)".
            const bool endsWithDigit = !group.text.isEmpty() && group.text.back().isDigit();
            text += (endsWithDigit ? u" (всего %1)"_s : u" (%1)"_s).arg(group.rows.size());
        }
        // Both values go into one call of arg, which fills them in a single pass. A "%1" within
        // the group's text therefore stays as it is.
        m_html +=
            u"<tr class=GroupHeader>\r\n"
            u"     <td colspan=%1 style=\"text-align: left\">%2</td>\r\n</tr>\r\n"_s.arg(
                QString::number(m_columns.size()), text);
    }

    void WriteRecord(qint64 row) {
        m_html += u"<tr>\r\n";
        for (const SourceColumn& column : m_columns) {
            // The blank column is recognised by its place, since its field may occur again further
            // right.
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
        for (const SourceColumn& column : m_columns) {
            // A refusal stands in the sum's place. Columns without a sum get a blank cell, so that
            // the row keeps its full number of cells.
            const QString refusal = m_table.RefusalOf(column);
            const QString sum = refusal.isEmpty() ? column.Text(sums[column.field]) : refusal;
            WriteCell(column, sums.contains(column.field) ? sum : QString());
        }
        m_html += u"</tr>\r\n";
    }

    void WriteGridTotals(const Footers& totals) {
        if (totals.empty())
            return;
        m_html += u"<tr class=Footer>\r\n";
        for (const SourceColumn& column : m_columns) {
            // Carriage returns divide the lines of a footer. EscapeHtml keeps them as white space,
            // and they are replaced after it, so that the new tags aren't escaped.
            const Footer* footer = FindFooter(totals, column.field);
            const QString text =
                footer ? EscapeHtml(footer->Text()).replace(u'\r', u"<br>"_s) : QString();
            m_html += u"     <td%1>%2</td>\r\n"_s.arg(AttributesOf(column),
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
        m_html.append(u"     <td").append(AttributesOf(column)).append(u'>');
        m_html.append(content).append(u"</td>\r\n");
    }

    const ReportTable& m_table;
    HtmlTableOptions m_options;
    std::vector<SourceColumn> m_columns;
    /// A group field that is not shown keeps a first column, which only has its caption.
    bool m_hasBlankColumn = false;
    bool m_partsGroups = false;
    std::vector<int> m_widths;  ///< In percent.
    QString m_html;
};

}  // namespace

QString GetTableDataHtml(const ReportTable& table, const HtmlTableOptions& options) {
    return HtmlTableWriter(table, options).Write();
}

std::vector<int> GetColumnLetters(const ReportTable& table,
                                  const std::vector<SourceColumn>& columns) {
    constexpr qint64 mostRowsJudged = 300;
    constexpr qsizetype longestLine = 30;
    std::vector<int> letters;
    for (const SourceColumn& column : columns) {
        // A caption can wrap between words, so only its longest word counts. "Order date" with
        // values of 10 characters gives 10 + 2 = 12, and a value of 80 characters counts as 30 and
        // gives 32. Without rows, the caption and the minimum of 3 decide.
        qsizetype most = 3;
        for (const QString& word : column.caption.split(u' '))
            most = std::max(most, word.size());
        for (qint64 row = 0; row < std::min(table.rows.RowCount(), mostRowsJudged); ++row)
            most = std::max(
                most, std::min(column.Text(table.rows.Value(row, column)).size(), longestLine));
        letters.push_back(int(most) + 2);
    }
    return letters;
}

bool EndsInsideHtmlTable(QStringView html) {
    // An end tag has a slash behind the bracket, so a closed table doesn't match. Text without a
    // tag gives an empty view and thus false.
    const qsizetype open = html.lastIndexOf(u'<');
    const QStringView tag = open < 0 ? QStringView() : html.sliced(open + 1);
    return tag.startsWith(u"table", Qt::CaseInsensitive) ||
           tag.startsWith(u"tbody", Qt::CaseInsensitive);
}
