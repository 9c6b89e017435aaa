// Exports 100,000 invented patients with ten columns to a workbook, reading them included.
//
//     build/release/bin/bench-workbook [ROWS]

#include "data/dbfile.h"
#include "db/cdb.h"
#include "office/excel/tabletoexcel.h"
#include "widetable.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QTemporaryDir>

#include <cstdio>
#include <ctime>
#include <sys/resource.h>

using namespace Qt::StringLiterals;

namespace {

constexpr double allowedSeconds = 2;
constexpr long allowedMegabytes = 200;

}  // namespace

// The try around the whole body turns an exception into exit code 2, apart from the 1 for a failed
// export or a missed limit.
int main(int argc, char** argv) try {
    // Has to come before the application is made, since Qt picks its platform plugin then;
    // offscreen needs no display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"practice.mdb"_s);
    CDb& db = CDb::Instance();
    DbFile::Create(path);
    db.Con().Open(path);
    db.SetNoUser();
    MakeWideTable(db.Con(), argc > 1 ? std::atoi(argv[1]) : 100'000);

    // The clock starts once the table is filled, so only the reading and the export count.
    const std::clock_t start = std::clock();
    const RowSource rows = RowSource::ForTable(u"tblMain"_s);
    ExcelExport options{.file = OutputFile::Own(folder.filePath(u"patients.xlsx"_s))};
    for (const SourceColumn& column : rows.Columns())
        options.fieldCaptions += column.caption;
    const bool saved = ExportTableToExcel(rows, options);
    const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;

    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // On Linux ru_maxrss is in kilobytes. It is the peak of the whole process, the filling of the
    // table included.
    const long megabytes = usage.ru_maxrss / 1024;
    std::printf("%lld rows: %.2f processor seconds, %ld MB of memory, a file of %lld KB\n",
                rows.RowCount(), seconds, megabytes, QFileInfo(options.file.Path()).size() / 1024);
    return saved && seconds <= allowedSeconds && megabytes <= allowedMegabytes ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
