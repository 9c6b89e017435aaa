/*
 * Tests the CSV and chart windows that a grid opens by key. The fixture registers these windows,
 * opens one for the main grid and then works with the window loaded last, so helpers that look up
 * controls or chart data need an open window. Results are read from the written files, the
 * collected messages and the chart's data.
 */
#include "export/windows/exportwindows.h"

#include "db/upkeep/folders.h"
#include "export/exportpractice.h"
#include "export/windows/frmchart.h"
#include "ui/controls/listbox.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"

#include <QAbstractButton>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

struct ExportDialogs : ExportPractice {
    ExportDialogs() { InstallGridWindows(ExportWindows()); }
    ~ExportDialogs() override {
        // The windows go first, while the grid and the data folder they were opened with still
        // exist; the registration is then emptied so that later tests start without it.
        UnloadFormsExcept({});
        InstallGridWindows({});
    }

    void Show(const QString& key) { OpenGridWindow(key, {grid, grid.MainGrid()}); }
    template <class Control = QAbstractButton>
    static Control& Part(const char* name) {
        return *LoadedWindows().last()->findChild<Control*>(QLatin1String(name));
    }
    /// A check box is as wide as the window, and only its left end takes clicks.
    static void Click(const char* name) { user.Click({Part(name), {8, Part(name).height() / 2}}); }
    static const ChartData& Chart() {
        // The cast gives null for another kind of window, so the chart has to be the window loaded
        // last.
        return qobject_cast<frmChart*>(LoadedWindows().last())->Chart();
    }

    DataFolderForTests dataFolder{folder.path()};
};

TEST_F(ExportDialogs, CsvHasTheUsersColumnsAndThoseThatARuleHides) {
    Set(u"tblMain.ConditionalVisibility"_s, u"City|=|Ржев|ID Name City Paid"_s);
    // The formula yields a name with a colon, which the file name below shows replaced: "Вера:1"
    // becomes "Вера_1.csv".
    SaveRegSetting(u"1.tblMain.ExportToCsv.FileFormula"_s, u"[Name] & ':1'"_s);
    Open(u"tblMain"_s);
    grid.MainGrid().FindColumn(u"Paid"_s)->SetVisible(false);
    ASSERT_FALSE(grid.MainGrid().FindColumn(u"Born"_s)->Visible());
    Show(u"ExportToCsv"_s);
    EXPECT_FALSE(Part("chkFieldsFooters").isEnabled());
    Click("chkOpenAfter");
    Click("cmdOK");
    EXPECT_TRUE(LoadedWindows().isEmpty());
    const QStringList lines = ReadTextFile(GetDocumentsFolder() + u"Вера_1.csv"_s).split(u"\r\n"_s);
    EXPECT_EQ(lines.value(2), u"1;;Вера;Ржев"_s);

    Show(u"ExportToCsv"_s);
    EXPECT_FALSE(Part("chkOpenAfter").isChecked());
}

TEST_F(ExportDialogs, APrintedChartGivesNoConfidentialNames) {
    const auto names = [] { return ReadChartNames(RowSource::ForTable(u"tblMain"_s)).join(u' '); };
    EXPECT_EQ(names(), u"Вера Анна Борис");
    Set(u"tblMain.Name.Confidential"_s, u"1"_s);
    // With Name confidential, the chart falls back on the City values.
    EXPECT_EQ(names(), u"Ржев Старица Ржев");
}

TEST_F(ExportDialogs, ARefusedCsvFileLeavesTheDialogOpen) {
    Open(u"tblVisits"_s);
    told.answer = false;
    Show(u"ExportToCsv"_s);
    EXPECT_EQ(Part<QLineEdit>("txtFile").text(), GetDocumentsFolder() + u"Визиты.csv"_s);
    // All six names must leave the dialog open, but only five of them give a message box. The
    // first has no folder part, which is why its message quotes an empty folder.
    for (const QString& file : {u"a.csv"_s, folder.filePath(u"a/b/c.csv"_s), folder.path(),
                                u"/proc/a.csv"_s, path, QString()}) {
        Part<QLineEdit>("txtFile").setText(file);
        Click("cmdOK");
        ASSERT_TRUE(IsFormLoaded(u"frmExportToCsv"_s, true)) << file.toStdString();
    }
    EXPECT_EQ(told.boxes.size(), 5);
    EXPECT_EQ(told.boxes[0], u"Папка, в которой нужно создать файл \"\", не существует!"_s);
    EXPECT_EQ(told.questions, QStringList()) << "the open database is not offered";
}

TEST_F(ExportDialogs, AChartRemembersItsChoicesAndFollowsTheRecords) {
    db.Con().Execute(u"UPDATE tblVisits SET Price = Null WHERE ID = 3"_s);
    Open(u"tblVisits"_s);
    Show(u"Chart"_s);
    EXPECT_EQ(Chart().title, u"Визиты"_s);
    EXPECT_EQ(Chart().series.at(0).values, (std::vector<double>{30, 10.5, 0.0}));
    // Ticking the first field puts a series ahead of the price, which therefore moves from series
    // 0 to series 1 below.
    Part<ListBox>("lstFields").SetTicked(0, true);
    Click("chkRowLabels");
    Click("chk3D");
    Click("cmdClose");

    Show(u"Chart"_s);
    EXPECT_TRUE(Chart().deep);
    EXPECT_EQ(Chart().labels, (QStringList{u"30"_s, u"10,5"_s, {}}));
    EXPECT_EQ(Chart().series.at(1).name, u"Цена"_s);

    // Another window takes the focus while a record is deleted and the grid closes. Back in front,
    // the chart must show 2 of the 3 records without help from the grid.
    AppWindow* other = new AppWindow;
    other->Open();
    user.Click(*other);
    db.Con().Execute(u"DELETE FROM tblVisits WHERE ID = 1"_s);
    grid.CloseGrid();
    other->Unload();
    LoadedWindows().last()->Open();
    user.Click(Part<QWidget>("chrChart"));
    EXPECT_EQ(Chart().RecordCount(), 2);
}

TEST_F(ExportDialogs, AChartOffersOnlyNumbersThatTheUserMaySee) {
    db.SetUser({.id = 7, .role = u"Врач"_s});
    db.SetPermissions(
        PermissionRules::FromText(u"tblVisits|Price|NO"_s, u"tblVisits|MainID|=|2|NO"_s));
    const RowSource visits = RowSource::ForTable(u"tblVisits"_s);
    EXPECT_EQ(ChartableColumns(visits).size(), 2);
    EXPECT_EQ(GetGridNumericColumns(visits, false), u"MainID"_s);
    // The rule on MainID removes visit 3, so the first column holds only the numbers 1 and 2.
    EXPECT_EQ(ReadChartSeries(visits, visits.Columns()[0]).values, (std::vector<double>{1.0, 2.0}));

    db.Con().Execute(u"UPDATE tblMain SET Paid = True WHERE ID = 2"_s);
    const RowSource patients = RowSource::ForTable(u"tblMain"_s);
    // A yes/no field can be charted too, with True as 1 and False as 0.
    EXPECT_EQ(ReadChartSeries(patients, ChartableColumns(patients).back()).values,
              (std::vector<double>{0.0, 1.0, 0.0}));
}

}  // namespace
