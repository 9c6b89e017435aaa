/*
 * Runs the reports stored in a fresh demo database and checks that each keeps its text when loaded
 * and written back, reports no error and finds records.
 */
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/settings/reportsettings.h"
#include "demo/demodatabase.h"
#include "reports/model/reportstorage.h"
#include "reports/writers/reportrun.h"
#include "util/files/operations.h"
#include "util/files/paths.h"

using namespace Qt::StringLiterals;

using DemoReports = Practice;

TEST_F(DemoReports, FitTheirSourcesAndFindRecords) {
    const DataFolderForTests dataFolder(folder.path());
    db.Con().Close();
    MakeDemoDatabase(folder.filePath(u"Demo.mdb"_s));
    db.Con().Open(folder.filePath(u"Demo.mdb"_s));
    db.SetNoUser();

    MessageLog told;
    ASSERT_EQ(GetStoredReports().size(), 3U);
    for (const StoredReport& stored : GetStoredReports()) {
        const QString text = Stored(stored.setting);
        const ReportDefinition report = LoadReport(stored.setting);
        EXPECT_EQ(report.ToText(), text);
        EXPECT_TRUE(RunReport(report));
        // The name of the output is the same for each report, so it is read before the next run.
        // Ten records give ": 10", which doesn't match ": 0".
        EXPECT_FALSE(
            ReadTextFile(folder.filePath(u"temp_report.htm"_s)).contains(u"Всего записей: 0"));
    }
    EXPECT_EQ(told.boxes + told.errors, QStringList());
}
