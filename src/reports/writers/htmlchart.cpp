/*
 * Draws bar charts as HTML tables, one chart for each charted column. The two public functions
 * turn a report table into pairs of label and value, from its records or from its groups.
 * GetChartHtml then writes the heading row and a row for each pair, scaled to the largest value in
 * that chart, so bar lengths can't be compared between charts.
 */
#include "reports/writers/htmlchart.h"

#include "reports/writers/htmltext.h"
#include "util/values/number.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The longest bar spans this many columns. One more holds its value.
constexpr int BarColumns = 100;

struct HtmlBar {
    QString label;
    double value;
};

QString CaptionCell(const QString& caption) {
    return uR"(<td align="right" nowrap style="color: black; font-weight: bold;">%1</td>)"_s.arg(
        EscapeHtml(caption));
}

// The bar and value cells together span BarColumns + 1 columns. With a largest value of 120, a
// value of 30 gets a bar of 25 columns and a value cell of 76; the value 120 gets 100 and 1. Zero
// and negative values get no bar, which also keeps a largest value of 0 from being a divisor.
QString BarRow(const HtmlBar& bar, double largest, const SourceColumn& values) {
    const int width = bar.value > 0 ? int(Values::Round(bar.value / largest * BarColumns)) : 0;
    // A browser would draw a span of 0 as 1, so a bar without width has no cell.
    const QString barCell =
        width > 0 ? u"<td colspan=%1 class=ChartBar>&nbsp;</td>"_s.arg(width) : QString();
    // The arguments are strings passed in one call, so they are filled in one pass, and a "%4"
    // inside a label stays plain text.
    return u"<tr><td nowrap>%1</td>%2<td colspan=%3 align=right nowrap>%4</td></tr>\r\n"_s.arg(
        EscapeHtml(bar.label), barCell, QString::number(BarColumns + 1 - width),
        EscapeHtml(values.Text(bar.value)));
}

QString GetChartHtml(const QString& title, const QString& labelCaption, const SourceColumn& values,
                     const std::vector<HtmlBar>& bars) {
    QString html = u"<p>\r\n<h5>%1 (%2)</h5>\r\n"_s.arg(title, EscapeHtml(values.caption));
    html +=
        u"<table border=0 cellspacing=1 cellpadding=1 style=\"width: 60%; font-size: 8px; "
        u"border: 2px Solid Thin;\">\r\n"
        u"<colgroup>\r\n     <col align=right width=1% />\r\n</colgroup>\r\n";
    // The white dots give the columns of the bars equal widths.
    html += u"<tr style=\"color: white;\">"_s + CaptionCell(labelCaption) +
            u"<td>.</td>"_s.repeated(BarColumns) + CaptionCell(values.caption) + u"</tr>\r\n"_s;
    // The largest element of an empty range is undefined, so a chart without bars takes 0.
    const double largest = bars.empty() ? 0 : std::ranges::max(bars, {}, &HtmlBar::value).value;
    for (const HtmlBar& bar : bars)
        html += BarRow(bar, largest, values);
    return html + u"</table>\r\n\r\n</p>\r\n"_s;
}

}  // namespace

QString GetRecordChartsHtml(const ReportTable& table) {
    const SourceColumn* labels = table.LabelColumn();
    QString html;
    for (const SourceColumn& column : table.chartColumns) {
        std::vector<HtmlBar> bars;
        // Bars follow the table's order of rows. A value that can't be read as a number becomes 0
        // and so has no bar.
        for (const qint64 row : table.OrderedRows())
            bars.push_back({labels ? labels->Text(table.rows.Value(row, *labels)) : QString(),
                            table.rows.Value(row, column).toDouble()});
        html += GetChartHtml(u"График"_s, labels ? labels->caption : QString(), column, bars);
    }
    return html;
}

QString GetSubtotalChartsHtml(const ReportTable& table) {
    if (!table.groupColumn)
        return {};
    QString html;
    for (const SourceColumn& column : table.subtotalColumns) {
        // A column that the table gives a refusal for is left out, and the other columns still get
        // their charts.
        if (!table.RefusalOf(column).isEmpty())
            continue;
        std::vector<HtmlBar> bars;
        for (const ReportGroup& group : table.groups)
            bars.push_back({group.text, group.subtotals.value(column.field)});
        html += GetChartHtml(u"График по подитогам"_s, table.groupColumn->caption, column, bars);
    }
    return html;
}
