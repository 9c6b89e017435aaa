/*
 * Drives the field dialog with simulated clicks and keys, then reads back what was saved. The
 * fixture shows a grid of patients with visits as a sub-table and gives the dialog a host that
 * closes and reopens that grid around changes of structure. Tests open the dialog for a new or an
 * existing field, fill in its inputs by name, press OK, and compare the stored design, the grid or
 * the complete schema and settings. The last test checks the proposed names without any dialog.
 */
#include "designer/fields/frmaddfield.h"

#include "db/messagelog.h"
#include "db/schema/indexes.h"
#include "db/tables/fields.h"
#include "designer/fields/proposednames.h"
#include "grid/patients.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablespane.h"
#include "ui/controls/combobox.h"
#include "ui/controls/listbox.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QCheckBox>
#include <QCoreApplication>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

struct FieldDialog : Patients {
    /// Closes and reopens the grid for a change of the structure, as the program does.
    struct ClosingHost : FakeHost {
        void CloseCurrentGrid() override {
            if (grid)
                grid->CloseGrid();
        }
        void OpenCurrentGrid() override {
            if (grid)
                grid->OpenGrid();
        }
        // Becomes null by itself when the grid is deleted, which one test does under the open
        // dialog; hence the checks above.
        QPointer<MyGrid> grid;
    };

    FieldDialog() : Patients({}) {
        // The sub-table must be in the settings before the grid is opened, since the grid builds
        // itself from them.
        Set(u"qdfMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID"_s);
        window.resize(900, 600);
        grid->resize(window.size());
        window.show();
        grid->OpenGrid();
        closing.grid = grid;
        told.answer = true;
    }
    // A failed test may leave the dialog open. This runs before the members are destroyed, so the
    // dialog goes before the grid and the host it works with.
    ~FieldDialog() override { CloseFormByName(u"frmAddField"_s); }

    static AppWindow* Dialog() { return FindWindow(u"frmAddField"_s); }
    void Open(const QString& field = {}, GridControl* rows = nullptr) {
        // Without rows given, the field belongs to the main grid; tests for the visits pass the
        // sub-grid instead.
        frmAddField::FormOpen({*grid, rows ? *rows : grid->MainGrid()}, field);
        QCoreApplication::processEvents();
    }
    template <class T = QWidget>
    static T& Input(const char* name) {
        // There is no check for null, so the dialog must be open and the name must exist with this
        // type.
        return *Dialog()->findChild<T*>(QLatin1String(name));
    }
    static void Click(const char* name) {
        // Clicks near the left edge, where a check box or radio button has its mark, because the
        // space to the right of a short label may not react.
        user.Click({Input(name), {8, Input(name).height() / 2}});
    }
    static void Enter(const char* name, const QString& text) {
        Click(name);
        // Selects the old text first, so that typing replaces it instead of adding to it.
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(text);
    }
    static void Choose(const char* name, const QString& item) {
        auto& box = Input<ComboBox>(name);
        box.SetListIndex(box.findText(item));
        // Qt sends this signal only for a choice made by the user, so after setting the index in
        // code it has to be sent by hand.
        Q_EMIT box.activated(box.currentIndex());
    }
    // Schema and settings as one text: if it is equal before and after, the dialog stored nothing
    // there.
    QString Everything() {
        Statement all(db.Con().File(),
                      "SELECT (SELECT group_concat(sql) FROM sqlite_schema) || "
                      "(SELECT group_concat(SettingName || '=' || SettingValue) FROM tblSettings)");
        all.Step();
        return all.Text(0);
    }

    MessageLog told;
    ClosingHost closing;
    QWidget window;
    // Owned by the window as its parent. A test may still delete it earlier, as Qt then removes it
    // from the parent.
    MyGrid* grid = new MyGrid(&window);
};

}  // namespace

TEST_F(FieldDialog, AddsAStoredFieldWithItsListAtTheGivenPosition) {
    Open();
    Enter("txtField", u"Blood"_s);
    Enter("txtFieldCaption", u"Группа крови"_s);
    Enter("txtOrder", u"2x"_s);
    Click("chkLookups");
    const auto add = [] { Click("cmdLookupsListAdd"); };
    // Each click on the add button opens a prompt that the following step answers. II is entered
    // before I, and the move up then gives the list I, II.
    RunProgram({add, [] { user.Type(u"II\n"_s); }, add, [] { user.Type(u"I\n"_s); }});
    Click("cmdLookupsListMoveUp");
    Click("chkAddIntoList");
    Click("chkDropDownList");
    Click("cmdOK");

    EXPECT_FALSE(Dialog());
    EXPECT_TRUE(
        LoadField(u"tblMain"_s, u"Blood"_s).properties ==
        (FieldProperties{
            .caption = u"Группа крови"_s, .lookups = {u"I"_s, u"II"_s}, .dropDownList = true}));
    grid->OpenGrid();
    // The position typed counts from 1 and Order() from 0, so 2 becomes 1; the stray x in "2x"
    // must do no harm.
    EXPECT_EQ(grid->MainGrid().FindColumn(u"Blood"_s)->Order(), 1);
    EXPECT_EQ(grid->MainGrid().FindColumn(u"Blood"_s)->Width(), 2080);
}

TEST_F(FieldDialog, OkAloneChangesNothing) {
    // These settings are ones that a careless save could tidy up or drop: a lookup field that does
    // not exist, a long text with a line break, a formula as default, a unique index over two
    // fields.
    Set(u"tblMain.City.Lookups"_s, u"Ржев~Тверь"_s);
    Set(u"tblMain.City.LookupsTable"_s, u"tblDrugs"_s);
    Set(u"tblMain.City.LookupsTableField"_s, u"Gone"_s);
    Set(u"tblMain.City.Description"_s, QString(300, u'я') + u"\r\nи еще"_s);
    Set(u"tblMain.Name.AddIntoList"_s, u"1"_s);
    Set(u"tblMain.Name.Format"_s, u">"_s);
    Set(u"tblMain.Paid.Required"_s, u"1"_s);
    Set(u"tblMain.Born.DefaultValue"_s, u"FORMULA: Date()"_s);
    AddUniqueIndex(u"tblMain"_s, {u"Name"_s, u"City"_s});
    grid->OpenGrid();
    const QString before = Everything();
    for (const QString& field : GetTableFieldNames(u"qdfMain"_s)) {
        Open(field);
        Click("cmdOK");
        ASSERT_FALSE(Dialog()) << field.toStdString();
        EXPECT_EQ(Everything(), before) << field.toStdString();
    }
    // Saving an unchanged field must not ask or report anything either.
    EXPECT_EQ(told.questions + told.boxes + told.errors, QStringList());
}

TEST_F(FieldDialog, ARefusalKeepsTheInputsAndGoesToTheFaultyOne) {
    // Three refusals follow one another in the same dialog. Each must put the focus on the input
    // at fault, show one box and leave schema and settings as they were.
    const QString before = Everything();
    Open(u"City"_s);
    Enter("txtFieldCaption", u"Город"_s);
    Enter("txtField", u"Select"_s);
    Click("cmdOK");
    EXPECT_EQ(Dialog()->focusWidget(), &Input("txtField"));

    Enter("txtField", u"Town"_s);
    Choose("cboType", u"Числовой"_s);
    Click("cmdOK");
    EXPECT_EQ(Dialog()->focusWidget(), &Input("cboType"));

    Choose("cboType", u"Текстовый"_s);
    Choose("cboUnique", u"Уникальное поле"_s);
    Click("cmdOK");
    EXPECT_EQ(Dialog()->focusWidget(), &Input("cboUnique"));
    EXPECT_EQ(told.boxes.size(), 3);
    EXPECT_EQ(Everything(), before);

    // With this answer ready in the host, the same choice makes Name and Town unique as a pair,
    // which is accepted where Town alone was refused.
    closing.checked = Checked{{2, 3}};
    Choose("cboUnique", u"Уникальное поле"_s);
    Click("cmdOK");
    const FieldDesign town = LoadField(u"tblMain"_s, u"Town"_s);
    // The caption was typed before the first refusal, so it has survived all three.
    EXPECT_EQ(town.properties.caption, u"Город");
    EXPECT_EQ(town.uniqueFields.join(u' '), u"Name Town");
}

TEST_F(FieldDialog, AnotherTypeClearsThePropertiesUntilTheOldOneIsChosenAgain) {
    Set(u"tblMain.City.DefaultValue"_s, u"Ржев"_s);
    Open(u"City"_s);
    // The order matters: the long text keeps the default, yes/no cannot hold it, and going back to
    // text must bring it back although the input was empty in between.
    for (const auto& [type, value] : {std::pair{u"Большой текст"_s, u"Ржев"_s},
                                      {u"Да/Нет"_s, u""_s},
                                      {u"Текстовый"_s, u"Ржев"_s}}) {
        Choose("cboType", type);
        EXPECT_EQ(Input<ComboBox>("cboDefaultValue").Text(), value);
        EXPECT_EQ(Input("chkLookups").isEnabled(), type != u"Да/Нет");
    }
}

TEST_F(FieldDialog, AFieldIsEitherStoredOrCalculated) {
    Open();
    // Each kind is chosen twice, so switching is tried in both directions and more than once.
    for (const char* kind : {"optTypeCalc", "optTypeStored", "optTypeCalc", "optTypeStored"}) {
        Click(kind);
        for (const char* each : {"optTypeCalc", "optTypeStored"})
            EXPECT_EQ(Dialog()->findChild<QRadioButton*>(QString::fromLatin1(each))->isChecked(),
                      qstrcmp(each, kind) == 0);
    }
}

TEST_F(FieldDialog, ARetypedFieldStaysUnique) {
    AddUniqueIndex(u"tblVisits"_s, {u"Price"_s});
    // The field belongs to the visits, so their sub-grid is passed; with the main grid the dialog
    // would look in the wrong table.
    Open(u"Price"_s, grid->GetCurrentSubGrid());
    Choose("cboType", u"Текстовый"_s);
    Click("cmdOK");
    const FieldDesign price = LoadField(u"tblVisits"_s, u"Price"_s);
    EXPECT_EQ(price.type, u"Текстовый");
    // The new type must not cost the field the unique index made above.
    EXPECT_EQ(price.uniqueFields, QStringList(u"Price"_s));
}

TEST_F(FieldDialog, ASubTableFollowsItsNewFieldIntoTheView) {
    Open({}, grid->GetCurrentSubGrid());
    Click("optTypeCalc");
    Click("chkOtherTable");
    Choose("cboOtherTable", u"tblDrugs"_s);
    Choose("cboOtherTableField", u"Drug"_s);
    // Ticking the box opens a prompt for the name of the key, and Return accepts the name proposed
    // there.
    RunProgram({[] { Click("chkCreateForeignKey"); }, [] { user.Press(Qt::Key_Return); }});
    Click("cmdOK");

    ASSERT_FALSE(Dialog()) << told.boxes.join(u'\n').toStdString();
    // The sub-table was set up on tblVisits, but a calculated field needs a view. The field is
    // therefore looked up in qdfVisits, and the sub-grid must show it as a column.
    const FieldDesign drug = LoadField(u"qdfVisits"_s, u"DrugCalc"_s);
    EXPECT_EQ(drug.source.foreignKey, u"DrugID");
    EXPECT_TRUE(drug.properties.otherTableFieldInput) << "nobody knows the numbers of drugs";
    EXPECT_TRUE(grid->GetCurrentSubGrid()->FindColumn(u"DrugCalc"_s));
}

TEST_F(FieldDialog, ASecondKeyToTheSameTableGetsANameOfItsOwn) {
    db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN DrugID INTEGER"_s);
    grid->OpenGrid();
    Open({}, grid->GetCurrentSubGrid());
    Click("optTypeCalc");
    Click("chkOtherTable");
    Choose("cboOtherTable", u"tblDrugs"_s);
    Choose("cboOtherTableField", u"Drug"_s);
    const auto tick = [] { Click("chkCreateForeignKey"); };
    // Escape gives up the new key: the box must not stay ticked, and the existing DrugID remains
    // the key in use.
    RunProgram({tick, [] { user.Press(Qt::Key_Escape); }});
    EXPECT_FALSE(Input<QCheckBox>("chkCreateForeignKey").isChecked());
    EXPECT_EQ(Input<ComboBox>("cboForeignKey").Text(), u"DrugID");

    // A name that is taken is asked for again.
    RunProgram({tick, [] { user.Type(u"DrugID\n"_s); }, [] { user.Type(u"DrugID2\n"_s); }});
    // The one box is the complaint about DrugID, which exists already; the second answer, DrugID2,
    // went through.
    EXPECT_EQ(told.boxes.size(), 1);
    // This click takes the tick away and needs no prompt, so it is the only step. The next line
    // ticks again and accepts the name offered.
    RunProgram({tick});
    RunProgram({tick, [] { user.Press(Qt::Key_Return); }});
    Click("cmdOK");
    ASSERT_FALSE(Dialog()) << told.boxes.join(u'\n').toStdString();
    EXPECT_EQ(LoadField(u"qdfVisits"_s, u"DrugCalc"_s).source.foreignKey, u"DrugID2");
}

TEST_F(FieldDialog, AFormulaForTheDefaultValueIsCheckedBeforeItIsTaken) {
    Open(u"City"_s);
    for (const auto& [typed, taken] :
         {std::pair{u"Формула: 1 + 2"_s, u"FORMULA: 1 + 2"_s}, {u"DELETE FROM tblMain"_s, u""_s}}) {
        RunProgram({[] {
                        Choose("cboDefaultValue", u"<Формула...>"_s);
                        // Delivers waiting events within this step, so a prompt opened through the
                        // event queue is there before the next step types into it.
                        QCoreApplication::sendPostedEvents();
                    },
                    [typed = typed] { user.Type(typed + u'\n'); }});
        // The word for a formula is stored in its fixed form, FORMULA, whichever language it was
        // typed in; a text that is no formula leaves the input empty.
        EXPECT_EQ(Input<ComboBox>("cboDefaultValue").Text(), taken);
    }
    // The refused text was a DELETE, so the three patients show that checking did not run it.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 3);
}

TEST_F(FieldDialog, WhatHappensUnderTheOpenDialogDoesNoHarm) {
    Set(u"tblMain.City.Lookups"_s, u"Ржев"_s);
    Open(u"City"_s);
    Enter("txtOrder", u"1"_s);
    Click("chkRequired");
    // Changes the list while the dialog still holds the old one with a single entry.
    Set(u"tblMain.City.Lookups"_s, u"Ржев\rТверь"_s);
    grid->CloseGrid();
    // The dialog was opened with this grid, and OK must work without it.
    delete grid;
    Click("cmdOK");
    const FieldProperties saved = LoadField(u"tblMain"_s, u"City"_s).properties;
    EXPECT_TRUE(saved.required);
    // Two entries mean that the save kept the newer list, as the user had not touched it in the
    // dialog.
    EXPECT_EQ(saved.lookups.size(), 2);
}

TEST_F(FieldDialog, AGuestCanOnlyLook) {
    db.SetMultiuserOn(true);
    db.SetUser({.id = 1, .name = u"Гость"_s, .role = u"Гость"_s});
    Open(u"City"_s);
    for (const char* name : {"txtField", "cboType", "chkLookups", "lblFormatTip", "cmdOK"})
        EXPECT_FALSE(Input(name).isEnabled()) << name;
    // Looking includes leaving: Escape must close the dialog even though OK is disabled.
    user.Press(Qt::Key_Escape);
    EXPECT_FALSE(Dialog());
}

TEST(ProposedNames, FollowTheKindAndKeepWhatWasTyped) {
    using enum FieldDesign::Kind;
    // The result is name and caption with a space between. Endings and captions that were proposed
    // change with the kind and type, so Field3 as a picture becomes "Field3Pic Картинка 3". What
    // was typed stays: PicturePic2 as text loses just the inner Pic and gives Picture2, and its
    // caption "Картинка дня" is kept.
    const struct {
        FieldDesign::Kind kind;
        QString type, name, caption, result;
    } cases[] = {
        {Stored, u"Картинка"_s, u"Field3"_s, u"Новое поле 3"_s, u"Field3Pic Картинка 3"_s},
        {Stored, u"Текстовый"_s, u"Field3Pic"_s, u"Картинка 3"_s, u"Field3 Новое поле 3"_s},
        {Stored, u"Текстовый"_s, u"PicturePic2"_s, u"Картинка дня"_s, u"Picture2 Картинка дня"_s},
        {Stored, u"Картинка"_s, u"Field3Calc"_s, u"Фото"_s, u"Field3Pic Фото"_s},
        {Calculated, u"Картинка"_s, u"Field3Pic"_s, u"Фото"_s, u"Field3Calc Фото"_s},
        {Joined, u"Картинка"_s, u"Field3Calc"_s, u"Фото"_s, u"Field3Calc Фото"_s},
    };
    for (const auto& [kind, type, name, caption, result] : cases) {
        const FieldDesign field{.name = name, .kind = kind, .type = type, .properties = {caption}};
        EXPECT_EQ(NameForKind(field) + u' ' + CaptionForType(field), result);
    }
    // The key is named after the field shown, ClientName, and not after the table it points to.
    EXPECT_EQ(NameForForeignKey({u"tblMain"_s, u"ClientName"_s}), u"ClientID");
}
