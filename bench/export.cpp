// Exports 100,000 invented patients with ten columns to CSV, reading them included, and paints
// two of their columns as a chart of each kind.
//
//     build/release/bin/bench-export [ROWS]

#include "data/dbfile.h"
#include "db/cdb.h"
#include "export/writers/chartpainter.h"
#include "export/writers/csv.h"
#include "widetable.h"

#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <QTemporaryDir>

#include <cstdio>
#include <ctime>

using namespace Qt::StringLiterals;

namespace {

// Both limits are absolute and don't grow with ROWS, so they suit the usual 100,000 rows.
constexpr double allowedCsvSeconds = 1;
constexpr double allowedPaintSeconds = 0.1;

// std::clock counts the processor time of the whole process. Work spread over several threads
// therefore adds up, and waiting for the disk doesn't count.
double SecondsOf(const auto& work) {
    const std::clock_t start = std::clock();
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// The labels and series are read before the clock starts, so the result is painting alone. The
// table must have the fields Debt and Weight, because the found columns are used without a check.
double SlowestPaint(const RowSource& rows) {
    ChartData chart{.labels = ReadChartLabels(rows, *rows.FindColumn(u"Debt"_s))};
    for (const QString& field : {u"Debt"_s, u"Weight"_s})
        chart.series.push_back(ReadChartSeries(rows, *rows.FindColumn(field)));
    QImage image(1366, 600, QImage::Format_RGB32);
    QPainter painter(&image);
    double slowest = 0;
    // Relies on Pie being the last kind: one added after it in the enumeration would not be
    // painted here.
    for (int kind = 0; kind <= int(ChartData::Kind::Pie); ++kind) {
        for (const bool deep : {false, true}) {
            chart.kind = ChartData::Kind(kind);
            chart.deep = deep;
            slowest =
                std::max(slowest, SecondsOf([&] { PaintChart(painter, image.rect(), chart); }));
        }
    }
    return slowest;
}

}  // namespace

int main(int argc, char** argv) try {
    // Has to come before the application object, which picks its platform when it is constructed.
    // A value set by the user is overwritten.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"practice.mdb"_s);
    CDb& db = CDb::Instance();
    DbFile::Create(path);
    db.Con().Open(path);
    db.SetNoUser();
    MakeWideTable(db.Con(), argc > 1 ? std::atoi(argv[1]) : 100'000);

    const RowSource rows = RowSource::ForTable(u"tblMain"_s);
    bool saved = false;
    const double csv = SecondsOf([&] {
        saved = ExportToCsv(rows, {.file = OutputFile::Own(folder.filePath(u"patients.csv"_s))});
    });
    const double paint = SlowestPaint(rows);
    std::printf("%lld rows, in processor seconds: CSV %.2f, the slowest chart %.3f\n",
                rows.RowCount(), csv, paint);
    // A failed export also gives 1, however fast it was.
    return saved && csv <= allowedCsvSeconds && paint <= allowedPaintSeconds ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
