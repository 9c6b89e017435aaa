/*
 * Drives the dialog of column settings as a user would and checks what it does to the stored
 * settings and to the columns on screen. The fixture opens the dialog for the main grid or a given
 * one, finds a field's row through the dialog's own record set, and clicks or types into that row.
 * Tests mostly put settings in first, press OK, Apply or Copy, and then compare the stored strings
 * with the live grid. Keys with a leading number belong to one user, such as
 * "4.qdfMain.GridColOrder" for Olga, and keys without one are shared.
 */
#include "db/fulldisk.h"
#include "db/settings/columnsettings.h"
#include "grid/panes/rightpanel.h"
#include "ui/controls/listbox.h"
#include "ui/controls/lists.h"
#include "usersettingdialogs.h"

#include <QApplication>
#include <QCheckBox>
#include <QContextMenuEvent>
#include <QMenu>
#include <QTextEdit>

using namespace Qt::StringLiterals;

namespace {

struct SetFields : UserSettingDialogs {
    static void Open() { Open(Table().MainGrid()); }
    static void Open(GridControl& grid) {
        OpenGridWindow(u"SetFields"_s, {.owner = Table(), .grid = grid});
    }
    static bool IsOpen() { return IsFormLoaded(u"frmSetFields"_s); }
    // Records are counted from 1 but the list from 0, so the first record gets index 0. Click and
    // Enter use that index as the grid row; a field that isn't listed gives -1, so ask only for
    // fields the dialog shows.
    static QStringList Listed() {
        const Recordset& rows = *The<GridControl>("grdFields").DataSource();
        QStringList fields;
        for (int position = 1; position <= rows.RecordCount(); ++position)
            fields += rows.ValueAt(position, 1).toString();
        return fields;
    }
    static void Click(const QString& field, const QString& cell) {
        user.Click(CellOf(The<GridControl>("grdFields"), Listed().indexOf(field), cell));
    }
    // Clicks the Field cell of the row first, which makes the row current before anything is typed
    // into it.
    static void Enter(const QString& field, const QString& cell, const QString& text) {
        Click(field, u"Field"_s);
        TypeInto("grdFields", Listed().indexOf(field), cell, text);
    }
    static void Tick(const char* box) { user.Click({The<QCheckBox>(box), {6, 9}}); }
    // Gives one string per column in display order: field, caption, width and visibility as 1 or
    // 0, for example "City Город 3001 1". Comparing two such lists catches a change of order as
    // well as one of content.
    static QStringList OnScreen() {
        QStringList columns;
        for (const GridColumn* column : Table().MainGrid().ColumnsInOrder())
            columns += u"%1 %2 %3 %4"_s.arg(column->DataField(), column->Caption())
                           .arg(column->Width())
                           .arg(column->Visible());
        return columns;
    }
};

}  // namespace

TEST_F(SetFields, OkWithoutAChangeChangesNoColumn) {
    Set(u"tblMain.City.Caption"_s, u"Город"_s);
    Set(u"2.qdfMain.GridColWidth"_s, u"Gone=1 Lost=1 Old=1 Past=1 Name=1237 City=901"_s);
    Set(u"2.qdfMain.GridColOrder"_s, u"City=1 Name=2"_s);
    Set(u"2.qdfMain.GridColVisible"_s, u"Born=0"_s);
    Set(u"2.qdfMain.RightPanelFields"_s, u"Paid;Name"_s);
    Set(u"tblMain.ConditionalVisibility"_s, u"City|=|Тверь|Name Born"_s);
    Table().OpenGrid();
    const QStringList byRule = OnScreen();
    Table().MoveLast();
    const QStringList byUser = OnScreen();
    // Guards the test itself: if the rule made no difference between the first and the last
    // record, the comparisons below would prove nothing.
    ASSERT_NE(byRule, byUser);
    // The rule depends on the current record, so the grid must be back on the one where byRule was
    // taken.
    Table().MoveFirst();

    Open();
    Press("cmdOK");
    EXPECT_FALSE(IsOpen());
    EXPECT_EQ(OnScreen(), byRule);
    Table().OpenGrid();
    Table().MoveLast();
    EXPECT_EQ(OnScreen(), byUser);
    EXPECT_EQ(Stored(u"2.qdfMain.RightPanelFields"_s), u"Paid;Name");
    // The pattern matches only names that begin with "qdfMain.", so the user's own "2.qdfMain."
    // keys don't count. OK must not have written a shared setting.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings WHERE SettingName LIKE 'qdfMain.%'"_s), 0);
}

TEST_F(SetFields, ChangesShowAtOnceAndAfterReopening) {
    db.SetMultiuserOn(false);
    Set(u"tblMain.City.Caption"_s, u"Место"_s);
    // The colour rule names the column by its caption. When the caption changes from Место to
    // Город, the stored rule has to follow, or it would no longer find its column.
    Set(u"qdfMain.ColorizeRools"_s, u"ForeColor|255|Место|=|Клин"_s);
    Table().OpenGrid();
    Open();
    Enter(u"City"_s, u"Caption"_s, u"Город"_s);
    Enter(u"City"_s, u"Width"_s, u"3001"_s);
    Enter(u"City"_s, u"BackColor"_s, u"255"_s);
    Press("cmdFieldsMoveUp");
    Click(u"Born"_s, u"Visible"_s);
    Tick("chkAllowSort");
    Press("cmdOK");
    // The first pass checks the grid as OK left it, the second after OpenGrid has built it again
    // from the stored settings.
    for (int opening = 0; opening < 2; ++opening) {
        EXPECT_EQ(OnScreen()[2], u"City Город 3001 1");
        // Index 2 is the third column, the place City must have after one press of
        // cmdFieldsMoveUp.
        EXPECT_EQ(Column(u"City"_s).Style().backColor, QColor(Qt::red));
        EXPECT_EQ(Table().ColorizeRools(), u"ForeColor|255|Город|=|Клин");
        EXPECT_FALSE(Column(u"Born"_s).Visible());
        // Joined by "or", so the check fails if either sorting by the heading or moving of columns
        // is still on after the one click.
        EXPECT_FALSE(Column(u"Name"_s).HeadSort() || Table().MainGrid().AllowColMove());
        Table().OpenGrid();
    }
    EXPECT_EQ(told.boxes + told.errors, QStringList());
}

TEST_F(SetFields, AnotherUserKeepsHisOrderAndLosesTheAdministratorsMerging) {
    const QString order = u"City=1 Name=2 ID=3 Paid=4 Born=5 NameCalc=6"_s;
    Set(u"4.qdfMain.GridColOrder"_s, order);
    Set(u"2.qdfMain.GridColMerge"_s, u"City=1"_s);
    const QStringList before = OnScreen();
    Open();
    ChooseUser(olga);
    Click(u"City"_s, u"Merge"_s);
    Click(u"Paid"_s, u"Visible"_s);
    Press("cmdOK");
    // The administrator edits Olga's columns here, so his own grid must look as it did before.
    EXPECT_EQ(OnScreen(), before);
    EXPECT_EQ(Stored(u"4.qdfMain.GridColOrder"_s), order);
    SignIn(olga, CDb::userRole);
    EXPECT_FALSE(Column(u"City"_s).Merge() || Column(u"Paid"_s).Visible());
}

TEST_F(SetFields, TheRightPanelCanBeChangedAndChangedBack) {
    Open();
    Tick("chkRightPanelVisible");
    // Item 2 of the list is the field Name. Ticking it stores "Name"; unticking it must bring back
    // an empty value, and QString() compares equal to an empty string as well as to a null one.
    for (const bool ticked : {true, false}) {
        The<ListBox>("lstRightPanelFields").SetTicked(2, ticked);
        Press("cmdApply");
        EXPECT_EQ(Stored(u"2.qdfMain.RightPanelFields"_s), ticked ? u"Name"_s : QString());
        EXPECT_EQ(Table().RightPanelFields(), ticked ? u"Name"_s : QString());
    }
    EXPECT_TRUE(Table().RightPanelVisible());
}

TEST_F(SetFields, AFullRightPanelOffersItsSetUpOnATextToo) {
    Set(u"2.qdfMain.RightPanelVisible"_s, u"1"_s);
    Set(u"2.qdfMain.RightPanelFields"_s, u"Name"_s);
    Table().OpenGrid();
    auto* panel = Table().findChild<RightPanel*>();
    bool isWanted = false;
    QObject::connect(panel, &RightPanel::SetupWanted, panel, [&] { isWanted = true; });
    QContextMenuEvent menuKey(QContextMenuEvent::Keyboard, {}, {});
    // sendEvent returns only after the event is handled, so the menu must be opened without
    // waiting for a choice; otherwise the test would never get to the next line.
    QCoreApplication::sendEvent(panel->findChild<QTextEdit*>(), &menuKey);
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    EXPECT_EQ(menu->actions().last()->text(), u"Настройка панели...");
    EXPECT_GT(menu->actions().size(), 2) << "the text can still be copied";
    menu->actions().last()->trigger();
    EXPECT_TRUE(isWanted);
    // Triggering an action from code doesn't close its menu, and an open popup would stay active
    // after the test.
    menu->close();
}

TEST_F(SetFields, TheFieldsThatARuleShowsAreTickedByCaption) {
    Set(u"qdfMain.City.Caption"_s, u"Город"_s);
    Set(u"qdfMain.ConditionalVisibility"_s, u"City|=|Тверь|Name, Gone"_s);
    Open();
    const GridControl& rules = The<GridControl>("grdConditionalVisibility");
    // The cell is clicked before its button, and the button then opens the list of fields as a
    // popup.
    user.Click(CellOf(rules, 0, u"Visibility"_s));
    user.Click(ButtonOf(rules, 0, u"Visibility"_s));
    ASSERT_TRUE(QApplication::activePopupWidget());
    auto& fields = *QApplication::activePopupWidget()->findChild<ListBox*>();
    fields.SetTicked(FindListItem(fields, u"Город (City)"_s), true);
    user.Press(Qt::Key_Return);
    Press("cmdOK");
    // City goes between Name and Gone instead of at the end, and Gone, which nobody ticked or
    // unticked, is kept.
    EXPECT_EQ(Stored(u"qdfMain.ConditionalVisibility"_s), u"City|=|Тверь|Name, City, Gone");
}

TEST_F(SetFields, ATypedRuleAppliesAndSurvivesReopening) {
    Open();
    user.Click(The<QWidget>("lblConditionalVisibility"));
    Press("cmdConditionalVisibilityAdd");
    // Tabs part the cells of the new row. The operator is left empty and is stored as "=", and
    // "Name City" becomes "Name, City".
    user.Type(u"City\t\tТверь\tName City"_s);
    Press("cmdOK");
    EXPECT_FALSE(Column(u"Born"_s).Visible());
    Open();
    // Applying the reopened dialog without a change also proves that the rule reads back and is
    // written again in the same form.
    Press("cmdApply");
    EXPECT_EQ(Stored(u"qdfMain.ConditionalVisibility"_s), u"City|=|Тверь|Name, City");
    Press("cmdConditionalVisibilityDelete");
    Press("cmdOK");
    EXPECT_TRUE(Column(u"Born"_s).Visible());
}

TEST_F(SetFields, ASubTableHasALayoutOfItsOwn) {
    Set(u"tblMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID"_s);
    Table().OpenGrid();
    GridControl& visits = *Table().GetCurrentSubGrid();
    Open(visits);
    Enter(u"Price"_s, u"Width"_s, u"777"_s);
    Press("cmdApply");
    EXPECT_EQ(FindFieldColumn(visits, u"Price"_s)->Width(), 777);
    // The dialog must go on working after its grid is closed; visits isn't used from here on.
    Table().CloseGrid();
    Enter(u"Price"_s, u"Width"_s, u"888"_s);
    copying.source = u"Анна"_s;
    copying.targets = {u"Ольга"_s};
    Press("cmdCopyToUser");
    // 888 was typed but not applied, so the copy has to take what stands in the dialog, not the
    // 777 stored earlier. The key holds the main table and the sub table.
    EXPECT_TRUE(Stored(u"4.qdfMain.tblVisits.GridColWidth"_s).contains(u"Price=888"));
}

TEST_F(SetFields, BadInputAndAFullDiskStoreNothing) {
    Open();
    Enter(u"City"_s, u"Width"_s, u"широко"_s);
    Press("cmdOK");
    EXPECT_EQ(told.boxes.size(), 1);
    Enter(u"City"_s, u"Width"_s, u"900"_s);
    {
        // The disk is full only inside this block. The failed OK must leave the dialog open with
        // its entries, so that the last OK stores 900 without typing it again.
        const FullDisk disk(1);
        Press("cmdOK");
    }
    EXPECT_EQ(told.errors.size(), 1);
    EXPECT_TRUE(IsOpen());
    EXPECT_EQ(db.GetDbSetting(u"2.qdfMain.GridColOrder"_s), QString());
    Press("cmdOK");
    EXPECT_EQ(Column(u"City"_s).Width(), 900);
}

TEST_F(SetFields, ACopyReachesTheShownUserAndNoOtherTable) {
    Set(u"3.qdfMain.GridColWidth"_s, u"City=555"_s);
    // This table's name merely begins like qdfMain. The copy must match the whole name, or Olga
    // would get a setting for qdfMainX too.
    Set(u"3.qdfMainX.GridColWidth"_s, u"City=1"_s);
    Set(u"4.qdfMain.Name.BackColor"_s, u"255"_s);
    Set(u"4.qdfMain.Name.ForeColor"_s, u"255"_s);
    copying.source = u"Пётр"_s;
    // The source is among the targets as well, and the closing message must leave him out:
    // 'Анна;Ольга'.
    copying.targets = {u"Анна"_s, u"Ольга"_s, u"Пётр"_s};
    Open();
    Press("cmdCopyToUser");
    // The dialog shows one of the targets. OK after the copy must not write the former widths back
    // over the copied 555.
    Press("cmdOK");
    EXPECT_EQ(Column(u"City"_s).Width(), 555);
    // Petr has no BackColor for Name, so Olga's is removed, while her ForeColor is not part of the
    // copy and stays.
    EXPECT_EQ(Stored(u"4.qdfMain.Name.BackColor"_s) + Stored(u"4.qdfMainX.GridColWidth"_s), u"");
    EXPECT_EQ(Stored(u"4.qdfMain.Name.ForeColor"_s), u"255");
    EXPECT_TRUE(told.boxes.value(0).endsWith(u"пользователям: 'Анна;Ольга'."));
}

TEST_F(SetFields, AnOrdinaryUserNeitherStoresNorSeesHiddenFields) {
    Set(u"4.FieldsPermissions"_s, u"tblMain|City|NO"_s);
    SignIn(olga, CDb::userRole);
    Open();
    EXPECT_FALSE(Listed().contains(u"City"));
    EXPECT_FALSE(The<QPushButton>("cmdOK").isEnabled());
    // The disabled button is not the only barrier: storing and copying refuse an ordinary user by
    // themselves, even for her own settings.
    EXPECT_THROW(StoreColumnSettings({u"qdfMain"_s, u"qdfMain"_s}, olga, {}, {}), DbError);
    EXPECT_THROW(CopyColumnSettings({u"qdfMain"_s, u"qdfMain"_s}, olga, {ivan}), DbError);
}
