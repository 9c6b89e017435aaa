/*
 * Sends a chart to a printer or into a workbook. Printing hands it to PaintChart once for each
 * copy, in units scaled to the printer's resolution, and gives up at the first failure. Saving
 * fills a column of the active sheet for each series and then points a chart sheet at those cells,
 * so the rows written and the ranges named must agree.
 */
#include "export/writers/chartoutput.h"

#include "export/writers/chartpainter.h"
#include "formats/workbook/workbook.h"
#include "ui/boxes/printdialog.h"

#include <QPainter>
#include <QPrinter>

#include <algorithm>

namespace {

/// With as many units to the inch, the texts of a chart come out at about 9 points.
constexpr double UnitsPerInch = 96;
/// On upright paper the chart stays as wide as it is on a screen.
constexpr double HighestShare = 0.75;

bool PrintOnce(const ChartData& chart, QPrinter& printer) {
    QPainter painter;
    if (!painter.begin(&printer))
        return false;
    // At 600 dots to the inch the scale is 6.25, so a page 4800 dots wide measures 768 units.
    const double scale = printer.resolution() / UnitsPerInch;
    painter.scale(scale, scale);
    const double width = printer.width() / scale;
    PaintChart(painter, {0, 0, width, std::min(printer.height() / scale, width * HighestShare)},
               chart);
    // The painter has to end first, since the job is not complete before that.
    return painter.end() && TookPages(printer);
}

SheetChart::Kind GetExcelChartType(const ChartData& chart) {
    using Kind = SheetChart::Kind;
    switch (chart.kind) {
        case ChartData::Kind::Bars:
            return chart.deep ? Kind::Columns3D : Kind::Columns;
        case ChartData::Kind::Lines:
            return chart.deep ? Kind::Lines3D : Kind::Lines;
        case ChartData::Kind::Areas:
            return chart.deep ? Kind::Areas3D : Kind::Areas;
        default:
            return Kind::Columns;
    }
}

}  // namespace

bool PrintChart(const ChartData& chart, QPrinter& printer) {
    // Each copy is a new job and would overwrite the same output file, so a file gets just one.
    // The printer's own count goes back to 1, or 3 jobs of 3 copies would give 9.
    const int copies = printer.outputFileName().isEmpty() ? printer.copyCount() : 1;
    printer.setCopyCount(1);
    for (int copy = 0; copy < copies; ++copy) {
        if (!PrintOnce(chart, printer))
            return false;
    }
    return true;
}

void SaveChartWorkbook(const ChartData& chart, const OutputFile& file) {
    // Row 1 holds the names of the series, so 10 records end in row 11, and value 0 stands in row
    // 2.
    const int lastRow = int(chart.RecordCount()) + 1;
    Worksheet::CheckFits({lastRow, 1});
    Workbook book;
    Worksheet& sheet = book.ActiveSheet();
    SheetChart sheetChart{.kind = GetExcelChartType(chart),
                          .categories = {{2, 1}, {lastRow, 1}},
                          .title = chart.title,
                          .largeTitle = true,
                          .legend = chart.legend};
    int column = 0;
    for (const ChartData::Series& series : chart.series) {
        sheet.SetValue({1, ++column}, {series.name});
        for (int row = 2; row <= lastRow; ++row)
            sheet.SetValue({row, column}, {series.values[row - 2]});
        sheet.FitColumn(column);
        sheetChart.series.push_back({series.name, {{2, column}, {lastRow, column}}});
    }
    book.AddChartSheet(sheetChart, sheet);
    book.Save(file);
}
