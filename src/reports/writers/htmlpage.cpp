/*
 * Puts together the HTML page of a report that has no template. CreateChartHtmlPage writes the
 * head with its styles, then the title, filters, table, record count and charts, taking the table
 * and charts from the other writers. AppliedFilters decides which filter rows are listed, and
 * PrintStyle picks the sheet's orientation from the width of the columns.
 */
#include "reports/writers/htmlpage.h"

#include "reports/model/filtermarkers.h"
#include "reports/writers/htmlchart.h"
#include "reports/writers/htmltable.h"
#include "reports/writers/htmltext.h"
#include "util/values/clock.h"

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

/// A marker takes its row's value whether the row is on or off, and the SQL text has its condition.
std::vector<FilterRow> AppliedFilters(const ReportDefinition& report) {
    std::vector<FilterRow> applied = report.filters;
    if (!report.sourceIsSql || !HasFilterMarkers(report.sql)) {
        // Without markers, only the switch counts: a row that is on stays even when its value is
        // empty.
        std::erase_if(applied, [](const FilterRow& row) { return !row.turnOn; });
        return applied;
    }
    const std::vector<MarkerField> markers = GetFilterMarkerFields(report.sql);
    // Rows and markers are paired by position, so with three rows and two markers the third row is
    // dropped. The operator shown is the marker's, not the row's.
    applied.resize(std::min(applied.size(), markers.size()));
    for (size_t i = 0; i < applied.size(); ++i)
        applied[i].op = markers[i].op;
    // Empty values go only after the pairing. Removing them earlier would shift later rows to the
    // wrong markers.
    std::erase_if(applied, [](const FilterRow& row) { return row.value.trimmed().isEmpty(); });
    return applied;
}

/// Returns how the page is printed: rows stay whole, and a wide table gets a sheet that lies down.
QString PrintStyle(const ReportTable& table) {
    constexpr int lettersOnUprightSheet = 115;
    const std::vector<int> letters = GetColumnLetters(table, table.columns);
    // The letters of the columns are added up: a sum of 115 still prints upright, 116 turns the
    // sheet.
    const bool isWide = std::accumulate(letters.begin(), letters.end(), 0) > lettersOnUprightSheet;
    // On screen, a group's table that directly follows another hides its heading rows, so the
    // headings don't repeat; in print they stay.
    return u"<style type=\"text/css\">\r\n"
           u"     @page {size: A4 %1; margin: 12mm;}\r\n"
           u"     tr {page-break-inside: avoid;}\r\n"
           u"     @media screen {table.Group + table.Group tr.Header {display: none;}}\r\n"
           u"</style>\r\n"_s.arg(isWide ? u"landscape"_s : u"portrait"_s);
}

}  // namespace

// The bar cells of the charts get their colour only from the ChartBar rule. Report styles that
// replace this block need such a rule too, or the bars can't be seen.
QString GetHtmlStyle() {
    return u"<style type=\"text/css\">\r\n"
           u"     body {font-family: Verdana, 'DejaVu Sans', sans-serif; font-size: 9pt;}\r\n"
           u"     h1 {font-size: 16pt;}\r\n"
           u"     table {font-size: 8pt;}\r\n"
           u"     th {text-align: center;}\r\n"
           u"     tr.Header {background-color: Gainsboro;}\r\n"
           u"     tr.Footer {background-color: #fffab4; color: Maroon; font-weight: bold;}\r\n"
           u"     tr.GroupHeader {font-weight: bold; text-decoration: underline; "
           u"background-color: Khaki;}\r\n"
           u"     tr.GroupFooter {background-color: LightYellow; color: Maroon;}\r\n"
           u"     .ChartBar {background-color: #7bb273;}\r\n"
           u"     .SubTable {font-family: Arial; font-size: 7pt;}\r\n"
           u"     .Column1 {}\r\n"
           u"     .Column2 {}\r\n"
           u"     .Column3 {}\r\n"
           u"</style>\r\n"_s;
}

QString CreateChartHtmlPage(const ReportDefinition& report, const ReportTable& table) {
    // The report's styles go in unescaped and after the print style, so at equal specificity their
    // rules win. The head declares windows-1251, and whoever writes the page out has to match it.
    QString page =
        u"<html>\r\n<head>\r\n<title>%1</title>\r\n"
        u"<meta http-equiv=\"Content-Type\" content=\"text/html; charset=windows-1251\" />\r\n"
        u"%2%3</head>\r\n\r\n<body>\r\n<h1>%1</h1>\r\n"_s.arg(
            EscapeHtml(report.title), PrintStyle(table),
            report.styles.isEmpty() ? GetHtmlStyle() : report.styles);
    page += GetFiltersHtml(report);
    // Built once, because the same text can go both before and after the table.
    const QString charts = GetRecordChartsHtml(table);
    if (report.chartAtFirst)
        page += charts;
    page += GetTableDataHtml(table, {.groupCount = report.groupCount, .groupTables = true});
    page += GetRecordCountHtml(table);
    if (report.chartAtEnd)
        page += charts;
    if (report.chartBySubtotals)
        page += GetSubtotalChartsHtml(table);
    page += u"</body>\r\n</html>";
    return page;
}

QString GetFiltersHtml(const ReportDefinition& report) {
    // A report that doesn't print its filters gets an empty list, so the check below covers both
    // cases.
    const std::vector<FilterRow> applied =
        report.printFilters ? AppliedFilters(report) : std::vector<FilterRow>();
    if (applied.empty())
        return {};
    QString html =
        u"<p>\r\n<table border=0 cellspacing=1 cellpadding=0 style=\"font-size: 8pt;\">\r\n"
        u"<tr><td colspan=3><b>&nbsp;Фильтры:</b></td></tr>\r\n"_s;
    // The operator is escaped like the texts, since a "<" would otherwise be read as the start of
    // a tag.
    for (const FilterRow& row : applied)
        html +=
            u"<tr><td>&nbsp;%1&nbsp;</td><td align=center>&nbsp;%2&nbsp;</td>"
            u"<td>&nbsp;%3&nbsp;</td></tr>\r\n"_s.arg(EscapeHtml(row.field), EscapeHtml(row.op),
                                                      EscapeHtml(row.value));
    return html + u"</table>\r\n\r\n</p>\r\n"_s;
}

// Counts the records, not the groups. The time is that of this call, not of the moment when the
// rows were read.
QString GetRecordCountHtml(const ReportTable& table) {
    return u"<font size=\"1\">Всего записей: %1&nbsp;&nbsp;&nbsp; Время: %2</font>\r\n"_s.arg(
        QString::number(table.rows.RowCount()), Values::Now().toString(u"dd.MM.yyyy HH:mm"));
}
