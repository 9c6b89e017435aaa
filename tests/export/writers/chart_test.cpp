/*
 * Checks chart drawing by examining pixels, and chart output by reading back a workbook and a
 * printed PDF. Axis ticks are compared as text; the drawing tests paint into an image and measure
 * where the first series lies. Extreme data, tiny sizes and folders that do not exist cover the
 * edges.
 */
#include "export/writers/chartaxis.h"
#include "export/writers/chartoutput.h"
#include "export/writers/chartpainter.h"
#include "formats/workbook/openpyxl.h"
#include "util/files/fileerror.h"
#include "util/values_print.h"

#include <QFileInfo>
#include <QImage>
#include <QPainter>
#include <QPrinter>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

using Kind = ChartData::Kind;

QImage Painted(const ChartData& chart, QSize size = {600, 400}) {
    // A new QImage has undefined pixels, so PaintChart must paint the background itself; the white
    // corner checked further down depends on that.
    QImage image(size, QImage::Format_RGB32);
    QPainter painter(&image);
    PaintChart(painter, image.rect(), chart);
    return image;
}

/// Returns the smallest rectangle around the pixels of the first series.
QRect GreenPart(const QImage& image) {
    // Starts as a null rectangle, which uniting ignores. Without a pure green pixel it stays null,
    // with height 0.
    QRect part;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (image.pixel(x, y) == qRgb(0, 255, 0))
                part |= QRect(x, y, 1, 1);
        }
    }
    return part;
}

TEST(Charts, AxesHaveRoundStepsAndZero) {
    // The step is a round number and the range is widened to whole steps that include zero: 12 to
    // 87 gives steps of 20 from 0 to 100, and -1 to 2600 gives steps of 1000 from -1000 to 3000.
    // An empty range still gets two ticks.
    const std::tuple<double, double, QString> cases[] = {
        {12, 87, u"0|20|40|60|80|100"_s},
        {-30, -5, u"-30|-20|-10|0"_s},
        {-1, 2600, u"-1 000|0|1 000|2 000|3 000"_s},
        {0.1, 0.3, u"0,0|0,1|0,2|0,3"_s},
        {0, 0, u"0|1"_s}};
    for (const auto& [least, greatest, expected] : cases) {
        const ChartAxis axis(least, greatest, 5);
        QStringList ticks;
        for (int i = 0; i < axis.TickCount(); ++i)
            ticks += axis.TickText(i).simplified();
        EXPECT_EQ(ticks.join(u'|'), expected);
    }
}

TEST(Charts, OnePeakAndOneDipAmongManyRecordsAreSeen) {
    // At 600 pixels wide, more than 160 records share each pixel column, so drawing only a sample
    // of them could lose the single 100 or the single -100. The height check needs both, as they
    // lie at opposite ends of the axis.
    ChartData chart{.series = {{u"Цена"_s, std::vector<double>(100'000, 1)}}, .legend = false};
    chart.series[0].values[0] = 100;
    chart.series[0].values[99'999] = -100;
    for (const Kind kind : {Kind::Bars, Kind::Lines, Kind::Areas, Kind::Steps}) {
        for (const bool deep : {false, true}) {
            chart.kind = kind;
            chart.deep = deep;
            EXPECT_GT(GreenPart(Painted(chart)).height(), 300) << int(kind) << deep;
        }
    }
}

TEST(Charts, NamesStandBelowTheBarsOnPaper) {
    ChartData chart{.series = {{u"Возраст"_s, std::vector<double>(280, 50)}}, .legend = false};
    // Without names the bars end at the axis, so this bottom edge is the reference for how far
    // names push them up.
    const int axis = GreenPart(Painted(chart)).bottom();
    chart.names = QStringList(280, u"Абрамова Вера Геннадьевна"_s);
    const QImage named = Painted(chart);
    const int raised = GreenPart(named).bottom();
    EXPECT_LT(raised, axis - 100);
    // A name in every column of 12 pixels.
    for (int x = 60; x < 560; x += 12) {
        int inked = 0;
        // Starts 10 pixels below the bars to leave their edge out of the count. With 280 records
        // on 600 pixels each has about 2 pixels, so a strip of 12 can show only some of the names.
        for (int y = raised + 10; y < axis; ++y) {
            for (int dx = 0; dx < 12; ++dx)
                inked += qGray(named.pixel(x + dx, y)) < 100;
        }
        EXPECT_GT(inked, 50) << x;
    }
}

TEST(Charts, NothingToShowAndNoRoomDoNoHarm) {
    // Ends at Pie, so a kind with a higher number would not be tried.
    for (int kind = 0; kind <= int(Kind::Pie); ++kind) {
        for (const std::vector<double>& values : {std::vector<double>{}, {0}, {-1, 1e300}}) {
            const ChartData chart{.title = u"Визиты"_s,
                                  .series = {{u"а"_s, values}, {u"б"_s, values}},
                                  .labels = QStringList(std::ssize(values), u"1"_s),
                                  .kind = Kind(kind),
                                  .deep = true};
            for (const QSize size : {QSize(1, 1), QSize(90, 70), QSize(300, 200)})
                EXPECT_EQ(Painted(chart, size).pixel(0, 0), qRgb(255, 255, 255));
        }
    }
}

TEST(Charts, GoToAWorkbookAndToThePrinter) {
    const QTemporaryDir folder;
    // The leading equals sign would make a formula of the heading; the cell type 's' below shows
    // that it stays text.
    const ChartData chart{.title = u"Визиты"_s,
                          .series = {{u"=Цена"_s, {1, 12.5, 3}}, {u"Скидка"_s, {0, -2, 4}}},
                          .kind = Kind::Lines,
                          .deep = true};
    const QString book = folder.filePath(u"chart.xlsx"_s);
    SaveChartWorkbook(chart, OutputFile::Own(book));
    // The last 9 characters of a series reference, such as $A$2:$A$4, are compared, which leaves
    // the sheet name out.
    const std::string drawn = "wb.chartsheets[0]._charts[0]";
    Openpyxl::Expect(
        book,
        {{"list(wb.worksheets[0].values)", "[('=Цена', 'Скидка'), (1, 0), (12.5, -2), (3, 4)]"},
         {"wb.worksheets[0]['A1'].data_type, " + drawn + ".tagname", "('s', 'line3DChart')"},
         {"[(s.tx.v, s.val.numRef.f[-9:]) for s in " + drawn + ".series]",
          "[('=Цена', '$A$2:$A$4'), ('Скидка', '$B$2:$B$4')]"}});
    // A missing folder is reported in two ways: the workbook writer throws, while PrintChart
    // returns false.
    EXPECT_THROW(SaveChartWorkbook(chart, OutputFile::Own(folder.filePath(u"нет/chart.xlsx"_s))),
                 FileError);

    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFileName(folder.filePath(u"chart.pdf"_s));
    EXPECT_TRUE(PrintChart(chart, printer));
    EXPECT_GT(QFileInfo(printer.outputFileName()).size(), 3000);
    printer.setOutputFileName(folder.filePath(u"нет/chart.pdf"_s));
    EXPECT_FALSE(PrintChart(chart, printer));
}

}  // namespace
