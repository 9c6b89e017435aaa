/*
 * Drives the report window through clicks and keys, then checks the stored setting, the written
 * page and the messages shown. Tests open a new or stored report, change it through the named
 * controls, and read the outcome with Saved() or Page(). Controls are looked up afresh in the
 * window opened last, so a window must be open whenever Part, Click or TypeSql is called. Edits in
 * a box or grid cell take effect when the focus moves on, which the next click or a typed Tab
 * brings about.
 */
#include "reports/windows/frmreport.h"

#include "db/messagelog.h"
#include "db/users/rights.h"
#include "grid/patients.h"
#include "reports/model/reportstorage.h"
#include "ui/controls/combobox.h"
#include "ui/controls/listbox.h"
#include "ui/controls/memobox.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/operations.h"
#include "util/files/paths.h"

#include <QAbstractButton>
#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

// Questions are answered with yes. The destructor closes the windows while the message log still
// exists, since members are destroyed after its body.
struct ReportDesigner : Patients {
    ReportDesigner() : Patients({}) { told.answer = true; }
    ~ReportDesigner() override { UnloadFormsExcept({}); }

    // An empty name opens a new report. Pending events are handled before the test touches the
    // window.
    static void Open(const QString& name = {}) {
        frmReport::FormOpen(nullptr, name);
        QCoreApplication::processEvents();
    }
    /// Stores the report with all its fields shown, and opens it.
    static void OpenStored(ReportDefinition report) {
        FillFieldLists(report, ReportFieldList::For(report));
        Open(SaveNewReport(report));
    }
    template <class Control = QAbstractButton>
    static Control& Part(const char* name) {
        // The result of findChild is dereferenced at once, so the name must belong to a child of
        // the given type.
        return *LoadedWindows().last()->findChild<Control*>(QLatin1String(name));
    }
    static void Click(const char* name) { user.Click({Part<QWidget>(name), {8, 10}}); }
    static void TypeSql(const QString& sql) {
        Click("txtSql");
        // Selects the old statement so that typing replaces it.
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(sql);
    }
    // Reads Report1, the name that the first stored report gets, so it suits tests that store a
    // single report.
    ReportDefinition Saved() {
        Click("cmdSave");
        return ReportDefinition::FromText(Stored(u"Report1"_s));
    }
    QString Page() const { return ReadTextFile(folder.filePath(u"temp_report.htm"_s)); }

    MessageLog told;
    // Points the data folder at the test's own folder, where Page() then finds the written page.
    DataFolderForTests dataFolder{folder.path()};
};

FilterRow Equals(const QString& field, const QString& value) {
    return {.conjunction = u"И"_s, .field = field, .op = u"="_s, .value = value};
}

TEST_F(ReportDesigner, ANewReportIsPutTogetherRunAndAdded) {
    // With a caption that has brackets of its own, the table name must be taken from the last pair
    // in the entry typed below.
    Set(u"tblMain.Caption"_s, u"Анализы (кровь)"_s);
    Set(u"tblMain.Name.MultipleCheck"_s, u"1"_s);
    Open();
    Click("cmdSave");
    EXPECT_EQ(told.boxes, QStringList{u"Необходимо задать наименование отчета!"_s});
    // No click comes first: after the message the focus is already in the title box. The second
    // Open() must return to this window and keep the typed title.
    user.Type(u"Города"_s);
    Open();
    ASSERT_EQ(LoadedWindows().size(), 1);

    Click("cboView");
    user.Type(u"Анализы (кровь) (tblMain)\t"_s);
    Part<QWidget>("cboGroup").setFocus();
    // One letter is completed to City. As the group it then leaves the list of shown fields.
    user.Type(u"C"_s);
    EXPECT_EQ(Part<ListBox>("lstFields").Text(), u"ID, Born, Name, Paid");
    Click("chkGroupCount");
    Click("cmdFiltersAdd");
    // The two Tabs pass over the operator, so Содержит in the saved row was filled in by the form.
    // No Tab follows the value; the click on cmdShow has to finish the edit.
    user.Keys(u"'Name' Tab Tab 'Анна'"_s);
    Click("cmdShow");
    EXPECT_TRUE(Page().contains(u"Старица"));
    EXPECT_FALSE(Page().contains(u"Ржев"));

    const ReportDefinition report = Saved();
    // Adding a new report closes its window; a stored one stays open after saving, which the
    // marker test relies on.
    EXPECT_TRUE(LoadedWindows().isEmpty());
    EXPECT_EQ(report.title, u"Города");
    EXPECT_EQ(report.group, u"City");
    EXPECT_TRUE(report.groupCount);
    EXPECT_EQ(FilterRowsToText(report.filters), u"|-1|И||Name|Содержит|Анна|");
}

TEST_F(ReportDesigner, OpeningAndPassingThroughTheSqlBoxChangeNothing) {
    ReportDefinition report{.title = u"Цены"_s,
                            .sourceIsSql = true,
                            .sql =
                                u"SELECT MainID, Price\r\nFROM tblVisits\r\n"
                                u"WHERE Price > <FILTER1>"_s,
                            .filters = {Equals(u"Дороже"_s, u"15"_s)},
                            .html = u"<html>\r\n<%TableContent%></html>"_s};
    // The order differs from that of the SELECT, and the filter's name Дороже is no column, so
    // rebuilding either from the statement would show up in the comparison.
    report.fields = ReportChoices::FromText(u"Price|1;MainID|1"_s);
    report.subtotals = report.grandTotals = ReportChoices::FromText(u"MainID|0;Price|1"_s);
    report.chartFields = ReportChoices::FromText(u"MainID|0;Price|0"_s);
    report.group = u"MainID"_s;
    report.sort = u"Price"_s;
    report.descending = report.chartBySubtotals = true;
    Open(SaveNewReport(report));
    Click("txtSql");
    user.Press(Qt::Key_Tab);
    EXPECT_EQ(Saved().ToText(), report.ToText());
    EXPECT_EQ(told.questions.size(), 1);
}

TEST_F(ReportDesigner, AnEditedSqlTextKeepsTheChoicesOfItsRemainingFields) {
    OpenStored({.title = u"Пациенты"_s,
                .sourceIsSql = true,
                .sql = u"SELECT Name, City FROM tblMain"_s,
                .filters = {Equals(u"City"_s, u"Ржев"_s), Equals(u"Name"_s, u"Вера"_s)}});
    TypeSql(u"SELECT Born, Name FROM tblMain"_s);
    const ReportDefinition report = Saved();
    // Name keeps its tick and moves up as City disappears, Born is added unticked at the end, and
    // the filter on City goes with its column.
    EXPECT_EQ(report.fields.ToText(), u"Name|1;Born|0");
    EXPECT_EQ(FilterRowsToText(report.filters), u"|-1|И||Name|=|Вера|");
}

TEST_F(ReportDesigner, MarkersGetRowsWhoseValuesOutliveAnEditOfTheText) {
    const QString sql = u"SELECT Name FROM tblMain WHERE City = <FILTER1>"_s;
    OpenStored({.title = u"Город"_s, .sourceIsSql = true, .sql = sql});
    // The markers determine the rows, so none can be added by hand.
    EXPECT_TRUE(Part("cmdFiltersAdd").isHidden());
    user.Click(CellOf(Part<GridControl>("grdFilters"), 0, u"Value"_s));
    user.Type(u"Старица"_s);
    // F11 shows the query before running it. The value is still being edited and must already
    // count.
    user.Press(Qt::Key_F11);
    EXPECT_TRUE(told.boxes.value(0).contains(u"Старица"));
    EXPECT_TRUE(Page().contains(u"Анна"));
    EXPECT_FALSE(Page().contains(u"Вера"));

    // A click opens the value, and what is typed then replaces it.
    user.Click(CellOf(Part<GridControl>("grdFilters"), 0, u"Value"_s));
    user.Type(u"Ржев\t"_s);
    TypeSql(sql + u" AND ID > <FILTER2>"_s);
    // Ржев stays with marker 1, and marker 2 gets an empty row named after the column it is
    // compared with. The stored operator is = although the text has >.
    EXPECT_EQ(FilterRowsToText(Saved().filters), u"|-1|||City|=|Ржев|~|-1|||ID|=||");
    TypeSql(u"SELECT Name FROM tblMain WHERE Born = <FILTER1>"_s);
    // The value follows the marker's number, not the column: row 1 is now called Born, and row 2
    // went with its marker.
    EXPECT_EQ(FilterRowsToText(Saved().filters), u"|-1|||Born|=|Ржев|");
}

TEST_F(ReportDesigner, AStatementThatWritesIsNeitherRunNorStored) {
    OpenStored({.title = u"Имена"_s, .sourceIsSql = true, .sql = u"SELECT Name FROM tblMain"_s});
    const QString stored = Stored(u"Report1"_s);
    TypeSql(u"DELETE FROM tblMain WHERE ID = 1\t"_s);
    // Leaving the box with a faulty statement raises no message; running and saving raise one
    // each.
    EXPECT_TRUE(told.boxes.isEmpty());
    Click("cmdShow");
    Click("cmdSave");
    EXPECT_EQ(told.boxes.filter(u"Ошибка в выражении SQL!"_s).size(), 2);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 3);
    EXPECT_EQ(Stored(u"Report1"_s), stored);
    // The field list still shows the columns of the last valid statement.
    EXPECT_EQ(Part<ListBox>("lstFields").Text(), u"Name");
}

TEST_F(ReportDesigner, AReportWhoseSourceIsGoneKeepsItsChoicesForAnother) {
    const ReportDefinition report{.title = u"Старый"_s,
                                  .view = u"qdfGone"_s,
                                  .fields = ReportChoices::FromText(u"City|0;Name|1"_s),
                                  .group = u"City"_s};
    // Written directly, as the source does not exist.
    Set(u"Report1"_s, report.ToText());
    Open(u"Report1"_s);
    EXPECT_EQ(told.boxes.size(), 1);
    EXPECT_EQ(Stored(u"Report1"_s), report.ToText());
    // Both stored names exist in tblMain, so the tick and the group apply to the new source.
    Part<ComboBox>("cboView").SetText(u"tblMain"_s);
    const ReportDefinition saved = Saved();
    EXPECT_EQ(saved.fields.Checked(), QStringList{u"Name"_s});
    EXPECT_EQ(saved.group, u"City");
}

TEST_F(ReportDesigner, AUserRunsTheReportWithoutHisHiddenFieldAndStoresNothing) {
    ReportDefinition report{.title = u"Все"_s, .view = u"tblMain"_s};
    FillFieldLists(report, ReportFieldList::For(report));
    report.group = u"City"_s;
    SaveNewReport(report);
    // The report is stored before the rights shrink, because this user may not store one.
    db.SetUser({.id = 7, .role = u"Врач"_s});
    db.SetPermissions(PermissionRules::FromText(u"tblMain|City|NO"_s, {}));
    Open(u"Report1"_s);
    EXPECT_FALSE(Part("cmdSave").isVisible());
    EXPECT_FALSE(Part<QWidget>("picSource").isVisible());
    EXPECT_EQ(Part<ListBox>("lstFields").Text(), u"ID, Born, Name, Paid");
    Click("cmdShow");
    // Just the column is hidden and no row, so Вера appears while her city does not, even though
    // the report is grouped by it.
    EXPECT_TRUE(Page().contains(u"Вера"));
    EXPECT_FALSE(Page().contains(u"Ржев"));
    EXPECT_EQ(Stored(u"Report1"_s), report.ToText());
}

}  // namespace
