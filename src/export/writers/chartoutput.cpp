#include "export/writers/chartoutput.h"

#include "export/writers/chartpainter.h"
#include "formats/workbook/workbook.h"
#include "ui/boxes/printdialog.h"

#include <QPainter>
#include <QPrinter>

#include <algorithm>

namespace {

constexpr double TwipsPerInch = 1440;
/// The chart's place on the page, in twips.
constexpr QRectF PrintedPlace(0, 800, 11200, 8000);
/// It is painted as in a window of this size, so that its texts come out at about 9 points.
constexpr QRectF PaintedPlace(0, 0, 770, 550);

bool PrintOnce(const ChartData& chart, QPrinter& printer) {
    QPainter painter;
    if (!painter.begin(&printer))
        return false;
    const double dotsPerTwip = printer.resolution() / TwipsPerInch;
    const double top = PrintedPlace.top() * dotsPerTwip;
    // Smaller paper gets a smaller chart, not a part of it.
    const double scale = std::min({PrintedPlace.width() * dotsPerTwip / PaintedPlace.width(),
                                   printer.width() / PaintedPlace.width(),
                                   (printer.height() - top) / PaintedPlace.height()});
    painter.translate(0, top);
    painter.scale(scale, scale);
    PaintChart(painter, PaintedPlace, chart);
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
    const int copies = printer.outputFileName().isEmpty() ? printer.copyCount() : 1;
    printer.setCopyCount(1);
    for (int copy = 0; copy < copies; ++copy) {
        if (!PrintOnce(chart, printer))
            return false;
    }
    return true;
}

void SaveChartWorkbook(const ChartData& chart, const OutputFile& file) {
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
