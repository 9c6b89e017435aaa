// Runs a grouped report on 10,000 and on 50,000 invented visits, five to a group. Five times the
// rows must take about five times as long.
//
//     build/release/bin/bench-reports

#include "data/dbfile.h"
#include "db/cdb.h"
#include "reports/model/reportfieldlist.h"
#include "reports/writers/reportrun.h"

#include <QGuiApplication>
#include <QTemporaryDir>

#include <cstdio>
#include <ctime>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

constexpr int fewRows = 10'000;
constexpr int manyRows = 50'000;
// The rows grow fivefold, so 8 leaves room above the expected 5, while quadratic work would come
// near 25 and miss it.
constexpr double allowedRatio = 8;

void MakeVisits(Connection& connection) {
    // One transaction for all the inserts spares a commit for each of the 50,000 rows.
    Transaction transaction(connection);
    connection.Execute(
        u"CREATE TABLE tblSettings (SettingName TEXT(255) NOT NULL, SettingValue LONGTEXT)"_s);
    connection.Execute(
        u"CREATE TABLE tblVisits (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        u"Patient TEXT(50), Seen DATETIME, Service TEXT(100), Price CURRENCY)"_s);
    for (int i = 0; i < manyRows; ++i) {
        // Whole division makes the groups: i from 0 to 4 gives patient 0, 5 to 9 patient 1, and so
        // on up to 9,999. The ".5" after the second placeholder belongs to the price, so i = 0
        // costs 500.5.
        connection.Execute(
            u"INSERT INTO tblVisits (Patient, Seen, Service, Price) VALUES "
            u"('Иванова %1', #2024-05-06#, 'Прием терапевта', %2.5)"_s.arg(i / 5)
                .arg(500 + i % 3000));
    }
    transaction.Commit();
}

double SecondsFor(int rows, ReportDefinition::Output output) {
    ReportDefinition report{.title = u"Выручка"_s, .output = output, .view = u"tblVisits"_s};
    FillFieldLists(report, ReportFieldList::For(report));
    report.group = u"Patient"_s;
    report.groupCount = true;
    report.subtotals.Check({u"Price"_s});
    report.grandTotals.Check({u"Price"_s});
    // One table serves both sizes. The IDs count up from 1 in the order of the inserts, so ID <=
    // 10000 keeps the first 2,000 patients with all five visits of each.
    report.filters = {{.field = u"ID"_s, .op = u"<="_s, .value = QString::number(rows)}};

    // This is processor time, so waiting for the disk does not blur the ratio.
    const std::clock_t start = std::clock();
    if (!RunReport(report))
        throw std::runtime_error("The report failed.");
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

}  // namespace

int main(int argc, char** argv) try {
    const QTemporaryDir folder;
    // The variables are set before QGuiApplication is made, because its constructor picks the
    // platform plugin. The first two point lookups of the home and configuration folders at the
    // temporary one, and "offscreen" needs no display.
    qputenv("HOME", folder.path().toUtf8());
    qputenv("XDG_CONFIG_HOME", folder.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QString path = folder.filePath(u"practice.mdb"_s);
    CDb& db = CDb::Instance();
    DbFile::Create(path);
    db.Con().Open(path);
    db.SetNoUser();
    MakeVisits(db.Con());

    bool isLinear = true;
    for (const auto output : {ReportDefinition::Output::Html, ReportDefinition::Output::Excel}) {
        const double few = SecondsFor(fewRows, output);
        const double many = SecondsFor(manyRows, output);
        std::printf("%s: %.2f processor seconds for %d rows, %.2f for %d\n",
                    output == ReportDefinition::Output::Html ? "page" : "workbook", few, fewRows,
                    many, manyRows);
        // &= lets the second format be measured and printed even when the first is too slow.
        isLinear &= many <= few * allowedRatio;
    }
    return isLinear ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
