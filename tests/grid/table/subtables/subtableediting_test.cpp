/*
 * Checks editing in the grids below a table, which show what belongs to its current record: visits
 * bound by a field, and drugs bound through a link table. A test opens qdfMain, types or presses a
 * button below, and then looks at the database, the messages told and the place in both grids. A
 * typed row stays pending until it is committed, and moving above, choosing another tab or closing
 * the table tries that first. Several tests add a unique index on Price, so that a second 20 is
 * refused. Left() gives the keys of patients, visits and links, where 12 is patient 1 with drug 2.
 */
#include "db/rows/formstate.h"
#include "grid/editing/records.h"
#include "grid/table/commands/toolbarmenu.h"
#include "grid/table/subtables/subtablespane.h"
#include "sql/fieldtypes.h"
#include "ui/controls/find.h"
#include "ui/controls/tabstrip.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// The helpers look up the lower grid anew at each call, because choosing another tab changes which
// grid it is. They need an open table with sub-tables.
struct RowsBelow : Records {
    GridControl& Below() const { return *grid.GetCurrentSubGrid(); }
    // Searches from the parent of the lower grid, so the button found is that of the selected tab.
    QPushButton& Button(const QString& name) const {
        return *Below().parent()->findChild<QPushButton*>(u"cmdSub"_s + name);
    }
    /// "Add Edit Delete", as far as they can be pressed.
    QString Enabled() const {
        QStringList names;
        for (const QString& name : {u"Add"_s, u"Edit"_s, u"Delete"_s})
            if (Button(name).isEnabled())
                names += name;
        return names.join(u' ');
    }
    // Leaves the row pending: a test that wants it saved must commit it or move away.
    void Write(const QString& field, const QString& text) {
        Below().SetCol(Below().FindColumn(field)->ColIndex());
        EXPECT_TRUE(Below().SetEditActive(true));
        Below().SetEditText(text);
    }
};

}  // namespace

TEST_F(RowsBelow, BelongToTheRecordWhereTheyWereBegun) {
    Open(u"qdfMain"_s);
    Button(u"Add"_s).click();
    EXPECT_EQ(Below().Columns(Below().Col()).DataField(), u"Price");
    Write(u"Price"_s, u"77"_s);
    Type(grid.MainGrid(), Qt::Key_Down);
    EXPECT_EQ(Current(u"ID"_s), u"2");
    // The visit is saved before the table above moves on, with the key of patient 1, under whom it
    // was begun, and not of patient 2, who is current by now.
    EXPECT_EQ(Value(u"SELECT MainID FROM tblVisits WHERE Price = 77"_s), 1);
    EXPECT_FALSE(grid.HasPendingEdit());
}

// Else the patient would be told that he has no appointment.
TEST_F(RowsBelow, ShowAVisitThatAColleagueHasJustBooked) {
    for (int i = 0; i < 40; ++i)
        db.Con().Execute(u"INSERT INTO tblVisits (MainID, Price) VALUES (1, 50)"_s);
    Open(u"qdfMain"_s);
    grid.DoSort(Below(), u"Price"_s);
    const int line = Below().Row();
    // 5 sorts before the other prices, 10, 30 and 50, so the new visit comes first in the list.
    db.Con().Execute(u"INSERT INTO tblVisits (MainID, Price) VALUES (1, 5)"_s);
    grid.RquerySub();
    // The grid stays on the same visit, which is now one line lower because the new one stands
    // above it.
    EXPECT_EQ(Below().Row(), line + 1);
}

TEST_F(RowsBelow, AreRefusedUnderARecordThatWasDeletedMeanwhile) {
    Open(u"qdfMain"_s);
    Button(u"Add"_s).click();
    Write(u"Price"_s, u"77"_s);
    Connection colleague;
    colleague.Open(path);
    // The row below still holds the key of patient 1, so saving it now would leave a visit without
    // a patient.
    colleague.Execute(u"DELETE FROM tblMain WHERE ID = 1"_s);
    EXPECT_FALSE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblVisits WHERE Price = 77"_s), 0);
    // A refused row stays pending. It is dropped here so that closing the table does not try to
    // save it again.
    Below().DiscardRow();
}

TEST_F(RowsBelow, SaveALinksOwnFieldAsAChangeOfTheLink) {
    db.Con().Execute(u"ALTER TABLE tblMain_tblDrugs ADD COLUMN Dose INTEGER"_s);
    db.Con().Execute(
        u"CREATE TABLE tblUpdatesHistory (UpdateTime DATETIME, TableName TEXT(50), FieldName "
        "TEXT(50), OldValue LONGTEXT, NewValue LONGTEXT, KeyFieldID INTEGER, UserID INTEGER)"_s);
    db.SetUpdatesHistoryOn(true);
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    // This makes every drug read-only, as all keys are above 0. Dose is a field of the link table,
    // so it must stay open to typing.
    db.SetPermissions(
        {.records = {{u"tblDrugs"_s, u"ID"_s, u">"_s, u"0"_s, Permission::ReadOnly}}});
    Open(u"qdfMain"_s);
    grid.SubTablesBelow().Select(u"tblDrugs"_s);
    EXPECT_TRUE(Button(u"Edit"_s).isEnabled());
    Write(u"Dose"_s, u"5"_s);
    EXPECT_TRUE(grid.CommitPending());
    // Patient 1 has two links and patient 2 one; a sum of 5 shows that the dose went to one of
    // them.
    EXPECT_EQ(Value(u"SELECT SUM(Dose) FROM tblMain_tblDrugs"_s), 5);
    EXPECT_EQ(Value(u"SELECT TableName & '.' & FieldName FROM tblUpdatesHistory"_s),
              u"tblMain_tblDrugs.Dose"_s);
    db.SetUpdatesHistoryOn(false);
}

TEST_F(RowsBelow, KeepALinksOwnFieldFromWhomItsRulesExclude) {
    db.Con().Execute(u"DROP TABLE tblMain_tblDrugs"_s);
    db.Con().Execute(
        u"CREATE TABLE tblMain_tblDrugs (MainTableID INTEGER, BoundID INTEGER, Dose INTEGER, "
        "PairID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY)"_s);
    // Each link starts with the drug's number as its dose, so the doses are 1 and 2.
    for (const int drug : {1, 2})
        db.Con().Execute(
            u"INSERT INTO tblMain_tblDrugs (MainTableID, BoundID, Dose) VALUES (1, %1, %1)"_s.arg(
                drug));
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    const QString pairs = u"tblMain_tblDrugs"_s;
    // The order matters, because the doses carry over from case to case. A read-only field leaves
    // 1 and 2. A rule for records with dose 1 then protects the first link while the second
    // becomes 7. Without rules the first becomes 5 as well.
    const std::pair<PermissionRules, QString> cases[] = {
        {{.fields = {{pairs, u"Dose"_s, Permission::ReadOnly}}}, u"12"_s},
        {{.records = {{pairs, u"Dose"_s, u"="_s, u"1"_s, Permission::ReadOnly}}}, u"17"_s},
        {{}, u"57"_s},
    };
    for (const auto& [rules, doses] : cases) {
        db.SetPermissions(rules);
        Open(u"qdfMain"_s);
        grid.SubTablesBelow().Select(u"tblDrugs"_s);
        user.Click(CellOf(Below(), 0, u"Dose"_s));
        // Down leaves the first link and so saves it; Up does the same for the second.
        user.Keys(u"'5' Down '7' Up"_s);
        EXPECT_EQ(Value(u"SELECT MIN(Dose) & '' & MAX(Dose) FROM tblMain_tblDrugs "
                        "WHERE MainTableID = 1"_s),
                  doses);
    }
}

TEST_F(RowsBelow, AreReachedByTabFromTheirTabs) {
    Open(u"qdfMain"_s);
    grid.SubTablesBelow().Tabs().setFocus();
    user.Press(Qt::Key_Tab);
    EXPECT_TRUE(Below().isAncestorOf(grid.focusWidget()));
}

TEST_F(RowsBelow, AreEnteredAtTheEmptyLineWhenThereAreNone) {
    Open(u"qdfMain"_s);
    // The last patient, number 3, has neither visits nor drugs.
    grid.MoveLast();
    grid.SubTablesBelow().Tabs().setFocus();
    user.Press(Qt::Key_Tab);
    EXPECT_EQ(Below().GetAddState(), GridControl::OnEmptyLine);
}

TEST_F(RowsBelow, AreLeftByOneTabWhenThereAreNone) {
    Open(u"qdfMain"_s);
    grid.MoveLast();
    grid.SubTablesBelow().Select(u"tblDrugs"_s);
    Type(Below(), Qt::Key_Tab);
    // A link without fields of its own has nothing to type, so Tab does not stop at cells but goes
    // on to the buttons.
    EXPECT_EQ(grid.focusWidget(), &Button(u"Add"_s));
}

TEST_F(RowsBelow, AreForgottenWithTheRecordAbove) {
    Open(u"qdfMain"_s);
    Write(u"Price"_s, u"77"_s);
    // Deletes the patient while the visit below is still pending. The next patient becomes
    // current, and the same is done to him.
    Press(u"Delete"_s);
    Button(u"Add"_s).click();
    Write(u"Price"_s, u"78"_s);
    Press(u"Delete"_s);
    // Visits and links go with their patients. A pending visit that was saved after all would show
    // as a key in the middle part.
    EXPECT_EQ(Left(), u"3||") << "none was written for a record that is gone";
}

TEST_F(RowsBelow, KeepTheRecordAboveWhileTheyAreRefused) {
    db.Con().Execute(u"CREATE UNIQUE INDEX Price ON tblVisits (Price)"_s);
    Open(u"qdfMain"_s);
    // 20 is the price of patient 2's visit, so the unique index refuses it here.
    Write(u"Price"_s, u"20"_s);
    Type(grid.MainGrid(), Qt::Key_Down);
    // One message is expected, whichever way it is told: a refusal must not be reported twice.
    EXPECT_EQ(told.errors.size() + told.boxes.size(), 1);
    EXPECT_EQ(Current(u"ID"_s), u"1");
    EXPECT_EQ(Below().FindColumn(u"Price"_s)->Text(), u"20") << "the user can still mend it";

    grid.SubTablesBelow().Select(u"tblDrugs"_s);
    EXPECT_TRUE(Below().FindColumn(u"Price"_s)) << "nor is another tab shown";
    // Once the refused row is dropped, nothing holds the table above, and the same key moves it.
    Below().DiscardRow();
    Type(grid.MainGrid(), Qt::Key_Down);
    EXPECT_EQ(Current(u"ID"_s), u"2");
}

TEST_F(RowsBelow, ARefusedRowGetsTheKeyboardBackWhereverTheClickWent) {
    db.Con().Execute(u"CREATE UNIQUE INDEX Price ON tblVisits (Price)"_s);
    db.Con().Execute(u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s);
    Open(u"qdfMain"_s);
    grid.SetFilterBarVisible(true);
    GridControl& above = grid.MainGrid();
    QWidget& filters = *grid.findChild<GridControl*>(u"grdFilters"_s);
    // The click goes to the same record above, to another record and to the filter bar, since each
    // takes the keyboard in its own way.
    for (const Spot& elsewhere :
         {CellOf(above, 0, u"City"_s), CellOf(above, 1, u"City"_s), Spot(filters)}) {
        user.Click(Button(u"Add"_s));
        user.Type(u"20"_s);
        user.Click(elsewhere);
        // Lets events queued by the click run, so that Escape is pressed after the keyboard has
        // settled.
        QCoreApplication::processEvents();
        user.Press(Qt::Key_Escape);
        // Escape can undo the new row only if the keyboard is back in it, so this state proves
        // where the focus was.
        EXPECT_EQ(Below().GetAddState(), GridControl::OnEmptyLine);
    }
    user.Click(CellOf(above, 0, u"Name"_s));
    // Анна is the name of patient 2, so the row above is refused by its own unique index and must
    // get the keyboard back likewise.
    user.Type(u"Анна"_s);
    user.Click(filters);
    EXPECT_FALSE(grid.CommitPending());
    user.Press(Qt::Key_Escape);
    EXPECT_EQ(Current(u"Name"_s), u"Вера");
}

TEST_F(RowsBelow, LoseOnlyThemselvesWhenTheTableCloses) {
    db.Con().Execute(u"CREATE UNIQUE INDEX Price ON tblVisits (Price)"_s);
    Open(u"qdfMain"_s);
    GridControl& above = grid.MainGrid();
    ASSERT_TRUE(above.FindColumn(u"Name"_s)->SetText(u"Яна"_s));
    Write(u"Price"_s, u"20"_s);
    // Typing below has not saved the row above, so both are pending when the table closes.
    EXPECT_TRUE(above.HasPendingEdit());
    grid.CloseGrid();
    // The row above is saved even though the one below is refused; the user is told of the loss.
    EXPECT_EQ(Value(u"SELECT Name FROM tblMain WHERE ID = 1"_s), u"Яна"_s);
    EXPECT_TRUE(told.boxes.contains(u"Изменения последней строки не сохранены."));
}

TEST_F(RowsBelow, ShowAboveWhatTheirTriggersDid) {
    Recordset triggers;
    // Fields have to be appended before Open, and their order gives the indexes 0 to 2 used below.
    for (const QString& field : {u"TurnOn"_s, u"When"_s, u"Sql"_s})
        triggers.AppendField(field, Ado::VarChar);
    triggers.Open();
    triggers.AddNew();
    triggers.Fields(0).SetValue(u"1"_s);
    triggers.Fields(1).SetValue(u"WhenInsert"_s);
    // <MainID> is filled from the visit that is inserted, so the trigger changes the patient to
    // whom it belongs.
    triggers.Fields(2).SetValue(u"UPDATE tblMain SET City = 'Тверь' WHERE ID = <MainID>"_s);
    triggers.Update();
    db.StoreSetting(u"tblVisits.Triggers"_s,
                    RecordsetToXml(&triggers, {.recordTag = u"Trigger"_s}));
    Open(u"qdfMain"_s);
    grid.GoToRecord(u"2"_s);
    Button(u"Add"_s).click();
    Write(u"Price"_s, u"77"_s);
    EXPECT_TRUE(grid.CommitPending());
    // The table above shows the trigger's work only after pending events have run.
    QCoreApplication::processEvents();
    EXPECT_EQ(Current(u"ID"_s) + Current(u"City"_s), u"2Тверь");
    EXPECT_EQ(Below().FindColumn(u"Price"_s)->Text(), u"77") << "the user's place is kept";

    // He goes on in a visit that a colleague has just deleted.
    Button(u"Add"_s).click();
    Write(u"Price"_s, u"78"_s);
    // 20 was patient 2's first visit. It is gone from the file but still stands in the grid, where
    // it can be clicked.
    db.Con().Execute(u"DELETE FROM tblVisits WHERE Price = 20"_s);
    // Nothing has been told so far, so the single message below must come from the click.
    EXPECT_EQ(told.boxes, QStringList());
    user.Click(CellOf(Below(), 0, u"Price"_s));
    QCoreApplication::processEvents();
    EXPECT_EQ(told.boxes, QStringList(DbError::ChosenRowGone().Text()));
}

TEST_F(RowsBelow, AreChangedByThoseWhoMay) {
    // Stores the definition with nobody signed in, then signs the same user in again, so that Open
    // runs under the rights being tested.
    const auto open = [&](const QString& definition) {
        const CDb::User user = db.SignedIn();
        db.SetNoUser();
        db.StoreSetting(u"qdfMain.SubTables"_s, definition);
        db.SetUser(user);
        Open(u"qdfMain"_s);
        return Enabled();
    };
    const QString visits = u"tblVisits|Один-ко-многим|MainID|=|ID||"_s;
    // The last part of a definition is its read-only flag: 1 closes the whole sub-table, whoever
    // looks at it.
    EXPECT_EQ(open(visits + u'1'), u"");
    EXPECT_FALSE(Below().AllowUpdate());
    EXPECT_EQ(open(u"tblDrugs|Многие-ко-многим|ID|=|ID||0"_s), u"Add Delete")
        << "a link has nothing to type";
    EXPECT_EQ(open(visits + u'0'), u"Add Edit Delete");
    grid.GoToRecord(u"3"_s);
    EXPECT_EQ(Enabled(), u"Add") << "there is no visit";
    grid.MainGrid().GoToNewLine();
    // The new line above has no record yet to which a visit could belong.
    EXPECT_EQ(Enabled(), u"");

    // The stored toolbar takes Add away. Delete is not named in it and stays.
    db.StoreSetting(u"1.tblVisits.ToolbarFullString"_s, u"Add||||1|0|||~Edit||||1|1|||"_s);
    EXPECT_EQ(open(visits + u'0'), u"Edit Delete");
    // Without the button the empty line must go too, else a visit could still be added by typing.
    EXPECT_FALSE(Below().AllowAddNew());

    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions(
        {.records = {{u"tblVisits"_s, u"Price"_s, u"="_s, u"30"_s, Permission::ReadOnly}}});
    // User 7 does not get the toolbar stored for 1, so Add is back. Edit is off because the
    // current visit costs 30 and is read-only by the rule.
    EXPECT_EQ(open(visits + u'0'), u"Add Delete");
    // Delete can be pressed on a protected visit, but it removes nothing.
    Button(u"Delete"_s).click();
    EXPECT_EQ(Left(), u"1 2 3|1 2 3|11 12 22");
    // The last visit costs 10, so the rule does not touch it and Edit returns.
    Below().DataSource()->MoveLast();
    EXPECT_EQ(Enabled(), u"Add Edit Delete");

    db.SetUser({.id = 1, .name = u"Гость"_s, .role = CDb::guestRole.toString()});
    EXPECT_EQ(open(visits + u'0'), u"");
}

TEST_F(RowsBelow, FollowAToolbarThatIsChangedWhileTheyAreOpen) {
    Open(u"qdfMain"_s);
    EXPECT_EQ(Enabled(), u"Add Edit Delete");
    db.StoreSetting(u"1.tblVisits.ToolbarFullString"_s, u"Add||||1|0|||~Edit||||1|1|||"_s);
    // Makes the open grids read the setting again; an empty setting below brings the usual buttons
    // back.
    RebuildAllToolbars();
    EXPECT_EQ(Enabled(), u"Edit Delete");
    EXPECT_FALSE(Below().AllowAddNew());
    db.StoreSetting(u"1.tblVisits.ToolbarFullString"_s, {});
    RebuildAllToolbars();
    EXPECT_EQ(Enabled(), u"Add Edit Delete");
}

TEST_F(RowsBelow, AreDeleted) {
    Open(u"qdfMain"_s);
    Button(u"Delete"_s).click();
    // The question names the record by key and contents, here the price 30. value() gives an empty
    // text if nothing was asked, so the check fails without a crash.
    EXPECT_EQ(told.questions.value(0),
              u"Удалить текущую запись (ID=1) из таблицы \"tblVisits\" (tblVisits)?\n\n30");
    EXPECT_EQ(Left(), u"1 2 3|2 3|11 12 22");
    EXPECT_EQ(Below().FindColumn(u"Price"_s)->Text(), u"10");

    // Links patient 1 to drug 1 a second time, so that one row chosen for deletion stands for two
    // links.
    db.Con().Execute(u"INSERT INTO tblMain_tblDrugs (MainTableID, BoundID) VALUES (1, 1)"_s);
    grid.SubTablesBelow().Select(u"tblDrugs"_s);
    Below().SetSelBookmarks({Below().Bookmark()});
    Type(Below(), Qt::Key_Delete);
    EXPECT_TRUE(told.questions.value(1).endsWith(u"(всего ссылок: 2)."));
    // Both links 11 are gone, as the question announced.
    EXPECT_EQ(Left(), u"1 2 3|2 3|12 22") << "only the link goes";
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblDrugs"_s), 2);
}

TEST_F(RowsBelow, AreLinkedByChoice) {
    // Without the link table the tab must still open, and the first choice has to create it.
    db.Con().Execute(u"DROP TABLE tblMain_tblDrugs"_s);
    Open(u"qdfMain"_s);
    grid.SubTablesBelow().Select(u"tblDrugs"_s);
    // Returns a step to be run later, because the window with the list does not exist until Add
    // has been pressed. It marks the rows from the given one to the second: choose(1) takes both
    // drugs, choose(2) only Йод.
    const auto choose = [](int row) {
        return [row] {
            MyGrid& list = *FindWindow(u"frmTable"_s)->findChild<MyGrid*>(u"mgrdMain"_s);
            QList<QVariant> marked;
            for (int i = row; i <= 2; ++i)
                marked += list.MainRecordset()->BookmarkAt(i);
            list.MainGrid().SetSelBookmarks(marked);
            list.Choose();
        };
    };
    const auto add = [&] { Button(u"Add"_s).click(); };
    RunProgram({add, choose(2)});
    EXPECT_EQ(Left(), u"1 2 3|1 2 3|12") << "the first link makes its table";
    EXPECT_EQ(Below().FindColumn(u"Drug"_s)->Text(), u"Йод");
    EXPECT_FALSE(Below().FindColumn(u"BoundID"_s)->Visible());

    grid.GoToRecord(u"3"_s);
    RunProgram({add, choose(1)});
    EXPECT_EQ(Left(), u"1 2 3|1 2 3|12 31 32");
    // When several are linked at once, the first of them becomes current.
    EXPECT_EQ(Below().FindColumn(u"Drug"_s)->Text(), u"Анальгин");
    RunProgram({add, choose(2)});
    EXPECT_EQ(Below().FindColumn(u"Drug"_s)->Text(), u"Йод") << "the one just chosen";
    EXPECT_EQ(Left(), u"1 2 3|1 2 3|12 31 32") << "a second link would be deleted with the first";
}

namespace {

/// While the user reads, the table is closed: others need it for themselves.
struct ClosingBoxes : MessageLog {
    // Every question is answered with yes, so the deletions go on after the table has closed.
    explicit ClosingBoxes(MyGrid& grid) : grid(grid) { answer = true; }

    bool AskYesNo(const QString& question, const QString& title) override {
        // Closes before the message is recorded, so the code that asked returns to a grid that is
        // already closed.
        grid.CloseGrid();
        return MessageLog::AskYesNo(question, title);
    }
    void ShowMessage(const QString& text, Icon icon, const QString& title) override {
        grid.CloseGrid();
        MessageLog::ShowMessage(text, icon, title);
    }

    MyGrid& grid;
};

}  // namespace

TEST_F(RowsBelow, CanBeClosedByWhateverIsTold) {
    db.Con().Execute(u"CREATE UNIQUE INDEX Price ON tblVisits (Price)"_s);
    // Takes the messages from here on in place of the fixture's own log.
    ClosingBoxes boxes(grid);
    // Each message closes the table, so it has to be opened again before the next step.
    const auto open = [&](const QString& subTable) {
        Open(u"qdfMain"_s);
        grid.SubTablesBelow().Select(subTable);
    };
    open(u"tblVisits"_s);
    Write(u"Price"_s, u"20"_s);
    EXPECT_FALSE(grid.CommitPending());
    EXPECT_TRUE(boxes.boxes.last().startsWith(u"Значение 20")) << "the others tell of the close";
    open(u"tblVisits"_s);
    Button(u"Delete"_s).click();
    open(u"tblDrugs"_s);
    Button(u"Delete"_s).click();
    // The visit and the link were deleted although the table closed during the question.
    EXPECT_EQ(Left(), u"1 2 3|2 3|12 22");
    open(u"tblVisits"_s);
    // Two patients are marked, and both must go although the grid that held the marks closes
    // before the answer.
    Mark({1, 2});
    Press(u"Delete"_s);
    EXPECT_EQ(Left(), u"3||");
}

TEST_F(RowsBelow, HaveNoButtonsWhenReadOnlyAndStoreNoLayoutForALook) {
    db.StoreSetting(u"qdfMain.SubTables"_s,
                    u"tblVisits|Один-ко-многим|MainID|=|ID||1\r"
                    "tblDrugs|Многие-ко-многим|ID|=|ID||0"_s);
    Open(u"qdfMain"_s);
    EXPECT_FALSE(Button(u"Add"_s).isVisible());
    grid.SubTablesBelow().Select(u"tblDrugs"_s);
    EXPECT_TRUE(Button(u"Add"_s).isVisible());
    grid.CloseGrid();
    // The pattern finds column settings of any user and table: opening, choosing a tab and closing
    // must store none.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings WHERE SettingName LIKE '%.GridCol%'"_s), 0);
}
