/*
 * Drives the table properties dialog, the window with a view's text and the trigger list by
 * simulated clicks and keystrokes, then checks the stored settings and the open grids. The fixture
 * installs its hosts and windows, adds one patient with one visit and signs in an administrator
 * before the main window opens. Open starts a window for one tab, and the input helpers then act
 * on the window loaded last, so a step that loads or closes a window changes what the next one
 * reaches. Refusals are read from the messages collected in told.
 */
#include "db/settings/tableproperties.h"

#include "app/builtinwindows.h"
#include "app/gridhost.h"
#include "app/tabs.h"
#include "db/schema/design/fielddesign.h"
#include "db/settings/visibletabs.h"
#include "db/users/rights.h"
#include "grid/table/mygrid.h"
#include "shell.h"
#include "ui/controls/combobox.h"
#include "ui/controls/memobox.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

constexpr int guest = 1, anna = 2, petr = 3;

// The bars separate the sub table, the kind of relation, the field of the sub table, the
// comparison and the field of the main table: here tblVisits.MainID = ID. Several entries are
// joined by a carriage return.
const QString visitsBelow = u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s;

struct ChecklistHost : ProgramHost {
    std::optional<Checked> ChooseChecked(const ChecklistChoice&) override { return checked; }

    std::optional<Checked> checked;
};

struct TableDialogs : Shell {
    TableDialogs() {
        Host::Install(&checklist);
        GridHost::Install(&gridHost);
        InstallGridWindows(BuiltInGridWindows());
        db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Иванов', 'Тверь')"_s);
        db.Con().Execute(u"INSERT INTO tblVisits (MainID, Price) VALUES (1, 500)"_s);
        db.SetMultiuserOn(true);
        SignIn(petr, CDb::administratorRole);
        MainWindow().Open();
    }
    // The windows go first, while checklist and gridHost still exist: members are destroyed only
    // after this body has run. The window table is emptied last, when no window needs it.
    ~TableDialogs() override {
        UnloadFormsExcept({u"frmMain"_s});
        InstallGridWindows({});
    }

    // Rights depend on the user, so they are loaded after he is set, and the tabs are refreshed
    // once his list is saved. Tab 0 is then qdfMain and tab 1 tblVisits.
    void SignIn(int id, QStringView role) {
        db.SetUser({.id = id, .role = role.toString()});
        LoadPermissions();
        SaveVisibleTabs(VisibleTabs{.others = {u"tblVisits"_s}});
        RefreshTabs();
    }
    static void Open(int tab = 0, const QString& key = u"TableProp"_s) {
        MainWindow().sstMain->SetTab(tab);
        OpenGridWindow(key, {.owner = *GetTabGrid(tab), .grid = GetTabGrid(tab)->MainGrid()});
    }
    // Looks only in the window loaded last. A name that isn't there, or that belongs to a control
    // of another class, gives a null pointer, which is dereferenced unchecked.
    template <class Control>
    static Control& The(const char* name) {
        return *LoadedWindows().last()->findChild<Control*>(QLatin1String(name));
    }
    static void Press(const char* button) { user.Click(The<QPushButton>(button)); }
    static void Retype(const char* box, const QString& text) {
        user.Click(The<QLineEdit>(box));
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(text);
    }
    // The closing Tab leaves the cell, so the grid takes the text over. Rows count from zero.
    static void TypeInto(const char* list, int row, const QString& field, const QString& text) {
        user.Click(CellOf(The<GridControl>(list), row, field));
        user.Type(text + u'\t');
    }
    static bool IsOpen() { return IsFormLoaded(u"frmTableProp"_s); }
    QString AllSettings() {
        db.RefreshDictionary();
        QStringList rows;
        for (const auto& [name, value] : db.Settings())
            rows += name + u'=' + value;
        return rows.join(u'\n');
    }

    ChecklistHost checklist;
    ProgramGridHost gridHost;
};

}  // namespace

TEST_F(TableDialogs, OkWithoutAChangeWritesNothing) {
    // This entry has five parts where the dialog writes seven, as in visitsBelow. If OK wrote back
    // each list it had read, the entry would come out in the long form and the comparison would
    // fail.
    Set(u"tblMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID"_s);
    Set(u"tblMain.GridTip"_s, u"Раз\nдва"_s);
    Set(u"qdfMain.ColorizeRools"_s, u"FontBold||City|=|А|Б"_s);
    Open();
    const QString before = AllSettings();
    Press("cmdOK");
    EXPECT_FALSE(IsOpen());
    EXPECT_EQ(AllSettings(), before);
}

TEST_F(TableDialogs, TypedRulesTotalsAndSubTablesShowAtOnce) {
    Open();
    Press("cmdColorizeAdd");
    user.Type(u"City\t\tТверь\t"_s);
    // A word isn't a colour: the rule ends up with 33023, the same number a rule gets in the next
    // test, where no colour is typed.
    TypeInto("grdColorize", 0, u"Color"_s, u"Город"_s);
    Press("cmdTotalsAdd");
    user.Type(u"Name\t"_s);
    Press("cmdSubTablesAdd");
    user.Type(u"tblVisits\t"_s);
    Press("cmdOK");
    EXPECT_EQ(told.boxes + told.errors, QStringList());
    EXPECT_EQ(GetTabGrid(0)->ColorizeRools(), u"ForeColor|33023|City|=|Тверь");
    EXPECT_EQ(GetTabGrid(0)->MainGrid().FindColumn(u"Name"_s)->FooterValue(), u"Иванов"_s);
    EXPECT_EQ(Stored(u"qdfMain.SubTables"_s), visitsBelow) << "shared, though Анна is listed first";
    EXPECT_EQ(GetTabGrid(0)->SubGrids().size(), 1);
}

TEST_F(TableDialogs, AColourRuleIsRefusedWhenItsValueMeansNothing) {
    const QString old = u"ForeColor|255|Price|>|1.500"_s;
    Set(u"tblVisits.ColorizeRools"_s, old);
    Open(1);
    Press("cmdColorizeAdd");
    user.Type(u"Price\t>\tдорого\t"_s);
    Press("cmdOK");
    EXPECT_TRUE(told.boxes.value(0).contains(u"правило 2:\nУсловие \"Price > дорого\""));
    ASSERT_TRUE(IsOpen());
    EXPECT_EQ(Stored(u"tblVisits.ColorizeRools"_s), old);
    TypeInto("grdColorize", 1, u"Value"_s, u"1 500 р."_s);
    Press("cmdOK");
    EXPECT_FALSE(IsOpen());
    EXPECT_EQ(Stored(u"tblVisits.ColorizeRools"_s), old + u"\rForeColor|33023|Price|>|1 500 р."_s);
}

TEST_F(TableDialogs, AChangeThatIsAppliedAndTakenBackIsStoredBothTimes) {
    Set(u"qdfMain.TreeLevels"_s, u"City|Ascending|FromTable"_s);
    Open();
    TypeInto("grdTree", 0, u"Field"_s, u"Name"_s);
    Press("cmdApply");
    EXPECT_EQ(GetTabGrid(0)->TreeLevels(), u"Name|Ascending|FromTable");
    // Goes back to the value the dialog was opened with. OK has to compare with what Apply stored,
    // not with that first value, or Name would stay in the settings.
    TypeInto("grdTree", 0, u"Field"_s, u"City"_s);
    Press("cmdOK");
    EXPECT_EQ(Stored(u"qdfMain.TreeLevels"_s), u"City|Ascending|FromTable");
}

TEST_F(TableDialogs, TheCaptionGoesToItsOwnTabWhicheverIsCurrent) {
    Open(0);
    Retype("txtTableCaption", u"Больные"_s);
    MainWindow().sstMain->SetTab(1);
    Press("cmdOK");
    EXPECT_EQ(TabTexts(), (QStringList{u"Больные"_s, u"tblVisits"_s}));
    EXPECT_EQ(GetVisibleTabs().others, QStringList{u"tblVisits"_s});
}

TEST_F(TableDialogs, ADialogOutlivesItsTabButNotItsTable) {
    Open(1);
    SaveVisibleTabs(VisibleTabs{});
    RefreshTabs();
    // Carries out pending deleteLater calls now. Otherwise the old grid could still exist during
    // the next steps, and the test would pass even if the dialog went on using it.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    Press("cmdTotalsAdd");
    user.Type(u"Price\t"_s);
    Press("cmdApply");
    EXPECT_EQ(Stored(u"tblVisits.Totals"_s), u"Price|Сумма");

    db.Con().Execute(u"DROP TABLE tblVisits"_s);
    Retype("txtTableDescription", u"Поздно"_s);
    Press("cmdOK");
    EXPECT_EQ(told.errors.size(), 1);
    EXPECT_TRUE(IsOpen());
    EXPECT_EQ(Stored(u"tblVisits.TableDescription"_s), u"");
}

TEST_F(TableDialogs, LinkColumnsFollowTheRowAndManyToManyBindsTheKeys) {
    Set(u"qdfMain.SubTables"_s, visitsBelow + u'\r' + visitsBelow);
    Open();
    GridControl& list = The<GridControl>("grdSubTables");
    // These letters are completed to Многие-ко-многим. That kind links key to key, so the column
    // for the bound field disappears while this row is current and returns with row 1, which is
    // still one-to-many.
    TypeInto("grdSubTables", 0, u"RelationType"_s, u"Мно"_s);
    EXPECT_FALSE(list.FindColumn(u"BoundField"_s)->Visible());
    user.Click(CellOf(list, 1, u"SubTable"_s));
    EXPECT_TRUE(list.FindColumn(u"BoundField"_s)->Visible());
    TypeInto("grdSubTables", 1, u"MainTableField"_s, u"City"_s);
    Press("cmdOK");
    EXPECT_EQ(told.boxes.filter(u"должны быть одного типа"_s).size(), 2);
    ASSERT_TRUE(IsOpen());
    TypeInto("grdSubTables", 1, u"MainTableField"_s, u"ID"_s);
    Press("cmdOK");
    EXPECT_EQ(Stored(u"qdfMain.SubTables"_s),
              u"tblVisits|Многие-ко-многим|ID|=|ID||0\r"_s + visitsBelow);
}

TEST_F(TableDialogs, ASubTableWithoutAForeignKeyWaitsUntilTheFieldDialogHasMadeOne) {
    const QString pets = u"tblPets"_s;
    // A key that names others must not be taken for it.
    for (const QString& table : {u"tblDoctors"_s, pets})
        db.Con().Execute(
            u"CREATE TABLE %1 (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
            u"DoctorID INTEGER, Nick TEXT(50))"_s.arg(table));
    db.StoreTableCaption(pets, u"Животные"_s);
    Open();
    Press("cmdSubTablesAdd");
    user.Type(pets + u'\t');
    Press("cmdOK");
    // Neither its own key nor a text can stand in for the missing one.
    for (const QString& field : {u"ID"_s, u"Nick"_s}) {
        TypeInto("grdSubTables", 0, u"BoundField"_s, field);
        Press("cmdOK");
        ASSERT_TRUE(IsOpen());
    }
    const QString way = u"В меню \"Таблицы\" откройте таблицу \"Животные\""_s;
    EXPECT_GE(told.boxes.size(), 3);
    // Filtering by the hint must leave the list as it was, so each message has to carry it. OK was
    // pressed three times.
    EXPECT_EQ(told.boxes.filter(way), told.boxes);
    EXPECT_EQ(Stored(u"qdfMain.SubTables"_s), u"");

    SaveField({.table = pets,
               .name = u"WhoCalc"_s,
               .kind = FieldDesign::Kind::Joined,
               .properties = {u"Владелец"_s},
               .source = {u"qdfMain"_s, u"Name"_s, u"OwnerID"_s, u"ID"_s},
               .createForeignKey = true});
    // Naming the sub table again makes the dialog look for the link anew: the new OwnerID takes
    // the place of Nick, which was typed last.
    TypeInto("grdSubTables", 0, u"SubTable"_s, u"qdfPets"_s);
    Press("cmdOK");
    EXPECT_EQ(Stored(u"qdfMain.SubTables"_s), u"qdfPets|Один-ко-многим|OwnerID|=|ID||0");
}

TEST_F(TableDialogs, ANewSubTableIsLinkedLikeTheOthers) {
    // Both tables have the same two candidate fields, so nothing in tblShots itself favours
    // PatientID. The choice has to come from tblNotes, which is already linked by it.
    for (const QString& table : {u"tblNotes"_s, u"tblShots"_s})
        db.Con().Execute(u"CREATE TABLE %1 (PatientID INTEGER, DoctorID INTEGER)"_s.arg(table));
    Set(u"qdfMain.SubTables"_s, u"tblNotes|Один-ко-многим|PatientID|=|ID||0"_s);
    Open();
    Press("cmdSubTablesAdd");
    user.Type(u"tblShots\t"_s);
    Press("cmdOK");
    EXPECT_TRUE(Stored(u"qdfMain.SubTables"_s).contains(u"tblShots|Один-ко-многим|PatientID|"));
}

TEST_F(TableDialogs, OkKeepsSubTablesThatWereCopiedToTheUserShown) {
    db.StoreSubTables(anna, u"qdfMain"_s, visitsBelow, true);
    Open();
    EXPECT_EQ(The<ComboBox>("cboUser").Text(), u"Пётр");
    checklist.checked = {.items = {2}, .userName = u"Анна"_s};
    Press("cmdCopyToUser");
    EXPECT_TRUE(told.boxes.value(0).endsWith(u"пользователям: 'Пётр'."));
    EXPECT_EQ(GetTabGrid(0)->SubTables(), visitsBelow);

    // Switches the dialog to Анна, whose list is then emptied. OK must store hers alone: Пётр was
    // shown before the copy, and writing back what he had then would undo it.
    The<ComboBox>("cboUser").SetText(u"Анна"_s);
    Press("cmdSubTablesDelete");
    Press("cmdOK");
    EXPECT_EQ(db.GetSubTables(anna, u"qdfMain"_s), u"");
    EXPECT_EQ(db.GetSubTables(petr, u"qdfMain"_s), visitsBelow);
}

TEST_F(TableDialogs, AListTriedOutForOneUserNeverBecomesThatOfAll) {
    Set(u"qdfMain.SubTables"_s, visitsBelow);
    Open();
    user.Click(The<QCheckBox>("chkPersonateSubtables"));
    Press("cmdSubTablesDelete");
    Press("cmdApply");
    EXPECT_EQ(db.GetSubTables(petr, u"qdfMain"_s), u"");
    EXPECT_EQ(db.GetSubTables(anna, u"qdfMain"_s), visitsBelow);
    // Unticking gives Пётр the shared list again. The empty one he tried out must not be stored in
    // its place.
    user.Click(The<QCheckBox>("chkPersonateSubtables"));
    Press("cmdOK");
    EXPECT_EQ(db.GetSubTables(petr, u"qdfMain"_s), visitsBelow);
    EXPECT_EQ(db.GetSubTables(anna, u"qdfMain"_s), visitsBelow);
}

TEST_F(TableDialogs, OthersOnlyLook) {
    Set(u"qdfMain.Totals"_s, u"Name|Общее количество\rCity|Общее количество"_s);
    SignIn(guest, CDb::userRole);
    Open();
    TypeInto("grdTotals", 1, u"Field"_s, u"ID"_s);
    EXPECT_FALSE(The<GridControl>("grdTotals").RowIsChanged());
    for (const QAbstractButton* button : LoadedWindows().last()->findChildren<QPushButton*>())
        EXPECT_EQ(button->isEnabled(), button->objectName() == u"cmdCancel")
            << qPrintable(button->objectName());
    EXPECT_FALSE(The<QCheckBox>("chkPersonateSubtables").isEnabled());
}

TEST_F(TableDialogs, TheTextOfAViewIsReplacedOnlyByOneThatWorks) {
    Open();
    Press("cmdSQL");
    // Types into whatever has the focus. Right after cmdSQL that is the text box, but once OK has
    // been clicked the box needs a click of its own.
    const auto enter = [](const QString& sql) {
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(sql);
        user.Click(*The<QDialogButtonBox>("").button(QDialogButtonBox::Ok));
    };
    enter(u"DELETE FROM tblMain"_s);
    EXPECT_EQ(told.errors.size(), 1);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM qdfMain"_s), 1);
    user.Click(The<MemoBox>("txtText"));
    enter(u"SELECT ID, City FROM tblMain"_s);
    EXPECT_FALSE(IsFormLoaded(u"frmTip"_s));
    EXPECT_EQ(GetTabGrid(0)->MainGrid().ColumnCount(), 2);
}

TEST_F(TableDialogs, ATriggerIsStoredOnlyWhenItIsWhole) {
    Open(0, u"Triggers"_s);
    Press("cmdTriggersAdd");
    user.Type(u"City\t"_s);
    // There is no SQL yet, so the trigger is refused. After each refusal the cursor must be
    // waiting in the SQL cell, because the next text is typed without a click and has to replace
    // the old one whole.
    Press("cmdOK");
    EXPECT_EQ(told.boxes.size(), 1);
    user.Type(u"UPDATE tblMain SET Name = 'г. <City>' WHERE ID = <ID>"_s);
    Press("cmdOK");
    EXPECT_TRUE(told.boxes.value(1).contains(u"<City> стоит внутри кавычек"));
    user.Type(u"UPDATE tblMain SET Paid = 1 WHERE ID = <ID>"_s);
    Press("cmdOK");
    EXPECT_TRUE(LoadTriggers(u"qdfMain"_s) ==
                (Triggers{{.when = Trigger::When::FieldUpdate,
                           .field = u"City"_s,
                           .sql = u"UPDATE tblMain SET Paid = 1 WHERE ID = <ID>"_s}}));
}
