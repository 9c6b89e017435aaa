/*
 * Runs report definitions against the sample visits and checks which rows, groups and columns come
 * out, for views as well as SQL texts. A definition passes through the field list, the plan and
 * the query before the table is read, and Cells flattens that table into one string to compare.
 * Rights are set before ReportOn is called, since it already reads the field list of the source.
 * The last test needs no database and checks the rounding of numbers by their format.
 */
#include "reports/model/reporttable.h"

#include "reports/model/shownrounding.h"
#include "reports/reportpractice.h"
#include "reports/writers/htmltable.h"

using namespace Qt::StringLiterals;

namespace {

// The fixture's visits 1 to 5 carry the notes а to д: Борис has 1 and 3, Анна 2 and 5, Вера 4.
struct ReportRows : ReportPractice {
    /// Returns the shown cells, each group as "text: cells;".
    static QString Cells(const ReportDefinition& report) {
        // The same field list and plan must go into both the query and the reading of its result,
        // so they are built once here.
        const ReportFieldList source = ReportFieldList::For(report);
        const ReportPlan plan = ReportPlan::For(report, source);
        const ReportTable table =
            ReportTable::Read(ReportQuery::For(report, source, plan), report, source, plan);
        QString cells;
        // A report without a group still yields one group with an empty text, hence results such
        // as ": б д;". No rows at all yield an empty string.
        for (const ReportGroup& group : table.groups) {
            cells += group.text + u':';
            for (const qint64 row : group.rows)
                for (const SourceColumn& column : table.columns)
                    cells += u' ' + column.Text(table.rows.Value(row, column));
            cells += u';';
        }
        return cells;
    }

    // Begins with a blank because it directly follows the column list in the texts below.
    const QString join = u" FROM tblVisits v INNER JOIN tblMain m ON v.MainID = m.ID"_s;
    const QString patient = u"Пациент"_s;
    const QString notes = u"Notes"_s;
};

}  // namespace

// Descending applies to the notes within a group (д before б), while the groups themselves stay
// ascending. The ORDER BY, TOP or UNION of the source must not change either.
TEST_F(ReportRows, EachGroupStandsOnceAndSortedWhateverTheSource) {
    for (const QString& source : {
             u"qdfVisits"_s,
             u"select * from qdfVisits"_s,
             u"SELECT v.*, m.*%1 ORDER BY v.ID;"_s.arg(join),
             u"SELECT TOP 5 Notes, Name FROM qdfVisits ORDER BY ID"_s,
             u"SELECT Notes, Name FROM qdfVisits WHERE ID < 3 UNION ALL "
             u"SELECT Notes, Name FROM qdfVisits WHERE ID > 2"_s,
         }) {
        ReportDefinition report = ReportOn(source, {notes});
        report.group = patient;
        report.sort = notes;
        report.descending = true;
        EXPECT_EQ(Cells(report), u"Анна: д б;Борис: в а;Вера: г;"_s) << qPrintable(source);
    }
}

TEST_F(ReportRows, FiltersHoldBesideAnOrAndOnJoinedRepeatedAndSummedColumns) {
    // Both joined ID columns now have one caption, so the second is told apart as "Код (2)".
    Set(u"tblVisits.ID.Caption"_s, u"Код"_s);
    Set(u"tblMain.ID.Caption"_s, u"Код"_s);
    // The filter has to bracket the source's own condition: v.ID = 1 OR v.ID = 2 AND Name = 'Анна'
    // would also let visit 1 through. With COUNT(*) it works before counting, so Клин gives 2,
    // whereas on a sum it works on the result: Анна's total exceeds 1000 and Борис's 150,004 does
    // not.
    const struct {
        QString source, shown, field, op, value, cells;
    } cases[] = {
        {u"qdfVisits"_s, notes, patient, u"="_s, u"Анна"_s, u": б д;"_s},
        {u"qdfVisits"_s, notes, patient, u"="_s, u"x' OR '1' = '1"_s, {}},
        {u"SELECT Notes, Name%1 WHERE v.ID = 1 OR v.ID = 2"_s.arg(join), notes, patient, u"="_s,
         u"Анна"_s, u": б;"_s},
        {u"SELECT v.*, m.*"_s + join, notes, u"Код (2)"_s, u"="_s, u"3"_s, u": г;"_s},
        {u"SELECT Name, SUM(Price) AS [Сумма врача] FROM qdfVisits GROUP BY Name"_s, patient,
         u"Сумма врача"_s, u">"_s, u"1000"_s, u": Анна;"_s},
        {u"SELECT COUNT(*) AS N FROM qdfVisits"_s, u"N"_s, u"City"_s, u"="_s, u"Клин"_s, u": 2;"_s},
        {u"SELECT Name FROM tblMain WHERE ID = 1 UNION SELECT Name FROM tblMain"_s, patient,
         patient, u"Содержит"_s, u"ер"_s, u": Вера;"_s},
    };
    for (const auto& each : cases) {
        ReportDefinition report = ReportOn(each.source, {each.shown});
        report.filters = {{.field = each.field, .op = each.op, .value = each.value}};
        EXPECT_EQ(Cells(report), each.cells) << qPrintable(each.source);
    }
}

TEST_F(ReportRows, MarkerValuesAreData) {
    // Row n of the filters fills <FILTERn>. A value that is itself a marker or a piece of SQL is
    // compared as text and finds nothing, and "60,5" counts as the number 60.5, which leaves the
    // visit of 100. In the last case no sort is chosen, so the text's ORDER BY holds and Борис,
    // with visit 1, precedes Анна.
    const struct {
        QString condition, first, second, cells;
    } cases[] = {
        {u"Name = <FILTER1> AND [Price]>=<FILTER2>"_s, u"Борис"_s, u"60,5"_s, u"Борис: а;"_s},
        {u"Name = <FILTER1> AND City = <FILTER2>"_s, u"<FILTER2>"_s, u" OR 1 = 1 OR "_s, {}},
        {u"Name LIKE '%<FILTER1>%'"_s, u"ер"_s, {}, u"Вера: г;"_s},
        {u"Name LIKE '%<FILTER1>%'"_s, u"' OR Name LIKE '"_s, {}, {}},
        {u"v.ID BETWEEN <FILTER1> AND <FILTER2>"_s, u"1"_s, u"3"_s, u"Борис: а в;Анна: б;"_s},
    };
    for (const auto& each : cases) {
        ReportDefinition report = ReportOn(
            u"SELECT Notes, Name%1 WHERE %2 ORDER BY v.ID"_s.arg(join, each.condition), {notes});
        report.group = patient;
        report.filters = {{.value = each.first}, {.value = each.second}};
        EXPECT_EQ(Cells(report), each.cells) << qPrintable(each.condition);
    }
}

TEST_F(ReportRows, NoSourceGetsRoundTheRulesOfTheUser) {
    const struct {
        QString source, cells;
    } cases[] = {
        {u"tblMain"_s, u": Анна Борис;"_s},
        {u"SELECT * FROM qdfMain"_s, u": Анна Борис;"_s},
        {u"SELECT Name, City, City & '' AS Leak FROM tblMain"_s, u": Анна  Борис ;"_s},
        {u"SELECT Name, City FROM tblMain WHERE ID > <FILTER1> ORDER BY 1"_s, u": Анна Борис;"_s},
    };
    // From here on Вера's row and the City column are hidden.
    SignInDoctor();
    for (const auto& each : cases) {
        ReportDefinition report = ReportOn(each.source, {patient, u"City"_s, u"Leak"_s});
        if (report.sql.contains(u"<FILTER1>"))
            report.filters = {{.value = u"0"_s}};
        // Grouping by the hidden City gives one group without a text, so the cities do not show in
        // the headings. Leak, computed from City, stays as an empty cell.
        report.group = u"City"_s;
        report.sort = patient;
        EXPECT_EQ(Cells(report), each.cells) << qPrintable(each.source);
    }
    ReportDefinition report = ReportOn(u"tblMain"_s);
    // Finding Борис here would reveal his city, so a filter on a hidden field matches nothing.
    report.filters = {{.field = u"City"_s, .op = u"="_s, .value = u"Клин"_s}};
    EXPECT_EQ(Cells(report), QString());
}

TEST_F(ReportRows, ASumOfHiddenValuesIsRefusedInPlaceOfZero) {
    db.SetUser({.id = 7, .role = u"Врач"_s});
    // Only the column is hidden, so the visits can still be counted but their prices cannot be
    // added up.
    db.SetPermissions(PermissionRules::FromText(u"tblVisits|Price|NO"_s, {}));
    ReportDefinition report = ReportOn(
        u"SELECT Name, COUNT(*) AS Visits, SUM(Price) AS Income FROM qdfVisits GROUP BY Name"_s);
    report.grandTotals.Check({u"Visits"_s, u"Income"_s});
    report.chartFields.Check({u"Visits"_s, u"Income"_s});
    const ReportFieldList source = ReportFieldList::For(report);
    const ReportPlan plan = ReportPlan::For(report, source);
    const ReportTable table =
        ReportTable::Read(ReportQuery::For(report, source, plan), report, source, plan);
    // Guards the indexes below: Name, Visits and Income, in the order of the SELECT.
    ASSERT_EQ(table.columns.size(), 3u);
    EXPECT_EQ(table.RefusalOf(table.columns[1]), QString());
    EXPECT_EQ(table.RefusalOf(table.columns[2]), u"нет доступа");
    EXPECT_TRUE(GetTableDataHtml(table).contains(u"нет доступа"));
    ASSERT_EQ(table.chartColumns.size(), 1u) << "no bars of 0,00";
    EXPECT_EQ(table.chartColumns.front().field, u"Visits");
}

TEST(ShownRounding, KeepsTheDecimalsThatTheFormatShows) {
    // Percent keeps four decimals because 0.1235 is shown as 12.35%. An empty format leaves the
    // number as it is.
    const std::pair<QString, double> cases[] = {{u"Currency"_s, 0.12},
                                                {u"Percent"_s, 0.1235},
                                                {u"#,##0.0##"_s, 0.123},
                                                {u"0"_s, 0},
                                                {QString(), 0.123456}};
    for (const auto& [format, shown] : cases)
        EXPECT_EQ(ShownRounding(format).Apply(0.123456), shown) << qPrintable(format);
}
