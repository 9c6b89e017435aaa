/*
 * Checks the pane below a table that shows one tab for each sub-table defined in the settings. The
 * first two tests cover its groundwork: reading a definition from text, and building the condition
 * that binds rows to the record above. The others store definitions, open the grid and move
 * between records, then compare rows, tab captions, totals and the problem label. They also
 * disturb the pane with a locked file, missing columns, permissions and a close in the middle of a
 * signal. Sorting and widths are stored by user, table and sub-table, so they are looked for again
 * after reopening.
 */
#include "grid/table/subtables/subtablespane.h"

#include "db/queries/subtablequery.h"
#include "db/settings/subtabledefinition.h"
#include "db/tables/tables.h"
#include "grid/patients.h"
#include "grid/table/mygrid.h"
#include "ui/controls/tabstrip.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/wait.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QLabel>
#include <QTableView>

#include <sqlite3.h>

using namespace Qt::StringLiterals;

TEST(SubTableDefinition, ReadsOldRowsAndLosesNothing) {
    // The parts are table, kind, bound field, sign, field above, added condition and read-only
    // flag. The third row has no field above, and this gap must survive reading and writing.
    const QString text =
        u"qdfExams|Один-ко-многим|PatientID|=|ID|AND [Paid] = 0|0\r"
        "tblDrugs|Многие-ко-многим|ID|=|ID||1\r"
        "tblNotes|Один-ко-многим|NameID|=|||0"_s;
    const std::vector<SubTableDefinition> subTables = SubTableDefinition::FromText(text);
    ASSERT_EQ(subTables.size(), 3);
    EXPECT_EQ(subTables[1], (SubTableDefinition{.table = u"tblDrugs"_s,
                                                .isManyToMany = true,
                                                .boundField = u"ID"_s,
                                                .mainTableField = u"ID"_s,
                                                .readOnly = true}));
    EXPECT_EQ(SubTableDefinition::ToText(subTables), text);

    // An older row ends after the field above, so the condition is empty and the flag is off. The
    // line feed and the blank line must not become sub-tables.
    const auto old = SubTableDefinition::FromText(u"Визиты|Один-ко-многим|MainID|=|ID\r\n \r"_s);
    ASSERT_EQ(old.size(), 1);
    EXPECT_EQ(old[0].mainTableField, u"ID");
    EXPECT_FALSE(old[0].readOnly);
}

TEST(SubTableQuery, ShowsOnlyWhatBelongsToTheRecord) {
    // The brackets keep the binding: without them [MainID] = 12 AND [Paid] = 0 OR [Price] = 0
    // would bring in free visits of other patients. A leading AND or OR is taken as the joining
    // word, but Order1 merely begins with these letters and is joined by AND. Without a value
    // nothing belongs to the record, and even OR 1 = 1 must not open it.
    const struct {
        QString value;
        QString condition;
        QString where;
    } cases[] = {
        {u"12"_s, {}, u"[MainID] = 12"_s},
        {u"12"_s, u"[Paid] = 0 OR [Price] = 0"_s,
         u"[MainID] = 12 AND ([Paid] = 0 OR [Price] = 0)"_s},
        {u"12"_s, u"and [Paid] = 0"_s, u"[MainID] = 12 AND ([Paid] = 0)"_s},
        {u"12"_s, u"or Shared"_s, u"[MainID] = 12 OR (Shared)"_s},
        {u"12"_s, u"Order1 = 1"_s, u"[MainID] = 12 AND (Order1 = 1)"_s},
        {{}, u"OR 1 = 1"_s, u"0 = 1"_s},
    };
    for (const auto& each : cases) {
        const SubTableQuery query{.table = u"tblVisits"_s,
                                  .boundField = u"MainID"_s,
                                  .value = each.value,
                                  .addCondition = each.condition};
        EXPECT_EQ(query.Where(), each.where);
    }
}

namespace {

// Patient 1 has visits for 30 and 10 and drug 2, patient 2 has a visit for 20, and patient 3 has
// drugs 1 and 2. The settings are stored before any test opens the grid.
struct SubTables : Patients {
    SubTables() : Patients({{3, 1}, {3, 2}, {1, 2}}) {
        Set(u"tblVisits.Caption"_s, u"Визиты"_s);
        Set(u"tblDrugs.Caption"_s, u"Лекарства"_s);
        Set(u"qdfMain.SubTables"_s, visits + u'\r' + drugs);
        grid.resize(600, 400);
    }

    SubTablesPane& Pane() const { return grid.SubTablesBelow(); }
    /// A column of the selected sub-table, from top to bottom.
    QString Shown(const QString& field) const {
        // Rows count from 1 here. Reading them by position leaves the current row alone, and with
        // it the count in the tab's caption. A grid without a source gives an empty text.
        const std::shared_ptr<Recordset> rows = Pane().Current()->DataSource();
        QStringList texts;
        for (int i = 1; rows && i <= rows->RecordCount(); ++i)
            texts += rows->ValueAt(i, rows->FieldIndex(field)).toString();
        return texts.join(u", ");
    }
    QString Captions() const {
        QStringList captions;
        for (const StripTab* tab : Pane().Tabs().Tabs())
            captions += tab->Caption();
        return captions.join(u", ");
    }
    // Reads the label beside the selected grid, which is empty while nothing is wrong.
    QString Problem() const {
        return Pane().Current()->parent()->findChild<QLabel*>(u"lblSubProblem"_s)->text();
    }

    const QString visits = u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s;
    // Names the table by its caption; the tests still choose the tab as tblDrugs.
    const QString drugs = u"Лекарства|Многие-ко-многим|ID|=|ID||0"_s;
    MyGrid grid;
};

}  // namespace

TEST_F(SubTables, FollowTheRecord) {
    grid.OpenGrid();
    EXPECT_EQ(Shown(u"Price"_s), u"30, 10");
    // The selected tab tells the current row and the number of rows. Other tabs and an empty one
    // show the bare caption.
    EXPECT_EQ(Captions(), u"Визиты (1/2), Лекарства");
    Pane().Current()->DataSource()->MoveLast();
    EXPECT_EQ(Captions(), u"Визиты (2/2), Лекарства");

    grid.GoToRecord(u"2"_s);
    EXPECT_EQ(Shown(u"Price"_s), u"20");
    grid.GoToRecord(u"3"_s);
    EXPECT_EQ(Captions(), u"Визиты, Лекарства");

    Pane().Select(u"tblDrugs"_s);
    EXPECT_EQ(Shown(u"Drug"_s), u"Анальгин, Йод");
    EXPECT_EQ(Captions(), u"Визиты, Лекарства (1/2)");
    grid.GoToRecord(u"1"_s);
    EXPECT_EQ(Shown(u"Drug"_s), u"Йод");
    Pane().Select(u"tblVisits"_s);
    EXPECT_EQ(Shown(u"Price"_s), u"30, 10") << "not those of the record where it was left";

    grid.MainGrid().SetAllowAddNew(true);
    grid.MainGrid().GoToNewLine();
    EXPECT_EQ(Shown(u"Price"_s), QString());
    // A new record has no rows below, but the columns stay.
    EXPECT_TRUE(Pane().Current()->HasDataColumns());
}

TEST_F(SubTables, KeepNothingOfTheLastRecordWhileTheFileIsLocked) {
    Set(u"tblVisits.Totals"_s, u"Price|Сумма"_s);
    grid.OpenGrid();
    const auto total = [&] { return Pane().Current()->FindColumn(u"Price"_s)->FooterText(); };
    EXPECT_TRUE(total().contains(u"40")) << total().toStdString();

    // With no waiting time a read of the locked file fails at once, where it would otherwise hold
    // up the test.
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    Connection colleague;
    colleague.Open(path);
    colleague.File().Run("BEGIN EXCLUSIVE");
    grid.GoToRecord(u"2"_s);
    // The rows of patient 2 cannot be read, and those of patient 1 must not stand under his name,
    // nor their total of 40.
    EXPECT_EQ(Shown(u"Price"_s), QString());
    EXPECT_EQ(total(), QString());

    const auto waitForTotal = [&] {
        // The total arrives through the event loop, so events are run until it is there. The
        // deadline ends the wait if it never comes, and the empty text then fails the check.
        const QDeadlineTimer deadline(10'000);
        while (total().isEmpty() && !deadline.hasExpired())
            QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        return total();
    };
    colleague.File().Run("ROLLBACK");
    EXPECT_TRUE(waitForTotal().contains(u"20"));
    // The rows must be read before the file is locked again, so that only the total meets the
    // lock.
    grid.GoToRecord(u"1"_s);
    // Before the totals, which follow the rows when the user stays there.
    colleague.File().Run("BEGIN EXCLUSIVE");
    // Gives the total time to be tried and to fail.
    Pause(0.3);
    EXPECT_EQ(total(), QString());
    colleague.File().Run("ROLLBACK");
    // Nobody asks for it again: the pane itself has to repeat the attempt once the file is free.
    EXPECT_TRUE(waitForTotal().contains(u"40"));
}

TEST_F(SubTables, ShareTheirLinksFromBothSides) {
    Set(u"tblDrugs.SubTables"_s, u"qdfMain|Многие-ко-многим|ID|=|ID||0"_s);
    // Seen from the drugs the link table keeps its name tblMain_tblDrugs, and its two key columns
    // change their roles.
    grid.SetDbTable(u"tblDrugs"_s);
    grid.OpenGrid();
    EXPECT_EQ(Shown(u"Name"_s), u"Борис");
    grid.GoToRecord(u"2"_s);
    EXPECT_EQ(Shown(u"Name"_s), u"Вера, Борис");
    for (const QString& link : {u"MainTableID"_s, u"BoundID"_s})
        EXPECT_FALSE(Pane().Current()->FindColumn(link)->Visible());

    // Looking makes no table.
    db.Con().Execute(u"DROP TABLE tblMain_tblDrugs"_s);
    grid.OpenGrid();
    EXPECT_EQ(Shown(u"Name"_s), QString());
    EXPECT_EQ(Problem(), QString());
    // Neither order of the names may appear, as a missing link table simply means that there are
    // no links.
    EXPECT_FALSE(TableExists(u"tblDrugs_tblMain"_s) || TableExists(u"tblMain_tblDrugs"_s));
}

TEST_F(SubTables, NeverShowWhatIsHidden) {
    db.Con().Execute(u"CREATE VIEW qdfVisits AS SELECT ID, MainID FROM tblVisits"_s);
    const RecordPermissionRule ofTable{u"tblVisits"_s, u"Price"_s, u"="_s, u"10"_s,
                                       Permission::Hidden};
    const RecordPermissionRule ofView{u"qdfVisits"_s, u"ID"_s, u"="_s, u"1"_s, Permission::Hidden};
    const struct {
        QString table;
        std::vector<RecordPermissionRule> rules;
        QString shown;
    } cases[] = {
        {u"tblVisits"_s, {ofTable}, u"1, 3"_s},
        {u"qdfVisits"_s, {ofTable}, u"1, 3"_s},
        {u"qdfVisits"_s, {ofTable, ofView}, u"3"_s},
    };
    for (const auto& each : cases) {
        grid.CloseGrid();
        db.SetNoUser();
        // The view has no Notes, so there this sort cannot work. Showing the rows without it must
        // not drop the rules as well.
        Set(u"7.qdfMain.%1.GridSort"_s.arg(each.table), u"Notes"_s);
        // OR 1 = 1 brings in all three visits, so only the rules can take any away: visit 2 costs
        // 10, and the view's own rule also hides visit 1. The view lacks Price but must obey the
        // rule of its table.
        Set(u"qdfMain.SubTables"_s, each.table + u"|Один-ко-многим|MainID|=|ID|OR 1 = 1|0"_s);
        db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
        db.SetPermissions({.records = each.rules});
        grid.OpenGrid();
        EXPECT_EQ(Shown(u"ID"_s), each.shown) << each.table.toStdString();
    }
}

TEST_F(SubTables, MaskWhatIsConfidential) {
    Set(u"tblVisits.Price.Confidential"_s, u"1"_s);
    grid.OpenGrid();
    const GridControl& visits = *Pane().Current();
    // Looks at what the view draws, since the value itself remains available elsewhere.
    const QAbstractItemModel& drawn = *visits.findChild<QTableView*>()->model();
    const int price = visits.FindColumn(u"Price"_s)->ColIndex();
    EXPECT_EQ(drawn.index(0, price).data(), u"*****"_s);
}

TEST_F(SubTables, AreFoundSortedAndLaidOutAsTheyWereLeft) {
    grid.OpenGrid();
    grid.DoSort(*Pane().Current(), u"Price"_s);
    EXPECT_EQ(Shown(u"Price"_s), u"10, 30");
    EXPECT_EQ(Stored(u"1.qdfMain.tblVisits.GridSort"_s), u"Price");
    Pane().Current()->FindColumn(u"Price"_s)->SetWidth(3210);
    grid.CloseGrid();
    // The width is looked for after the grid has closed, the sort at once after DoSort.
    const QString widths = Stored(u"1.qdfMain.tblVisits.GridColWidth"_s);
    EXPECT_TRUE(widths.contains(u"Price=3210")) << widths.toStdString();

    // The summed lengths of all names and values show whether a setting was added, lost or
    // resized. Opening and closing with nothing changed must leave the sum alone.
    const QString all = u"SELECT SUM(LEN(SettingName) + LEN(SettingValue)) FROM tblSettings"_s;
    const QVariant before = Value(all);
    for (int i = 0; i < 3; ++i) {
        grid.OpenGrid();
        EXPECT_EQ(Shown(u"Price"_s), u"10, 30");
        EXPECT_EQ(Pane().Current()->FindColumn(u"Price"_s)->SortImageName(), u"imgSign");
        EXPECT_EQ(Pane().Current()->FindColumn(u"Price"_s)->Width(), 3210);
        grid.CloseGrid();
    }
    EXPECT_EQ(Value(all), before);
}

TEST_F(SubTables, ShowTheirRowsWithoutASortThatFails) {
    Set(u"1.qdfMain.tblVisits.GridSort"_s, u"Gone, Notes DESC"_s);
    // Notes holds the key, so Notes DESC puts visit 2, which costs 10, before visit 1. The unknown
    // field Gone is passed over without losing the rest of the sort.
    db.Con().Execute(u"UPDATE tblVisits SET Notes = ID"_s);
    grid.OpenGrid();
    EXPECT_EQ(Shown(u"Price"_s), u"10, 30");
    // Now the sort fails while the grid is open. The next record must still show its rows, without
    // a problem being told, and the stored sort is emptied.
    db.Con().Execute(u"ALTER TABLE tblVisits DROP COLUMN Notes"_s);
    grid.GoToRecord(u"2"_s);
    EXPECT_EQ(Shown(u"Price"_s), u"20");
    EXPECT_EQ(Problem(), QString());
    EXPECT_EQ(Stored(u"1.qdfMain.tblVisits.GridSort"_s), QString());
}

// The table above used to lose its order by such a click, and showed no mark for it.
TEST_F(SubTables, AreSortedByALongTextLikeTheTableAbove) {
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Notes LONGTEXT"_s);
    db.Con().Execute(u"UPDATE tblMain SET Notes = Name"_s);
    // The price 30 gives "visit 70" and 10 gives "visit 90", so visit 1 comes first in rising
    // order.
    db.Con().Execute(u"UPDATE tblVisits SET Notes = 'visit ' & (100 - Price)"_s);
    // An earlier order by City gives the click above something to replace.
    Set(u"1.tblMain.GridSort"_s, u"City"_s);
    grid.SetDbTable(u"tblMain"_s);
    grid.resize(1000, 600);
    grid.show();
    grid.OpenGrid();
    // Gives the heading's mark followed by the keys in the order shown, so that a mark without
    // sorting, or sorting without a mark, fails.
    const auto sortedByNotes = [](const GridControl& rows) {
        QStringList keys{rows.FindColumn(u"Notes"_s)->SortImageName()};
        for (int row = 1; row <= rows.DataSource()->RecordCount(); ++row)
            keys += rows.DataSource()->ValueAt(row, 0).toString();
        return keys.join(u' ');
    };
    user.Click(HeadingOf(*Pane().Current(), u"Notes"_s));
    EXPECT_EQ(sortedByNotes(*Pane().Current()), u"imgSign 1 2");
    user.Click(HeadingOf(*Pane().Current(), u"Notes"_s));
    EXPECT_EQ(sortedByNotes(*Pane().Current()), u"imgSignDESC 2 1");
    user.Click(HeadingOf(grid.MainGrid(), u"Notes"_s));
    // The notes are the names here: Анна, Борис and Вера have the keys 2, 3 and 1.
    EXPECT_EQ(sortedByNotes(grid.MainGrid()), u"imgSign 2 3 1");

    grid.CloseGrid();
    grid.OpenGrid();
    EXPECT_EQ(sortedByNotes(grid.MainGrid()), u"imgSign 2 3 1");
    grid.GoToRecord(u"1"_s);
    EXPECT_EQ(sortedByNotes(*Pane().Current()), u"imgSignDESC 2 1");
}

// All visits of all patients would stand under each of them.
TEST_F(SubTables, TellWhatTheyAreMissing) {
    // The cases lack, in turn, the bound field, the field above, the table and a field in the
    // condition.
    const struct {
        QString definition;
        QString named;
    } cases[] = {
        {u"tblVisits|Один-ко-многим|DoctorID|=|ID"_s, u"DoctorID"_s},
        {u"tblVisits|Один-ко-многим|MainID|=|Code"_s, u"Code"_s},
        {u"tblGone|Один-ко-многим|MainID|=|ID"_s, u"tblGone"_s},
        {u"tblVisits|Один-ко-многим|MainID|=|ID|[Gone] = 1"_s, u"Gone"_s},
    };
    for (const auto& each : cases) {
        Set(u"qdfMain.SubTables"_s, each.definition + u'\r' + drugs);
        grid.OpenGrid();
        // Chosen by position, because the table that the tab stands for may not exist.
        Pane().Tabs().Select(*Pane().Tabs().Tabs().first());
        EXPECT_EQ(Shown(u"ID"_s), QString());
        EXPECT_TRUE(Problem().contains(each.named)) << Problem().toStdString();
        Pane().Select(u"tblDrugs"_s);
        EXPECT_EQ(Shown(u"Drug"_s), u"Йод") << "the others still work";
    }
}

TEST_F(SubTables, MayBeClosedWhileTheyTellOfAStep) {
    grid.OpenGrid();
    // Holds the rows while the signal is being sent, as closing the grid lets go of them in the
    // middle of the step.
    const std::shared_ptr<Recordset> rows = Pane().Current()->DataSource();
    QObject::connect(rows.get(), &Recordset::CurrentRowChanged, &grid, [&] { grid.CloseGrid(); });
    rows->MoveLast();
    EXPECT_TRUE(grid.IsClosed());
    // The lower grids are gone when the step returns, so nothing that follows the signal may still
    // use them.
    EXPECT_TRUE(Pane().Grids().isEmpty());
}

TEST_F(SubTables, ComeBackAfterTablesWereChanged) {
    grid.OpenGrid();
    Pane().Select(u"tblDrugs"_s);
    grid.CloseSubTables(u"*"_s);
    EXPECT_EQ(Captions(), QString());
    // The tabs are built again when the grid next deals with its current row, and drugs, chosen
    // before the close, is selected once more.
    grid.RowColChange();
    EXPECT_EQ(Captions(), u"Визиты, Лекарства (1/1)");
}
