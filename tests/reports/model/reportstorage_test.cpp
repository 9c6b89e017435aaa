/*
 * Saves report definitions as settings text, loads them again and compares the two, mostly through
 * ToText(). SaveNewReport picks the setting name that LoadReport, SaveReport and Stored then take,
 * while Set writes a text directly and so can plant one in an older or broken state. Later steps
 * of a test build on what earlier ones stored, so their order matters.
 */
#include "reports/model/reportstorage.h"

#include "reports/model/reporterror.h"
#include "reports/reportpractice.h"

using namespace Qt::StringLiterals;

using ReportStorage = ReportPractice;

TEST_F(ReportStorage, ADefinitionComesBackAsItWasStoredExceptForItsOutput) {
    // The caption contains both characters that part a stored list and is stored unescaped, so
    // reading must not take every ; or | for a separator.
    ReportDefinition report =
        ReportOn(u"SELECT Name, Price AS [а;б|в]\r\nFROM qdfVisits\r\nWHERE Price < <FILTER1>"_s);
    // The angle brackets here and in the page below resemble the tags of the stored text and must
    // come back as content.
    report.filters = {{.field = u"Сумма"_s, .op = u"="_s, .value = u"<'5'>"_s}};
    report.html = u"<html><txtSql>\r\n<%TableContent%></html>"_s;
    report.group = u"Пациент"_s;
    report.output = ReportDefinition::Output::Excel;
    const QString setting = SaveNewReport(report);
    EXPECT_TRUE(Stored(setting).contains(
        u"<lstFields>Пациент|1;а;б|в|1</lstFields>\r\n<cboGroup>Пациент</cboGroup>\r\n"));

    // Excel was saved but Html is expected, because the output is not kept.
    report.output = ReportDefinition::Output::Html;
    EXPECT_EQ(LoadReport(setting).ToText(), report.ToText());
    EXPECT_EQ(ReportDefinition{.view = u"Анализы (кровь) (tblBlood)"_s}.SourceName(),
              u"tblBlood"_s);
}

/// Older versions stored only the names of the ticked fields.
TEST_F(ReportStorage, AReportOfAnOlderVersionKeepsItsColumnsAndSums) {
    const ReportDefinition now = ReportOn(u"qdfVisits"_s, {u"Пациент"_s, u"Сумма"_s});
    ReportDefinition totals = now;
    totals.grandTotals.Check({u"Сумма"_s});
    QString text = totals.ToText();
    // Cuts a list such as Сумма|1;Notes|0;Пациент|1 down to Сумма;Пациент inside the text.
    const auto shorten = [&](const ReportChoices& choices) {
        text.replace(choices.ToText(), choices.Checked().join(u';'));
    };
    shorten(totals.fields);
    shorten(totals.grandTotals);
    Set(u"Report5"_s, text);
    const ReportDefinition loaded = LoadReport(u"Report5"_s);
    EXPECT_EQ(loaded.fields.Checked().join(u';'), u"Сумма;Пациент");
    EXPECT_EQ(loaded.grandTotals.Checked().join(u';'), u"Сумма");
    // Loading has added the unticked columns from the source.
    EXPECT_EQ(loaded.fields.Captions().size(), now.fields.Captions().size());
}

TEST_F(ReportStorage, NumbersFollowTheLargestAndFaultyReportsAreNotStored) {
    ReportDefinition report = ReportOn(u"qdfVisits"_s);
    EXPECT_EQ(SaveNewReport(report), u"Report1"_s);
    Set(u"Report12"_s, ReportDefinition{.title = u"Другой"_s}.ToText());
    for (const QString& title : {u"ВЫРУЧКА"_s, u"  "_s}) {
        report.title = title;
        EXPECT_THROW(SaveNewReport(report), ReportError);
    }
    // As a LIKE pattern this title would match Выручка, but titles are compared literally. The
    // number is 12 + 1; the gap after Report1 is not filled.
    report.title = u"Выр%"_s;
    EXPECT_EQ(SaveNewReport(report), u"Report13"_s);

    const QString stored = Stored(u"Report13"_s);
    report.sourceIsSql = true;
    for (const QString& sql : {u"DELETE FROM tblVisits WHERE ID = 5"_s, u"SELECT FROM"_s, u" "_s}) {
        report.sql = sql;
        EXPECT_THROW(SaveReport(u"Report13"_s, report), ReportError);
    }
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblVisits"_s), 5);
    SignInDoctor();
    // DbError instead of ReportError: the user's rights refuse this, not the definition.
    EXPECT_THROW(SaveReport(u"Report13"_s, ReportOn(u"tblMain"_s)), DbError);
    EXPECT_THROW(SaveNewReport(ReportDefinition{.title = u"Новый"_s}), DbError);
    EXPECT_EQ(Stored(u"Report13"_s), stored);
}

TEST_F(ReportStorage, OpeningWritesOnlyWhenTheSourceHasOtherFields) {
    ReportDefinition report = ReportOn(u"tblMain"_s, {u"City"_s, u"ID"_s});
    std::ranges::reverse(report.fields.items);
    report.sort = u"Born"_s;
    const QString setting = SaveNewReport(report);
    SignInDoctor();
    const quint64 changes = db.Con().Changes();
    EXPECT_EQ(LoadReport(setting).ToText(), report.ToText());
    EXPECT_EQ(db.Con().Changes(), changes);

    // The new caption makes Born an unknown field: its sort is dropped, and Родился joins the end
    // of the list unticked. City stays ticked although this user may not see it.
    Set(u"tblMain.Born.Caption"_s, u"Родился"_s);
    EXPECT_EQ(LoadReport(setting).sort, QString());
    EXPECT_TRUE(Stored(setting).contains(u">Paid|0;City|1;Пациент|0;ID|1;Родился|0<"));

    // Without a source there is nothing to compare the fields with, so the stored lists stay
    // untouched.
    report.view = u"tblGone"_s;
    Set(setting, report.ToText());
    EXPECT_EQ(LoadReport(setting).ToText(), report.ToText());
    EXPECT_EQ(Stored(setting), report.ToText());
}

TEST_F(ReportStorage, ANewTitleRenamesOnlyTheReportsItemInAMenu) {
    ReportDefinition report = ReportOn(u"tblMain"_s);
    const QString setting = SaveNewReport(report);
    // Both items carry the same caption; the command tells which one belongs to the report.
    const QString menu =
        uR"(<Menu Name="a" Caption="%1" Visible="1" Enabled="1" Command="OpenReport" />)"
        uR"(<Menu Name="b" Caption="Выручка" Visible="1" Enabled="1" Command="OpenTable" />)"_s;
    Set(u"2.Menu"_s, menu.arg(report.title));
    report.title = u"Доход"_s;
    SaveReport(setting, report);
    EXPECT_EQ(Stored(u"2.Menu"_s), menu.arg(report.title));
}
