/*
 * Runs whole reports through RunReport and examines the HTML page or workbook that would have been
 * opened. Shell stands in for the host: it records the paths handed over for opening and lets a
 * test decide how the commit of open grids ends. Page() and ExpectInPage() run the report again on
 * each call, so changes to the report or the records between calls show in the next page.
 * Workbooks are checked by Python expressions evaluated over the written file.
 */
#include "reports/writers/reportrun.h"

#include "formats/workbook/openpyxl.h"
#include "reports/reportpractice.h"
#include "reports/writers/htmltemplate.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/values/clock.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

struct Shell : SilentHost {
    Shell() { Install(this); }
    void OpenFileInShell(const QString& path, const QString&) override { opened += path; }
    bool CommitAllGrids() override { return commit(); }

    QStringList opened;
    // Succeeds unless a test replaces it.
    std::function<bool()> commit = [] { return true; };
};

// The base class has to fill the database first, because the initializer of report reads the
// fields of qdfVisits. Notes is the one ticked field; Сумма gets its column through the sums, and
// Пациент through the group.
struct ReportRun : ReportPractice {
    ReportRun() {
        report.group = u"Пациент"_s;
        report.subtotals.Check({sum});
        report.grandTotals.Check({sum});
    }

    /// Returns the page with each run of white space as one blank.
    QString Page() {
        EXPECT_TRUE(RunReport(report)) << qPrintable((messages.boxes + messages.errors).join(u' '));
        // With nothing opened, value(-1) gives an empty path, so the test fails on its checks
        // instead of an invalid index.
        return ReadTextFile(shell.opened.value(shell.opened.size() - 1)).simplified();
    }
    void ExpectInPage(const QStringList& parts) {
        const QString page = Page();
        for (const QString& part : parts)
            EXPECT_TRUE(page.contains(part)) << qPrintable(part) << "\n" << qPrintable(page);
    }

    Shell shell;
    const QString sum = u"Сумма"_s;
    ReportDefinition report = ReportOn(u"qdfVisits"_s, {u"Notes"_s});
};

}  // namespace

TEST_F(ReportRun, APageHasGroupsChartsAndSumsOfTheShownNumbers) {
    // A fixed time makes the line below the table comparable.
    const Values::ClockForTests clock(QDateTime({2024, 3, 3}, {14, 5}, Qt::UTC));
    report.groupCount = report.chartBySubtotals = report.printFilters = true;
    report.chartFields.Check({u"ID"_s});
    // Holds for all five visits, so the filter is printed without removing a record.
    report.filters = {{.field = u"ID"_s, .op = u"<"_s, .value = u"9"_s}};
    // Sums add the numbers as shown: 100,00 + 1234567,89 + 50,00 + 10,00 = 1234727,89, whereas the
    // stored values 50.004 and 10.004 would lead to 1234727,90. A bar is scaled to the largest
    // value: ID 2 of 5 takes 40 cells, and the remaining 61 hold its number.
    ExpectInPage({
        u"<th>Пациент</th> <th>Сумма</th> <th>Notes</th>"_s,
        uR"(<td colspan=3 style="text-align: left">Анна (2)</td> </tr> </thead> <tr> <td></td>)"_s,
        uR"(<tr class=GroupFooter> <td>&nbsp;</td> <td align="right">1 234 577,89</td>)"_s,
        uR"(<tr class=Footer> <td>&nbsp;</td> <td align="right">1 234 727,89</td>)"_s,
        u"<td align=center>&nbsp;&lt;&nbsp;</td>"_s,
        u"<td colspan=40 class=ChartBar>&nbsp;</td><td colspan=61 align=right nowrap>2</td>"_s,
        u"<td nowrap>Анна</td><td colspan=100 class=ChartBar>"_s,
        u"Всего записей: 5&nbsp;&nbsp;&nbsp; Время: 03.03.2024 14:05"_s,
    });

    // No visit matches: the heading is followed directly by the footer with a sum of 0,00, without
    // group rows.
    report.filters[0].value = u"0"_s;
    ExpectInPage(
        {uR"(</tr> </thead> <tr class=Footer> <td>&nbsp;</td> <td align="right">0,00</td>)"_s,
         u"Всего записей: 0"_s});
}

TEST_F(ReportRun, EveryPrintedSheetTellsItsColumnsAndGroup) {
    const QString page = Page();
    EXPECT_GT(page.count(u"<thead>"_s), 1);
    // Browsers repeat a thead on every printed sheet, so each group opens one that has the column
    // titles followed by its own heading.
    EXPECT_EQ(page.count(u"<thead>"_s), page.count(u"</tr> <tr class=GroupHeader>"_s));
    EXPECT_TRUE(page.contains(u"A4 portrait"));

    // Four columns of 55 characters each are too wide for portrait.
    db.Con().Execute(u"UPDATE tblVisits SET Notes = '%1'"_s.arg(u"Жалоб нет. "_s.repeated(5)));
    report = ReportOn(u"SELECT Notes, Notes AS A, Notes AS B, Notes AS C FROM tblVisits"_s);
    ExpectInPage({u"A4 landscape"_s});
}

TEST_F(ReportRun, APageListsOnlyTheFiltersThatWereApplied) {
    report.printFilters = true;
    report.filters = {{.turnOn = false, .field = u"ID"_s, .op = u"="_s, .value = u"2"_s}};
    EXPECT_FALSE(Page().contains(u"Фильтры:"));

    ReportDefinition marked = ReportOn(
        u"SELECT Notes FROM tblVisits WHERE ID < <FILTER1> AND (<FILTER2> IS NULL OR ID = 1)"_s);
    marked.printFilters = true;
    marked.filters = report.filters;
    marked.filters.push_back({.field = u"Пустой"_s});
    report = marked;
    // The condition is that of the text, not of the stored row.
    ExpectInPage(
        {u"<td align=center>&nbsp;&lt;&nbsp;</td><td>&nbsp;2&nbsp;</td>"_s, u"Всего записей: 1"_s});
    EXPECT_FALSE(Page().contains(u"Пустой"));

    // A condition behind a NOT is none that the row could tell.
    report.sql = u"SELECT Notes FROM tblVisits WHERE NOT (ID = <FILTER1> OR ID = 9)"_s;
    ExpectInPage({u"<td align=center>&nbsp;&nbsp;</td><td>&nbsp;2&nbsp;</td>"_s});
}

TEST_F(ReportRun, TheRowThatIsBeingEditedCountsOrStopsTheReport) {
    // A failed commit stops the run before anything is written or opened.
    shell.commit = [] { return false; };
    EXPECT_FALSE(RunReport(report));
    EXPECT_EQ(shell.opened, QStringList());
    // The price is changed during the commit and must be in the page, so the records are read
    // afterwards: 7 000 000 + 10,00 for Анна.
    shell.commit = [this] {
        db.Con().Execute(u"UPDATE tblVisits SET Price = 7000000 WHERE ID = 2"_s);
        return true;
    };
    ExpectInPage({u"7 000 010,00"_s});
}

TEST_F(ReportRun, OtherAccountsCannotReadThePage) {
    ASSERT_TRUE(RunReport(report));
    // The page contains patients' records, so neither group nor others get the right to read it.
    EXPECT_FALSE(QFile::permissions(shell.opened.value(0)) & (QFile::ReadGroup | QFile::ReadOther));
}

TEST_F(ReportRun, RecordsBringNoMarkupOrPlaceholdersIntoAPage) {
    // Combines markup, a control character, characters outside the page's encoding and a
    // placeholder. The control character is dropped, the emoji becomes one number although it
    // takes two UTF-16 units, and [Name] stays text. The %2 in the title must likewise survive the
    // filling of the page.
    db.Con().Execute(u"UPDATE tblVisits SET Notes = '<b> & \"x\"\x01 ≥😀 [Name]' WHERE ID = 1"_s);
    report.title = u"<i>%2"_s;
    ExpectInPage({u"<h1>&lt;i&gt;%2</h1>"_s,
                  u"<td>&lt;b&gt; &amp; &quot;x&quot; &#8805;&#128512; [Name]</td>"_s});

    // The table row is repeated for every record. Outside it, [Name] before the table takes the
    // first record, Анна, and after the table becomes a blank. Spaces inside the brackets are
    // allowed, the suffix _прописью writes the amount in words, and an unknown name is left
    // standing.
    report.html =
        u"<p>[Name]</p><table>\r\n<tr><td>[ Notes ]</td>\r\n"
        u"<td>[Price_прописью][Nothing]</td></tr>\r\n</table>[Name]"_s;
    ExpectInPage({u"<p>Анна</p><table> <tr><td>б</td>"_s,
                  u"&quot; ≥😀 [Name]</td> <td>Сто рублей 00 копеек[Nothing]</td></tr>"_s,
                  u"</tr> </table>&nbsp;"_s});
    // One message, although the row was filled five times.
    EXPECT_EQ(messages.statuses.filter(u"Закладка \"Nothing\""_s).size(), 1);
}

TEST_F(ReportRun, ATemplateFileIsFoundInTheDataFolderAndGetsTheTable) {
    QFile file(GetDataFolder() + u"/шаблон.htm"_s);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(GetDefaultReportTemplate().toUtf8());
    // Closing writes out the buffered text before the report reads the file.
    file.close();
    // A bare name is looked up in the data folder.
    report.templateFile = u"шаблон.htm"_s;
    ExpectInPage({u"</h1> <table border=1 cellspacing=0 cellpadding=1> <colgroup>"_s,
                  u"</tr> </table><font size=\"1\">Всего записей: 5"_s});
}

TEST_F(ReportRun, AWorkbookAddsUpAndKeepsTextsAsTexts) {
    db.Con().Execute(u"UPDATE tblVisits SET Notes = '=1+1' WHERE ID = 2"_s);
    report.output = ReportDefinition::Output::Excel;
    report.sort = u"ID"_s;
    report.chartFields.Check({sum});
    ASSERT_TRUE(RunReport(report));
    // Row 2 has the titles and row 4 visit 2, whose note must be a string and not a formula. The
    // third check adds the rows that have a note, which leaves out headings and sums, and compares
    // with the total in B14; 10.004 therefore has to be written as 10. The chart's data keep the
    // unrounded values, with 0 for the missing price.
    Openpyxl::Expect(
        shell.opened.value(0),
        {{"[[c.value for c in r] for r in wb.worksheets[0][2:6]]",
          "[['Пациент', 'Сумма', 'Notes'], ['Анна', None, None], [None, 1234567.89, '=1+1'], "
          "[None, 10, 'д'], [None, 1234577.89, None]]"},
         {"wb.worksheets[0]['C4'].data_type", "'s'"},
         {"round(sum(r[1].value or 0 for r in wb.worksheets[0].rows if r[2].value and r[1].row > 2)"
          ", 4), wb.worksheets[0]['B14'].value",
          "(1234727.89, 1234727.89)"},
         {"[c.value for c in wb.worksheets[1]['A']]",
          "['Сумма', 1234567.89, 10.004, 100, 50.004, 0]"},
         {"len(wb.chartsheets)", "1"}});
}

TEST_F(ReportRun, AWorkbookShowsLongTextsWhole) {
    db.Con().Execute(u"UPDATE tblVisits SET Notes = '%1' WHERE ID = 2"_s.arg(
        u"Жалоб не предъявляет. "_s.repeated(20)));
    report.output = ReportDefinition::Output::Excel;
    // Without group and sums the records begin right below the titles in row 3, where the search
    // for the note starts.
    report.group.clear();
    report.subtotals = {};
    report.sort = u"ID"_s;
    ASSERT_TRUE(RunReport(report));
    const std::string notes =
        "next(c for r in ws.iter_rows(min_row=3) for c in r if 'Жалоб' in str(c.value))";
    // The column stops growing at 60, so the text has to wrap and its row has to become higher.
    Openpyxl::Expect(
        shell.opened.value(0),
        {{"55 < ws.column_dimensions[" + notes + ".column_letter].width <= 60", "True"},
         {notes + ".alignment.wrap_text", "True"},
         {"50 < ws.row_dimensions[" + notes + ".row].height < 100", "True"}});
}

TEST_F(ReportRun, AWorkbookChartNamesItsBarsAfterTheRecords) {
    report = ReportOn(u"SELECT Notes, Price FROM tblVisits WHERE ID < 3"_s);
    report.output = ReportDefinition::Output::Excel;
    report.chartFields.Check({sum});
    ASSERT_TRUE(RunReport(report));
    // The notes stand beside the values in the chart's data, and the series must refer to those
    // cells, B2 to B3, for the names of its bars.
    Openpyxl::Expect(
        shell.opened.value(0),
        {{"list(wb.worksheets[1].values)", "[('Сумма', 'Notes'), (100, 'а'), (1234567.89, 'б')]"},
         {"[(s.cat.strRef or s.cat.numRef).f.split('!')[1] "
          "for s in wb.chartsheets[0]._charts[0].series]",
          "['$B$2:$B$3']"}});
}

TEST_F(ReportRun, BadInputIsToldAndNothingIsOpened) {
    const QString output = GetDataFolder() + u"/temp_report.htm"_s;
    // Removes the directory that the last case creates in place of the page.
    const auto cleanup = qScopeGuard([&] { QDir().rmdir(output); });
    using Report = ReportDefinition;
    // Each case spoils a copy of a working report and names a part of the message expected for it.
    // The last one leaves the report alone and blocks the output path instead.
    const std::pair<std::function<void(Report&)>, QString> cases[] = {
        {[](Report& r) { r.view.clear(); }, u"Необходимо задать источник"_s},
        {[](Report& r) { r.view = u"tblGone"_s; }, u"Проверьте источник"_s},
        {[](Report& r) { r = {.sourceIsSql = true, .sql = u"DELETE FROM tblVisits"_s}; },
         u"Ошибка в выражении SQL!"_s},
        {[](Report& r) { r.group = u"Врач"_s; }, u"Поле \"Врач\" не найдено"_s},
        {[](Report& r) { r.filters = {{.field = u"Врач"_s}}; }, u"Проверьте фильтры"_s},
        {[](Report& r) { r.filters = {{.leftBracket = u"("_s, .value = u"1"_s}}; }, u"скобок"_s},
        {[](Report& r) {
             r = ReportOn(u"SELECT Notes FROM tblVisits WHERE Price > <FILTER1>"_s);
             // The middle character is a letter, not the digit zero, so the value is no number.
             r.filters = {{.field = u"От"_s, .value = u"1О0"_s}};
         },
         u"\"1О0\" не подходит для поля \"От\""_s},
        {[](Report& r) {
             r = ReportOn(u"SELECT Notes FROM tblVisits WHERE Price > <FILTER1>"_s);
             r.filters = {{.field = u"От"_s}};
         },
         u"Не указано значение фильтра \"От\""_s},
        {[](Report& r) { r.chartAtEnd = true; }, u"поле для построения графика"_s},
        {[](Report& r) { r.templateFile = u"нет.htm"_s; }, u"\"нет.htm\" не найден!"_s},
        {[&](Report&) {
             QFile::remove(output);
             QDir().mkdir(output);
         },
         u"temp_report.htm"_s},
    };
    for (const auto& [spoil, text] : cases) {
        Report spoiled = report;
        spoil(spoiled);
        EXPECT_FALSE(RunReport(spoiled));
        // Emptying the log keeps the message of one case from satisfying the next.
        const QString told = std::exchange(messages.boxes, {}).join(u'\n');
        EXPECT_TRUE(told.contains(text)) << qPrintable(text) << "\n" << qPrintable(told);
    }
    EXPECT_EQ(shell.opened, QStringList());
    // The DELETE given as a source was not executed.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblVisits"_s), 5);
}

TEST_F(ReportRun, ASecondRunDuringTheFirstDoesNothing) {
    // Starts another report from within the message that the first run shows, while that run is
    // still in progress.
    struct Impatient : SilentMessages {
        void ShowMessage(const QString& text, Icon, const QString&) override {
            shown += text;
            EXPECT_FALSE(RunReport({.view = u"tblMain"_s}));
        }
        QStringList shown;
    } user;
    Messages::Install(&user);
    // The second argument has the query shown first. It reads just the columns of the group, the
    // sums and the shown fields, and sorts by the group.
    EXPECT_TRUE(RunReport(report, true));
    EXPECT_EQ(user.shown,
              QStringList{u"SELECT [Name], [Price], [Notes] FROM [qdfVisits]\nORDER BY [Name]"_s});
    EXPECT_EQ(shell.opened.size(), 1);
}
