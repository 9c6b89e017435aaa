/*
 * Builds the XML of a chart part by filling text templates from the inside out: cells become
 * cached points, points become series, and series and axes become the plot area, which ChartPart
 * wraps together with title, depth view and legend. The kind of chart selects one row of a table,
 * and that row decides which element, settings and extras are written. Titles, series names, cell
 * texts and references pass through Escaped before they enter a template. Nothing is kept between
 * calls, and the worksheet is only read.
 */
#include "formats/workbook/sheetchart.h"

#include "formats/workbook/sheetformulas.h"
#include "formats/workbook/sheetxml.h"
#include "formats/workbook/worksheet.h"

using namespace Qt::StringLiterals;

namespace {

using Kind = SheetChart::Kind;

// Series take these in turn by their index modulo the length of the array, so with ten colours the
// eleventh series (10 % 10 = 0) gets the first one again.
constexpr QStringView SeriesColors[] = {u"4472C4", u"ED7D31", u"70AD47", u"FFC000", u"7030A0",
                                        u"5B9BD5", u"C00000", u"7F7F7F", u"00A39B", u"9E480E"};

struct Form {
    QStringView element;
    QStringView settings;
    // Asks for a third axis and for the view3D element.
    bool hasDepth;
    // Lines get no markers and no smoothing.
    bool isLine;
    // Areas start right at the value axis and have no invertIfNegative.
    bool isArea;
};

// The integer value of the kind is the index into the table, so a new kind needs its row at the
// same position. Columns3D, for example, has the value 4 and selects bar3DChart. Bars and Columns
// share one element and differ only in barDir.
Form FormOf(Kind kind) {
    constexpr QStringView bars = uR"(<barDir val="bar"/><grouping val="clustered"/>)";
    constexpr QStringView columns = uR"(<barDir val="col"/><grouping val="clustered"/>)";
    constexpr QStringView columns3D = uR"(<barDir val="col"/><grouping val="standard"/>)";
    constexpr QStringView standard = uR"(<grouping val="standard"/>)";
    // In the order of the kinds.
    constexpr Form forms[] = {{u"barChart", bars, false, false, false},
                              {u"barChart", columns, false, false, false},
                              {u"lineChart", standard, false, true, false},
                              {u"areaChart", standard, false, false, true},
                              {u"bar3DChart", columns3D, true, false, false},
                              {u"line3DChart", standard, true, true, false},
                              {u"area3DChart", standard, true, false, true}};
    return forms[int(kind)];
}

QString Escaped(const QString& text) {
    return QString::fromUtf8(Xml::Escaped(text));
}

/// Returns the reference to the cells, and their values for readers that calculate nothing.
QString Cells(const Worksheet& data, const CellRange& range, bool asNumbers) {
    QString points;
    // Only the row advances, so the column of the first cell is the one that is read.
    for (CellAddress cell = range.first; cell.row <= range.last.row; ++cell.row) {
        const std::optional<double> number = data.Number(cell);
        // A cell without a number leaves a gap instead of a zero. For rows 2 to 5 with a text in
        // row 3, the points 0, 2 and 3 are written, while ptCount remains 4.
        if (asNumbers && !number)
            continue;
        const QString value = asNumbers ? QString::number(*number, 'g', 15) : data.Text(cell);
        points += uR"(<pt idx="%1"><v>%2</v></pt>)"_s.arg(
            QString::number(cell.row - range.first.row), Escaped(value));
    }
    // The first placeholder occurs four times, so the same template yields numRef with numCache or
    // strRef with strCache.
    return uR"(<%1Ref><f>%2</f><%1Cache><ptCount val="%3"/>%4</%1Cache></%1Ref>)"_s.arg(
        asNumbers ? u"num"_s : u"str"_s, Escaped(AbsoluteReference(data.Name(), range)),
        QString::number(range.last.row - range.first.row + 1), points);
}

QString Series(const SheetChart& chart, const Worksheet& data) {
    const Form form = FormOf(chart.kind);
    // All series share the same categories, so their cells are read once, before the loop.
    const QString categories = Cells(data, chart.categories, false);
    QString xml;
    for (size_t i = 0; i < chart.series.size(); ++i) {
        // LibreOffice draws nothing for a series without a fill of its own.
        QString look = uR"(<a:solidFill><a:srgbClr val="%1"/></a:solidFill>)"_s.arg(
            SeriesColors[i % std::size(SeriesColors)]);
        // The argument is built from the fill alone, before anything is appended, so the stroke
        // gets the same colour as the fill. Its width of 19050 EMU is 1.5 points.
        if (chart.kind == Kind::Lines)
            look += uR"(<a:ln w="19050">%1</a:ln>)"_s.arg(look);
        const QString marks = form.isLine   ? uR"(<marker><symbol val="none"/></marker>)"_s
                              : form.isArea ? QString()
                                            : uR"(<invertIfNegative val="0"/>)"_s;
        // The schema fixes the order of these elements, which is why the marks stand before the
        // categories and smooth comes last.
        xml +=
            uR"(<ser><idx val="%1"/><order val="%1"/><tx><v>%2</v></tx><spPr>%3</spPr>%4)"
            u"<cat>%5</cat><val>%6</val>%7</ser>"_s.arg(
                QString::number(i), Escaped(chart.series[i].name), look, marks, categories,
                Cells(data, chart.series[i].values, true),
                form.isLine ? uR"(<smooth val="0"/>)"_s : QString());
    }
    return xml;
}

// The id has to agree with an axId inside the chart element and with the crossAx of the axis that
// crosses this one.
QString Axis(QStringView element, int id, QStringView side, const QString& rest) {
    return uR"(<%1><axId val="%2"/><scaling><orientation val="minMax"/></scaling>)"
           uR"(<delete val="0"/><axPos val="%3"/>%4</%1>)"_s.arg(element, QString::number(id), side,
                                                                 rest);
}

QString PlotArea(const SheetChart& chart, const Worksheet& data) {
    const Form form = FormOf(chart.kind);
    // Lying bars swap the sides: categories go to the left and values to the bottom.
    const bool lying = chart.kind == Kind::Bars;
    // Without a theme in the file, LibreOffice leaves out lines that have no colour of their own.
    const QString greyLine =
        uR"(<spPr><a:ln w="6350"><a:solidFill><a:srgbClr val="BFBFBF"/>)"
        u"</a:solidFill></a:ln></spPr>"_s;
    // A call of arg with one argument fills only the lowest placeholder. The grey line goes in
    // here, and %2 survives until each axis fills in the id of the axis that it crosses.
    const QString labels =
        uR"(<majorTickMark val="out"/><minorTickMark val="none"/>)"
        uR"(<tickLblPos val="low"/>%1<crossAx val="%2"/><crosses val="autoZero"/>)"_s.arg(greyLine);
    QString ids = uR"(<axId val="1"/><axId val="2"/>)"_s;
    // Axis 1 crosses axis 2 and the other way round. With midCat the areas reach the value axis,
    // while "between" leaves half a category free beside it for bars and lines.
    QString axes =
        Axis(u"catAx", 1, lying ? u"l" : u"b", labels.arg(2)) +
        Axis(u"valAx", 2, lying ? u"b" : u"l",
             u"<majorGridlines>%1</majorGridlines>"_s.arg(greyLine) + labels.arg(1) +
                 uR"(<crossBetween val="%1"/>)"_s.arg(form.isArea ? u"midCat"_s : u"between"_s));
    // The third axis must be both listed by id in the chart element and described beside it, so
    // the two texts grow together.
    if (form.hasDepth) {
        ids += uR"(<axId val="3"/>)"_s;
        axes += Axis(u"serAx", 3, u"b", labels.arg(2));
    }
    return uR"(<plotArea><layout/><%1>%2<varyColors val="0"/>%3%4</%1>%5</plotArea>)"_s.arg(
        form.element, form.settings, Series(chart, data), ids, axes);
}

QString Title(const SheetChart& chart) {
    // The absence of a title has to be stated, since Excel may otherwise show the name of a single
    // series as the title.
    if (chart.title.isEmpty())
        return uR"(<autoTitleDeleted val="1"/>)"_s;
    // Sizes are in hundredths of a point, so 1000 means 10 points and 720 means 7.2.
    return uR"(<title><tx><rich><a:bodyPr/><a:p><a:r><a:rPr lang="ru-RU" sz="%1" b="1"/>)"
           uR"(<a:t>%2</a:t></a:r></a:p></rich></tx><overlay val="0"/></title>)"
           uR"(<autoTitleDeleted val="0"/>)"_s.arg(chart.largeTitle ? u"1000"_s : u"720"_s,
                                                   Escaped(chart.title));
}

}  // namespace

QByteArray ChartPart(const SheetChart& chart, const Worksheet& data) {
    const QString view = uR"(<view3D><rotX val="15"/><rotY val="20"/><rAngAx val="1"/></view3D>)"_s;
    const QString legend = uR"(<legend><legendPos val="r"/><overlay val="0"/></legend>)"_s;
    // The chart namespace is the default one here, and the pieces built above rely on it by using
    // no prefix; they also rely on the prefix `a`. The text properties at the end set 6 points for
    // texts without a size of their own.
    return SheetXml::AsPart(
        uR"(<chartSpace xmlns="http://schemas.openxmlformats.org/drawingml/2006/chart" )"
        uR"(xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">)"
        uR"(<roundedCorners val="0"/><chart>%1%2%3%4<plotVisOnly val="1"/></chart>)"
        uR"(<txPr><a:bodyPr/><a:p><a:pPr><a:defRPr sz="600"/></a:pPr></a:p></txPr></chartSpace>)"_s
            .arg(Title(chart), FormOf(chart.kind).hasDepth ? view : QString(),
                 PlotArea(chart, data), chart.legend ? legend : QString()));
}
