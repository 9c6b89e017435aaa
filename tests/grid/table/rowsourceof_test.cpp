/*
 * Checks that a set of rows, taken from an open grid or made for a table by name, can be read by
 * itself: its columns, texts, sub-tables, joined records and formulas. The fixture sets captions,
 * a format, totals and two sub-tables, and the tests compare the rows with known patients. They
 * close the grid, change the file through a second connection or restrict the user, and so fix
 * what is kept from the screen and what is read anew.
 */
#include "grid/table/rowsourceof.h"

#include "grid/patients.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"

using namespace Qt::StringLiterals;

namespace {

struct RowSources : Patients {
    // Each pair is a patient and a drug: patient 3 has drugs 1 and 2, patient 1 has drug 2, and
    // patient 2 has none.
    RowSources() : Patients({{3, 1}, {3, 2}, {1, 2}}) {
        Set(u"tblMain.Name.Caption"_s, u"Имя"_s);
        Set(u"tblMain.Name.Confidential"_s, u"1"_s);
        Set(u"tblVisits.Price.Format"_s, u"Standard"_s);
        Set(u"tblVisits.Totals"_s, u"Price|Сумма"_s);
        // <City> stands for the value in the record above, so visits appear only under patients
        // from Ржев.
        Set(u"qdfMain.SubTables"_s,
            u"tblDrugs|Многие-ко-многим|ID|=|ID||0\r"
            u"tblVisits|Один-ко-многим|MainID|=|ID|AND <City> = 'Ржев'|0"_s);
    }

    static QString Texts(const RowSource& rows, const QString& field) {
        QStringList texts;
        for (qint64 row = 0; row < rows.RowCount(); ++row)
            texts += rows.Record(row).Text(*rows.FindColumn(field));
        return texts.join(u' ');
    }
};

}  // namespace

TEST_F(RowSources, HoldWhatWasOnScreenWhateverHappensAfterwards) {
    MyGrid grid;
    grid.OpenGrid();
    grid.DoSort(grid.MainGrid(), u"Name"_s);
    grid.MainGrid().FindColumn(u"City"_s)->SetOrder(0);
    grid.MainGrid().FindColumn(u"Born"_s)->SetVisible(false);
    grid.MoveLast();
    // Must be taken while Вера, the last by name, is current: the checks below expect her and not
    // the row to which the grid moves next.
    const RowSource rows = *RowSourceOf(grid);
    grid.MoveFirst();
    grid.CloseGrid();

    EXPECT_EQ(rows.Columns().front().field, u"City");
    EXPECT_FALSE(rows.FindColumn(u"Born"_s)->visible);
    // Columns are found by caption as well as by field name.
    EXPECT_EQ(Texts(rows, u"Имя"_s), u"Анна Борис Вера") << "confidential fields give values";
    const SourceRecord current = *rows.Current();
    EXPECT_EQ(current.Key(), 1);
    const RowSource visits = current.SubRows(*rows.FindSubTable(u"tblVisits"_s));
    EXPECT_EQ(Texts(visits, u"Price"_s), u"30,00 10,00") << "its tab was never shown";
    EXPECT_EQ(visits.FooterText(*visits.FindColumn(u"Price"_s)), u"40,00");
    EXPECT_EQ(Texts(*rows.Record(1).RowsOf(u"tblDrugs"_s), u"Drug"_s), u"Анальгин Йод");
    EXPECT_EQ(rows.Record(0).RowsOf(u"tblVisits"_s)->RowCount(), 0) << "the tab's condition";

    // A run names each record's file by its own visit and drug.
    const QString formula = u"[Name] & ' ' & [tblVisits].[Price] & ' ' & [tblDrugs].[Drug]"_s;
    EXPECT_EQ(current.Evaluate(formula).value, u"Вера 30 Йод");
    // A sub-table lends the formula its first row. Without one a price counts as 0 and a drug as
    // empty text.
    EXPECT_EQ(rows.Record(0).Evaluate(formula).value, u"Анна 0 ");
    EXPECT_EQ(rows.Record(1).Evaluate(formula).value, u"Борис 0 Анальгин");
}

TEST_F(RowSources, ReadTheCurrentRecordAnew) {
    MyGrid grid;
    grid.OpenGrid();
    ASSERT_EQ(grid.MainRecordset()->Fields(u"Paid"_s).Value(), false);
    Connection colleague;
    colleague.Open(path);
    colleague.Execute(u"UPDATE tblMain SET Paid = True WHERE ID = 1"_s);
    const RowSource paid = *RowSourceOf(grid);
    EXPECT_EQ(paid.Current()->Value(*paid.FindColumn(u"Paid"_s)), true);

    colleague.Execute(u"DELETE FROM tblMain WHERE ID = 1"_s);
    const RowSource others = *RowSourceOf(grid);
    EXPECT_EQ(others.RowCount(), 2) << "can still be exported";
    EXPECT_THROW(others.Current(), DbError) << "no document for another patient";
}

TEST_F(RowSources, KnowNoHiddenFieldOrRecord) {
    db.Con().Execute(
        u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, p.City AS CityCalc FROM tblVisits "
        u"LEFT JOIN tblMain AS p ON tblVisits.MainID = p.ID"_s);
    db.SetUser({.id = 7, .role = u"Врач"_s});
    db.SetPermissions(PermissionRules::FromText(u"tblMain|City|NO"_s, u"tblMain|Name|=|Анна|NO"_s));

    const RowSource rows = RowSource::ForTable(u"qdfMain"_s);
    EXPECT_EQ(Texts(rows, u"Name"_s), u"Вера Борис");
    EXPECT_FALSE(rows.FindColumn(u"City"_s));
    EXPECT_FALSE(rows.ColumnByNumber(4));
    // A hidden field keeps its number: 4 finds nothing, and Paid does not move up from 5.
    EXPECT_EQ(rows.ColumnByNumber(5)->field, u"Paid");
    const SourceRecord first = *rows.Current();
    EXPECT_EQ(first.Evaluate(u"[Name] & '!'"_s).value, u"Вера!");
    EXPECT_EQ(first.Evaluate(u"[City] & '!'"_s).value, u"!");
    // Анна's record is hidden, so the least name is Борис, and the hidden City adds nothing.
    EXPECT_EQ(first.Evaluate(u"SELECT MIN(Name) & MAX(City) FROM tblMain"_s).value, u"Борис");
    EXPECT_EQ(first.RowsOf(u"tblVisits"_s)->RowCount(), 2) << "conditions may name hidden fields";

    const RowSource visits = RowSource::ForTable(u"qdfVisits"_s);
    // The view gives tblMain.City another name, which must not make it visible.
    EXPECT_FALSE(visits.FindColumn(u"CityCalc"_s));
    const RowSource patient = *visits.Record(0).Joined(u"tblMain"_s);
    EXPECT_EQ(Texts(patient, u"Name"_s), u"Вера");
    EXPECT_FALSE(patient.FindColumn(u"City"_s));
    // The third visit is Анна's, so the join finds no record that this user may see.
    EXPECT_EQ(visits.Record(2).Joined(u"qdfMain"_s)->RowCount(), 0);
    EXPECT_FALSE(visits.Record(0).Joined(u"tblDrugs"_s));
}
