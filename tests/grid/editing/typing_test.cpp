/*
 * Drives a table by clicks and keys and then asks the database, so that a test covers the whole
 * way from the keyboard to the stored value. Typed text stays pending in its row until the cursor
 * leaves that row, which is why key strings here often end in Up or Down. Settings and rights are
 * written before the table they concern is opened. Hints are read from told, the quiet ones from
 * its statuses and the loud ones from its boxes.
 */
#include "db/queries/levelvalues.h"
#include "db/settings/tablesettings.h"
#include "grid/editing/records.h"
#include "grid/table/subtables/subtablespane.h"
#include "ui/controls/treebox.h"

#include <QApplication>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

/// Works a table by clicks and keys alone, and reads from the file what came of it.
struct Typing : Records {
    // Looked up anew at each call and dereferenced at once, so a table with a subtable has to be
    // open.
    GridControl& Below() const { return *grid.GetCurrentSubGrid(); }
    /// "Add" then begins in the name.
    void OpenWithNameFirst(const QString& table) {
        Open(table);
        rows.FindColumn(u"Born"_s)->SetVisible(false);
    }
    QString Text(const QString& sql) { return Value(sql).toString(); }

    GridControl& rows = grid.MainGrid();
};

}  // namespace

TEST_F(Typing, FollowsAClickIntoTheSubTable) {
    Open(u"qdfMain"_s);
    user.Click(CellOf(rows, 0, u"Name"_s));
    user.Click(CellOf(Below(), 1, u"Price"_s));
    // Enter ends the edit of the cell; Up leaves the second visit and so writes it.
    user.Keys(u"'1500' Enter Up"_s);
    EXPECT_EQ(Value(u"SELECT Price FROM tblVisits WHERE ID = 2"_s), 1500);

    user.Click(CellOf(rows, 0, u"Name"_s));
    // The selector marks the whole row, so Delete removes the visit instead of emptying a cell.
    // The question is answered with yes by the fixture.
    user.Click(SelectorOf(Below(), 0));
    user.Press(Qt::Key_Delete);
    EXPECT_EQ(Left(), u"1 2 3|2 3|11 12 22");
    // The name was clicked last in the main table; the key must not have reached it there.
    EXPECT_EQ(Text(u"SELECT Name FROM tblMain WHERE ID = 1"_s), u"Вера");
}

TEST_F(Typing, ACharacterWithoutPlaceInTheMaskLeavesTheCellAsItWas) {
    db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN Phone TEXT(20)"_s);
    // The stored number already fits the mask, so a change could only come from the key.
    db.Con().Execute(u"UPDATE tblVisits SET Phone = '+7 (111) 22'"_s);
    Set(u"tblVisits.Phone.EditMask"_s, u"+7 (###) ##"_s);
    Open(u"tblVisits"_s);
    user.Click(CellOf(rows, 0, u"Phone"_s));
    user.Keys(u"'ж' Down"_s);
    EXPECT_EQ(Text(u"SELECT Phone FROM tblVisits WHERE ID = 1"_s), u"+7 (111) 22");
    EXPECT_TRUE(told.statuses.join(u'|').contains(u"Не допустимый"));
    // A wrong character is worth a hint in the status line, not a box that interrupts the typing.
    EXPECT_EQ(told.boxes + told.errors, QStringList());
}

TEST_F(Typing, DeleteEmptiesACellUntilEscape) {
    db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN Seen DATETIME"_s);
    const struct {
        QString field, keys, required, stored, said;
    } cases[] = {
        {u"Price"_s, u"Delete Esc Down"_s, u"0"_s, u"30"_s, {}},
        {u"Price"_s, u"Delete Down"_s, u"0"_s, {}, {}},
        {u"Price"_s, u"Delete Down"_s, u"1"_s, u"30"_s, u"обязательное"_s},
        {u"Seen"_s, u"Delete Down"_s, u"0"_s, {}, {}},
        {u"Notes"_s, u"Delete Down"_s, u"0"_s, {}, {}},
        {u"ID"_s, u"Delete Down"_s, u"0"_s, u"1"_s, u"заполняется само"_s},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE((each.field + u' ' + each.keys + each.required).toStdString());
        // Earlier passes emptied these cells. Filling Price again matters for the later fields
        // too, because Price stays required after the third case and an empty one could hold up
        // the row.
        db.Con().Execute(
            u"UPDATE tblVisits SET Price = 30, Notes = 'Кашель', Seen = #1990-03-05#"_s);
        Set(u"tblVisits.%1.Required"_s.arg(each.field), each.required);
        Open(u"tblVisits"_s);
        told.statuses.clear();
        user.Click(CellOf(rows, 0, each.field));
        user.Keys(each.keys);
        // Joining with an empty text turns NULL into one, so an emptied number, date or long text
        // all compare equal to an empty stored.
        EXPECT_EQ(Text(u"SELECT %1 & '' FROM tblVisits WHERE ID = 1"_s.arg(each.field)),
                  each.stored);
        // An empty text is contained in any other, so cases without a message ask nothing of the
        // status line.
        EXPECT_TRUE(told.statuses.join(u'|').contains(each.said));
    }
}

TEST_F(Typing, ALongTextKeepsItsCaretInSight) {
    Open(u"tblVisits"_s);
    user.Click(CellOf(rows, 2, u"Notes"_s));
    for (int line = 0; line < 12; ++line) {
        user.Type(u"Жалоб нет, состояние хорошее, сон спокойный"_s);
        // Lets the editor grow and scroll before the place of its caret is measured.
        QCoreApplication::processEvents();
        const auto* memo = qobject_cast<QPlainTextEdit*>(QApplication::focusWidget());
        ASSERT_TRUE(memo);
        // The visible region is what the surrounding widgets leave of the viewport, so a caret
        // inside the editor but cut off by the grid fails here. Both rectangles are in viewport
        // coordinates.
        EXPECT_TRUE(memo->viewport()->visibleRegion().boundingRect().contains(memo->cursorRect()))
            << line;
        // Return and Shift+Return take turns, and both have to break the line. Only Ctrl+Enter
        // below ends the edit.
        user.Press(Qt::Key_Return, line % 2 ? Qt::NoModifier : Qt::ShiftModifier);
    }
    user.Keys(u"Ctrl+Enter Up"_s);
    // One break follows each of the twelve texts, six by either key, and none may be lost or
    // doubled on the way to the file.
    EXPECT_EQ(Text(u"SELECT Notes FROM tblVisits WHERE ID = 3"_s).count(u"\r\n"), 12);
}

TEST_F(Typing, TheFirstKeySaysWhyACellStaysClosed) {
    Set(u"tblMain.Caption"_s, u"Пациенты"_s);
    Set(u"qdfMain.NameCalc.Caption"_s, u"Длина"_s);
    // Replaces the two links of the fixture, so the visits are the only subtable here.
    Set(u"qdfMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID||1"_s);
    Set(u"tblVisits.Caption"_s, u"Визиты"_s);
    const struct {
        QString table, setting, field, said;
    } cases[] = {
        {u"qdfMain"_s, {}, u"Name"_s, {}},
        {u"qdfMain"_s, {}, u"NameCalc"_s, u"Поле 'Длина' вычисляется"_s},
        {u"tblMain"_s, u"tblMain.EditInForm"_s, u"Name"_s, u"меняют в карточке"_s},
        {u"qdfMain"_s, {}, u"Price"_s, u"в таблице 'Визиты'"_s},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.field.toStdString());
        if (!each.setting.isEmpty())
            Set(each.setting, u"1"_s);
        Open(each.table);
        GridControl& typedIn = each.field == u"Price" ? Below() : rows;
        user.Click(CellOf(typedIn, 0, each.field));
        // The click may have said something too; only what the key brings about counts.
        told.statuses.clear();
        user.Type(u"5"_s);
        // The cell opens exactly when there is no reason to name. The first case is the open cell
        // to compare with.
        EXPECT_EQ(typedIn.EditActive(), each.said.isEmpty());
        EXPECT_TRUE(told.statuses.join(u'|').contains(each.said))
            << told.statuses.join(u'|').toStdString();
        // Leaves nothing half typed for the next Open.
        user.Keys(u"Esc Esc"_s);
        if (!each.setting.isEmpty())
            Set(each.setting, u"0"_s);
    }
}

TEST_F(Typing, TheFirstKeySaysWhoMayChangeALockedRow) {
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    // The rule looks at the name but locks the whole row: the first patient is Вера, so her city
    // is closed as well.
    db.SetPermissions(
        {.records = {{u"tblMain"_s, u"Name"_s, u"="_s, u"Вера"_s, Permission::ReadOnly}}});
    Open(u"tblMain"_s);
    user.Click(CellOf(rows, 0, u"City"_s));
    user.Type(u"Т"_s);
    EXPECT_FALSE(rows.EditActive());
    EXPECT_TRUE(told.statuses.join(u'|').contains(u"Обратитесь к администратору"));
}

TEST_F(Typing, ARefusedRowNamesItsFieldsAsTheHeadingsDo) {
    // Born may not be NULL, and only the name gets typed, so it is the database that refuses the
    // row.
    db.Con().Execute(
        u"CREATE TABLE tblCards (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
        u"Name TEXT(9), Born DATETIME NOT NULL)"_s);
    Set(u"tblCards.Born.Caption"_s, u"Родился"_s);
    Open(u"tblCards"_s);
    Press(u"Add"_s);
    user.Keys(u"'Ия' Enter"_s);
    EXPECT_FALSE(grid.CommitPending());
    // The one box names the field by its caption Родился; the user never sees the name Born in the
    // table.
    EXPECT_EQ(told.boxes.join(u'|'), u"Поле 'Родился' должно быть заполнено.");
    // The refused row is still being edited, so it is given up before the fixture goes.
    rows.DiscardRow();
}

TEST_F(Typing, ARequiredFieldThatIsClosedToTheUserStopsNothing) {
    db.Con().Execute(u"UPDATE tblMain SET City = NULL"_s);
    Set(u"tblMain.City.Required"_s, u"1"_s);
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    // With RW the user could fill the empty city, so the row is held back and the name stays Вера.
    // With RO he has no way to fill it; the demand is dropped and Ия is saved.
    for (const auto& [right, name] : {std::pair(u"RW"_s, u"Вера"_s), {u"RO"_s, u"Ия"_s}}) {
        db.SetPermissions(PermissionRules::FromText(u"tblMain|City|"_s + right, {}));
        Open(u"tblMain"_s);
        user.Click(CellOf(rows, 0, u"Name"_s));
        user.Keys(u"'Ия' Down"_s);
        EXPECT_EQ(Text(u"SELECT Name FROM tblMain WHERE ID = 1"_s), name);
        rows.DiscardRow();
    }
}

TEST_F(Typing, ANewRowIsSavedOnlyWhenSomethingWasEntered) {
    Set(u"tblMain.City.DefaultValue"_s, u"Тверь"_s);
    OpenWithNameFirst(u"qdfMain"_s);
    Press(u"Add"_s);
    user.Press(Qt::Key_Escape);
    user.Click(CellOf(rows, 0, u"Name"_s));
    // The button belongs to the pane around the sub grid, so it is sought from the parent of that
    // grid.
    Below().parent()->findChild<QPushButton*>(u"cmdSubAdd"_s)->click();
    for (int i = 0; i < 3; ++i)
        Press(u"Add"_s);
    // The default city alone does not count as entered. Add with Escape, a new visit and three
    // times Add leave no record behind.
    EXPECT_EQ(Left(), u"1 2 3|1 2 3|11 12 22");
    user.Keys(u"'Нина' Up"_s);
    // The number 4 shows that the abandoned rows used up none, and the default city is stored
    // along with the typed name.
    EXPECT_EQ(Text(u"SELECT Name & City FROM tblMain WHERE ID = 4"_s), u"НинаТверь");
}

TEST_F(Typing, DefaultsFollowTheRowUntilTheUserDecides) {
    Set(u"tblMain.City.DefaultValue"_s, u"FORMULA: [Name] & '!'"_s);
    OpenWithNameFirst(u"tblMain"_s);
    // The city is worked out from the name. It follows when Нов becomes Стар, but a city that was
    // typed stays Клин, and one that was emptied stays empty: both are decisions of the user.
    const std::pair<QString, QString> cases[] = {
        {u"'Нов'"_s, u"Нов!"_s},
        {u"'Нов' Tab Shift+Tab 'Стар'"_s, u"Стар!"_s},
        {u"'Нов' Tab 'Клин' Shift+Tab 'Стар'"_s, u"Клин"_s},
        {u"'Нов' Tab F2 Delete"_s, QString()}};
    for (const auto& [keys, city] : cases) {
        Press(u"Add"_s);
        user.Keys(keys + u" Up"_s);
        EXPECT_EQ(Text(u"SELECT TOP 1 City FROM tblMain ORDER BY ID DESC"_s), city)
            << keys.toStdString();
    }
    // Whoever corrects an old record fills in nothing else.
    user.Click(CellOf(rows, 6, u"Name"_s));
    user.Keys(u"'Ия' Tab Tab Up"_s);
    // Three patients and four added rows make seven, so position 6 is the record with ID 7, whose
    // city the last case left empty. Were the default applied to old records, the result would be
    // ИяИя!.
    EXPECT_EQ(Text(u"SELECT Name & City FROM tblMain WHERE ID = 7"_s), u"Ия");
}

TEST_F(Typing, ARunningNumberInATextFieldIsNotRepeated) {
    // Gives 9, 10 and 11. Compared as text the greatest would be 9 and the next number 10, which
    // is taken; compared as numbers it is 12.
    db.Con().Execute(u"UPDATE tblMain SET City = CStr(ID + 8)"_s);
    Set(u"tblMain.City.DefaultValue"_s, u"Максимальное плюс один"_s);
    OpenWithNameFirst(u"tblMain"_s);
    Press(u"Add"_s);
    EXPECT_EQ(Current(u"City"_s), u"12");
    Connection colleague;
    colleague.Open(path);
    // Takes the 12 that the open row already shows. Saving has to notice and go on to 13.
    colleague.Execute(u"INSERT INTO tblMain (City) VALUES ('12')"_s);
    user.Keys(u"'Нина' Up"_s);
    EXPECT_EQ(Text(u"SELECT City FROM tblMain WHERE Name = 'Нина'"_s), u"13");
}

TEST_F(Typing, AListSeparatedByTildesGrowsWhole) {
    Set(u"tblMain.City.Lookups"_s, u"Ржев~Клин|2"_s);
    Set(u"tblMain.City.AddIntoList"_s, u"1"_s);
    Open(u"tblMain"_s);
    user.Click(CellOf(rows, 0, u"City"_s));
    // Клин is in the list already and must not be added twice; Тверь is new and goes to the end.
    user.Keys(u"'Клин' Enter Down 'Тверь' Enter Down"_s);
    EXPECT_EQ(OfferedValues(TableSettings(u"tblMain"_s), u"City"_s),
              (QVariantList{u"Ржев"_s, u"Клин"_s, u"Тверь"_s}));
}

TEST_F(Typing, AListWithoutAFieldOffersTheTextAndNeverASecret) {
    Open(u"tblDrugs"_s);
    // Both columns can be seen, yet the list has to offer the text of Drug and not the number in
    // ID.
    Set(u"%1.tblDrugs.GridColVisible"_s.arg(db.UserID()), u"ID=1 Drug=1"_s);
    const auto offered = [] { return OfferedValues(TableSettings(u"tblMain"_s), u"City"_s); };
    // The same column is reached by table name, by an asterisk and under another name. The renamed
    // one must not slip past the mark on Drug.
    for (const QString& source : {u"tblDrugs"_s, u"FORMULA: SELECT * FROM tblDrugs"_s,
                                  u"FORMULA: SELECT Drug AS Remedy FROM tblDrugs"_s}) {
        SCOPED_TRACE(source.toStdString());
        Set(u"tblMain.City.LookupsTable"_s, source);
        for (const bool isSecret : {false, true}) {
            Set(u"tblDrugs.Drug.Confidential"_s, QString::number(isSecret));
            Open(u"tblMain"_s);
            user.Click(CellOf(rows, 0, u"City"_s));
            user.Keys(u"'Й' Enter Down"_s);
            // An offered value completes the letter to Йод. A confidential one is not offered, so
            // the letter is stored as typed.
            EXPECT_EQ(Text(u"SELECT City FROM tblMain WHERE ID = 1"_s),
                      isSecret ? u"Й"_s : u"Йод"_s);
            EXPECT_EQ(offered().contains(u"Йод"_s), !isSecret);
        }
    }
}

TEST_F(Typing, AChoiceReplacesLaterCellsOfTheSameCaption) {
    // With this column the drug list shares City with the patients, so choosing a drug also
    // overwrites the city of the patient.
    db.Con().Execute(u"ALTER TABLE tblDrugs ADD COLUMN City TEXT(50)"_s);
    db.Con().Execute(u"UPDATE tblDrugs SET City = 'Курган'"_s);
    Set(u"tblMain.Name.LookupsTable"_s, u"tblDrugs"_s);
    Open(u"tblMain"_s);
    user.Click(CellOf(rows, 0, u"Name"_s));
    user.Keys(u"'Й' Enter Down"_s);
    EXPECT_EQ(Text(u"SELECT Name & City FROM tblMain WHERE ID = 1"_s), u"ЙодКурган");
}

TEST_F(Typing, ACheckedChoiceThatIsTooLongIsRefusedAloud) {
    // A single entry of 300 letters, more than the 255 that a text field can hold.
    Set(u"tblMain.City.Lookups"_s, QString(300, u'я'));
    Set(u"tblMain.City.MultipleCheck"_s, u"1"_s);
    Open(u"tblMain"_s);
    user.Click(CellOf(rows, 0, u"City"_s));
    // F4 opens the list, Space ticks the entry and Enter takes it over.
    user.Keys(u"F4 Space Enter"_s);
    EXPECT_EQ(told.boxes.size(), 1);
    EXPECT_EQ(Current(u"City"_s), u"Ржев");
}

TEST_F(Typing, ColumnsThatARuleHidComeBackAfterEscape) {
    // While the city is Клин, only Name and City are to be seen.
    Set(u"tblMain.ConditionalVisibility"_s, u"City|=|Клин|Name City"_s);
    Open(u"tblMain"_s);
    user.Click(CellOf(rows, 0, u"City"_s));
    // The rule already acts on the entered value, before the row is saved, so Escape has to undo
    // its effect as well.
    user.Keys(u"'Клин' Enter"_s);
    EXPECT_FALSE(rows.FindColumn(u"Born"_s)->Visible());
    user.Press(Qt::Key_Escape);
    EXPECT_TRUE(rows.FindColumn(u"Born"_s)->Visible());
}

TEST_F(Typing, StaysInTheSearchBoxWhenNothingIsFound) {
    grid.SetChooseMode(true);
    Open(u"tblDrugs"_s);
    auto& search = *grid.findChild<QLineEdit*>(u"txtQuickSearch"_s);
    user.Click(search);
    user.Keys(u"'щщ' Enter 'ы'"_s);
    // The last letter lands behind the first two: the focus stayed in the box, and its text was
    // not selected, or it would have been replaced.
    EXPECT_EQ(search.text(), u"щщы");
}

TEST_F(Typing, ARefusedTextKeepsTheTreeOnTheBranchThatIsApplied) {
    Set(u"tblMain.TreeLevels"_s, u"City|Ascending|FromTable"_s);
    Open(u"tblMain"_s);
    grid.SetTreeVisible(true);
    auto& tree = *grid.findChild<TreeBox*>(u"trvMain"_s);
    QTreeWidgetItem* all = tree.topLevelItem(0);
    user.Click(CellOf(rows, 0, u"Born"_s));
    user.Type(u"завтра"_s);
    // The rectangle of an item is given in viewport coordinates, so the click goes to the viewport
    // and not to the tree itself.
    user.Click({*tree.viewport(), tree.visualItemRect(all->child(0)).center()});
    EXPECT_TRUE(rows.EditActive());
    // The click would move the tree to a city, but the text in Born is no date and cannot be left.
    // The tree has to return to the branch whose rows are shown.
    EXPECT_EQ(tree.currentItem(), all);
    rows.DiscardRow();
}

TEST_F(Typing, ARefusedRowBelowKeepsCodeFromLeavingTheRecord) {
    // Prices must now differ, so a 20 in the first visit collides with another visit when it is
    // saved.
    db.Con().Execute(u"CREATE UNIQUE INDEX Price ON tblVisits (Price)"_s);
    Open(u"qdfMain"_s);
    user.Click(CellOf(Below(), 0, u"Price"_s));
    user.Type(u"20"_s);
    EXPECT_FALSE(grid.GoToRecord(u"2"_s));
    // No answer is looked at here; that the current patient is still 1 shows that the move was
    // refused.
    grid.MoveLast();
    EXPECT_EQ(Current(u"ID"_s), u"1");
    Below().DiscardRow();
}
