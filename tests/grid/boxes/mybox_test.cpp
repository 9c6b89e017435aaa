/*
 * Checks how the boxes take, judge and pass on what a user types, clicks or picks. Card creates
 * tblCards with one row and two lists; a test adds its own settings before OpenCard, because Open
 * reads them. A refusal shows as the label lblProblem, which TakeProblem reads and removes so that
 * the next check sees only a new one. Changed names the boxes that report a change. The last test
 * uses a joined view instead, where picking a name sets a foreign key.
 */
#include "grid/boxes/boxedrecord.h"
#include "grid/table/frmtable.h"
#include "ui/controls/combobox.h"
#include "ui/controls/listbox.h"
#include "ui/grid/gridcontrol.h"

#include <QApplication>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

struct Card : BoxedRecord {
    Card() {
        db.Con().Execute(
            u"CREATE TABLE tblCards (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
            u"Name TEXT(5), Born DATETIME, Notes LONGTEXT, Allergy TEXT(99), City TEXT(50), "
            u"Paid YESNO, Weight DOUBLE, Visits INTEGER)"_s);
        // These values are easily altered by merely showing them: a time behind the date, line
        // breaks within and at the end of the notes, three decimals, and мед and Тверь, which
        // their lists do not offer.
        db.Con().Execute(
            u"INSERT INTO tblCards (Born, Notes, Allergy, City, Weight, Visits) VALUES "
            u"(#1964-03-11 10:15:00#, 'а' & Chr(10) & 'б' & Chr(13), 'мед, йод', 'Тверь', 61.125, 0)"_s);
        Set(u"tblCards.Allergy.Lookups"_s, u"йод\rпыльца"_s);
        Set(u"tblCards.Allergy.MultipleCheck"_s, u"1"_s);
        Set(u"tblCards.City.Lookups"_s, u"Ржев\rРига\rСтарица"_s);
    }
    void OpenCard() { Open(u"tblCards"_s, fields); }
    /// Returns the reason that stands below a box, and removes it.
    QString TakeProblem() const {
        // Owning the label deletes it on return, which also takes it out of the window; a second
        // call then gives an empty text.
        const std::unique_ptr<QLabel> tip(window.findChild<QLabel*>(u"lblProblem"_s));
        return tip ? tip->text() : QString();
    }
    QStringList Changed() const {
        QStringList changed;
        for (const MyBox* box : boxes) {
            if (box->IsChanged())
                changed += box->DataField();
        }
        return changed;
    }
    QStringList Offered(const char* field) const {
        Editor(field).setFocus();
        user.Press(Qt::Key_F4);
        // The cast is unchecked, so the field must be one whose editor is a drop-down list.
        auto& list = static_cast<ComboBox&>(Editor(field));
        list.hidePopup();
        QStringList texts;
        for (const ListEntry& entry : list.Entries())
            texts += entry.text;
        return texts;
    }

    const QStringList fields = u"Name Born Notes Allergy City Paid Weight Visits"_s.split(u' ');
};

}  // namespace

TEST_F(Card, PassingThroughItsBoxesChangesNothing) {
    // The record exists and key has a value, so the defaults must not replace its empty Name or
    // its Visits of 0.
    Set(u"tblCards.Name.DefaultValue"_s, u"Анна"_s);
    Set(u"tblCards.Visits.DefaultValue"_s, u"1"_s);
    Set(u"tblCards.City.DropDownList"_s, u"1"_s);
    OpenCard();
    // Seven tabs lead through eight fields, from Name to Visits; the many-line Notes has to let
    // the Tab pass too.
    user.Type(QString(fields.size() - 1, u'\t'));
    EXPECT_TRUE(Editor("Visits").hasFocus());
    user.Press(Qt::Key_Tab);
    EXPECT_EQ(Changed(), QStringList());
    // City holds Тверь, which its closed list lacks, and is still accepted because nobody has
    // touched it.
    for (MyBox* box : boxes)
        EXPECT_TRUE(box->CheckValue());

    // An empty date must stay empty when it is clicked.
    Box("Born").Load(Values::Null());
    for (const MyBox* box : boxes) {
        // A click on a tick box or a ticked list is itself a change, so these kinds are left out.
        if (box->MainType() != MyBox::CheckBox && box->MainType() != MyBox::CheckedList)
            user.Click(*box->MainControl());
    }
    EXPECT_EQ(Changed(), QStringList());
}

TEST_F(Card, KeepsATickedValueThatItsListHasLost) {
    OpenCard();
    auto& list = static_cast<ListBox&>(Editor("Allergy"));
    list.setFocus();
    // Ticks пыльца. The result follows the order of the list and puts мед, which the list lacks,
    // at the end: "мед, йод" becomes "йод, пыльца, мед".
    list.setCurrentRow(1);
    user.Press(Qt::Key_Space);
    EXPECT_EQ(Box("Allergy").Value(), u"йод, пыльца, мед"_s);
}

TEST_F(Card, TakesNoInputWhenTheRecordMayNotBeWritten) {
    mayWrite = false;
    OpenCard();
    for (const MyBox* box : boxes) {
        user.Click(*box->findChild<QLabel*>(u"lblCaption"_s));
        // The keys cover typing, ticking, moving through a list and deleting.
        user.Keys(u"'1' Space Down Space Delete Up"_s);
    }
    EXPECT_EQ(Changed(), QStringList());

    // The window is not opened again: after a Load, the same click on the caption must tick the
    // box.
    mayWrite = true;
    Box("Paid").Load(false);
    user.Click(*Box("Paid").findChild<QLabel*>(u"lblCaption"_s));
    EXPECT_EQ(Changed(), QStringList{u"Paid"_s});
}

TEST_F(Card, ADoubleClickSetsATickOnce) {
    OpenCard();
    // A double click must not tick the box and then untick it, whether it hits the box or its
    // caption.
    for (QWidget* hit : {&Editor("Paid"), Box("Paid").findChild<QWidget*>(u"lblCaption"_s)}) {
        Box("Paid").Load(false);
        user.DoubleClick(*hit);
        EXPECT_EQ(Box("Paid").Value(), true) << hit->objectName().toStdString();
    }
}

TEST_F(Card, RefusesWhatDoesNotFitAndKeepsIt) {
    Set(u"tblCards.Notes.EditMask"_s, u"[А-Я]*"_s);
    Set(u"tblCards.City.DropDownList"_s, u"1"_s);
    OpenCard();
    // Name holds five letters and Вероника has eight; the mask of Notes wants a capital first;
    // Клин is not in the closed list; a lone minus is no number; the last value is too large for
    // an INTEGER.
    const struct {
        const char* field;
        QString refused, accepted;
    } cases[] = {{"Name", u"Вероника"_s, u"Вера"_s},
                 {"Notes", u"здоров"_s, u"Здоров"_s},
                 {"City", u"Клин"_s, u"Рига"_s},
                 {"Weight", u"-"_s, u"-1,5"_s},
                 {"Visits", u"99999999999"_s, u""_s}};
    for (const auto& [field, refused, accepted] : cases) {
        SCOPED_TRACE(field);
        Box(field).SetValue(refused);
        EXPECT_FALSE(Box(field).CheckValue());
        EXPECT_NE(TakeProblem(), QString());
        // The refused text stays in the box, so the user can correct it.
        EXPECT_EQ(Box(field).Value(), refused);
        Box(field).SetValue(accepted);
        EXPECT_TRUE(Box(field).CheckValue());
    }
    // Visits came last and took an empty text, which a number box hands on as Null.
    EXPECT_TRUE(Values::IsNull(Box("Visits").Value()));
}

TEST_F(Card, ComplainsOnceWhenTheUserLeavesABadValue) {
    Set(u"tblCards.Name.EditMask"_s, u"##-??"_s);
    OpenCard();
    // The mask wants two digits before the hyphen and the text has one, so the Tab does not get
    // away from the box.
    user.Type(u"1-ABC\t"_s);
    QCoreApplication::processEvents();
    EXPECT_TRUE(Editor("Name").hasFocus());
    EXPECT_NE(TakeProblem(), QString());
    // The second Tab brings no new complaint, so the user is not trapped, but CheckValue still
    // refuses the value.
    user.Type(u"\t"_s);
    QCoreApplication::processEvents();
    EXPECT_EQ(TakeProblem(), QString());
    EXPECT_FALSE(Box("Name").CheckValue());
}

TEST_F(Card, TabPassesTheButtonThatF4Presses) {
    Set(u"tblCards.Name.LookupsTable"_s, u"tblMain"_s);
    Set(u"tblCards.Name.LookupsTableField"_s, u"Name"_s);
    OpenCard();
    Editor("Name").setFocus();
    user.Press(Qt::Key_Tab);
    EXPECT_TRUE(Editor("Born").hasFocus());
    Editor("Name").setFocus();
    // The second step runs while the list opened by the first is still modal, which is why it can
    // find it as the active modal widget.
    RunProgram({[&] { user.Press(Qt::Key_F4); },
                [&] {
                    auto* list = qobject_cast<frmTable*>(QApplication::activeModalWidget());
                    ASSERT_TRUE(list);
                    user.DoubleClick(CellOf(list->Grid().MainGrid(), 1, u"Name"_s));
                }});
    EXPECT_EQ(Box("Name").Value(), u"Анна"_s);
}

TEST_F(Card, ATypedTownIsTheOneInTheListOfTowns) {
    db.Con().Execute(u"CREATE TABLE tblTowns (ID AutoIncrement PRIMARY KEY, Town TEXT(50))"_s);
    // Ржев occurs twice, so equal names have to count as one. Бор is also the beginning of Борок,
    // and Рига and Ржев share a first letter.
    for (const QString& town :
         {u"Старица"_s, u"Ржев"_s, u"Рига"_s, u"Ржев"_s, u"Борок"_s, u"Бор"_s, u"Орёл"_s})
        db.Con().Execute(u"INSERT INTO tblTowns (Town) VALUES ('%1')"_s.arg(town));
    Set(u"tblCards.City.Lookups"_s, {});
    Set(u"tblCards.City.LookupsTable"_s, u"tblTowns"_s);
    Set(u"tblCards.City.LookupsTableField"_s, u"Town"_s);
    Set(u"tblCards.City.DefaultValue"_s, u"Ржев"_s);
    key = {};
    OpenCard();
    // What is typed is completed from the list. One town begins with рж, so it is taken in the
    // list's spelling, while р fits two and is refused with its completion ржев still shown. A
    // full match wins, so бор gives Бор and not Борок. Delete drops the completion and keeps стар,
    // End accepts it, and Клин is stored although the list lacks it.
    const struct {
        QString keys, stored;
        bool isRefused = false;
    } cases[] = {
        {u"'стариц'"_s, u"Старица"_s}, {u"'бор'"_s, u"Бор"_s},      {u"'РЖЕВ'"_s, u"Ржев"_s},
        {u"'рж'"_s, u"Ржев"_s},        {u"'р'"_s, u"ржев"_s, true}, {u"'стар' Delete"_s, u"стар"_s},
        {u"'Клин'"_s, u"Клин"_s},      {u"'р' End"_s, u"Ржев"_s},   {u"'орел'"_s, u"Орёл"_s}};
    for (const auto& [keys, stored, isRefused] : cases) {
        SCOPED_TRACE(keys.toStdString());
        // Leaving for another box first makes the click a fresh entry into City, so the keys
        // replace the loaded Ржев.
        Editor("Name").setFocus();
        Box("City").Load(u"Ржев"_s);
        user.Click(Editor("City"));
        user.Keys(keys + u" Tab"_s);
        QCoreApplication::processEvents();
        EXPECT_EQ(Box("City").Value(), stored);
        EXPECT_EQ(TakeProblem().isEmpty(), !isRefused);
        EXPECT_EQ(Box("City").CheckValue(), !isRefused) << "saving judges as leaving does";
        // CheckValue may have put the label up again; left there, it would count against the next
        // case.
        TakeProblem();
    }
    user.Click(Editor("City"));
    user.Keys(u"Ctrl+A 'р' Tab"_s);
    QCoreApplication::processEvents();
    RunProgram({[&] { user.Click(Button("City")); },
                [&] {
                    auto* list = qobject_cast<frmTable*>(QApplication::activeModalWidget());
                    ASSERT_TRUE(list);
                    user.DoubleClick(CellOf(list->Grid().MainGrid(), 1, u"Town"_s));
                }});
    EXPECT_EQ(TakeProblem(), QString()) << "a choice answers the refusal";
    EXPECT_TRUE(Box("City").CheckValue());
}

// Else "ОсташковСТАРИЦА" is stored, and joins the list of towns.
TEST_F(Card, ATownTypedAfterAClickReplacesTheOldOne) {
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"a click from another box", [&] { user.Click(Editor("City")); }},
        {"Tab and a click", [&] { user.Press(Qt::Key_Tab), user.Click(Editor("City")); }},
        {"a double click", [&] { user.DoubleClick(Editor("City")); }},
        {"a third click", [&] { user.DoubleClick(Editor("City")), user.Click(Editor("City")); }}};
    for (const QString& list : {u"1"_s, u"0"_s}) {
        Set(u"tblCards.City.DropDownList"_s, list);
        OpenCard();
        for (const auto& [name, way] : ways) {
            SCOPED_TRACE(name);
            // A double click in a text field usually selects one word, so a name of two words
            // shows whether the whole text is replaced.
            Box("City").Load(u"Великие Луки"_s);
            Editor("Name").setFocus();
            way();
            user.Type(u"Старица\t"_s);
            EXPECT_EQ(Box("City").Value(), u"Старица"_s);
        }
    }
}

TEST_F(Card, AListOnlyDropDownJudgesTheWholeTextWhenItIsLeft) {
    Set(u"tblCards.City.DropDownList"_s, u"1"_s);
    OpenCard();
    Editor("City").setFocus();
    // The first letter р is completed to ржев, the first match in the list. И then replaces the
    // completion and gives рИга, with the typed capital kept, and Backspace removes only the
    // completed га. On leaving, one match is put into the list's spelling. After the refused рю
    // the focus is still in City, so the next step needs no Shift+Tab.
    const std::pair<QString, QString> steps[] = {{u"Ctrl+A Delete"_s, u""_s},
                                                 {u"'р'"_s, u"ржев"_s},
                                                 {u"'И'"_s, u"рИга"_s},
                                                 {u"Backspace"_s, u"рИ"_s},
                                                 {u"'г' Tab"_s, u"Рига"_s},
                                                 {u"Shift+Tab 'рю' Tab"_s, u"рю"_s},
                                                 {u"Ctrl+A 'с' Tab"_s, u"Старица"_s},
                                                 {u"Shift+Tab 'р' Tab"_s, u"ржев"_s}};
    for (const auto& [keys, shown] : steps) {
        user.Keys(keys);
        QCoreApplication::processEvents();
        EXPECT_EQ(Box("City").Value().toString(), shown) << keys.toStdString();
        // A text is judged only when the box is left, so the early р without a Tab brings no
        // complaint; рю fits no town and the last р fits two.
        const bool isRefused = keys.endsWith(u"рю' Tab") || keys.endsWith(u"р' Tab");
        EXPECT_EQ(TakeProblem().isEmpty(), !isRefused) << keys.toStdString();
    }
}

TEST_F(Card, AListFollowsOtherBoxesAndShowsNothingHidden) {
    // The mark <City> stands for the present value of the City box, so the list has to be built
    // anew when that changes.
    Set(u"tblCards.Name.LookupsTable"_s,
        u"Формула: SELECT Name FROM tblMain WHERE City = <City> ORDER BY Name"_s);
    OpenCard();
    Box("City").SetValue(u"Ржев"_s);
    EXPECT_EQ(Offered("Name"), (QStringList{u"Борис"_s, u"Вера"_s}));

    // The focus leaves Name here, so that Offered enters it afresh.
    Editor("City").setFocus();
    // Quotes and a field mark within a value must stay plain text in the query; no patient lives
    // in such a town, so the list is empty.
    Box("City").SetValue(u"' OR '' = '<Name>"_s);
    EXPECT_EQ(Offered("Name"), QStringList());

    Editor("City").setFocus();
    Box("City").SetValue(u"Ржев"_s);
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    // The query would again find two names, but this user may not see that field, and so gets
    // none.
    db.SetPermissions({.fields = {{u"tblMain"_s, u"Name"_s, Permission::Hidden}}});
    EXPECT_EQ(Offered("Name"), QStringList());
}

TEST_F(Card, KeepsAConfidentialValueOutOfSightAndOutOfMessages) {
    Set(u"tblCards.Notes.Confidential"_s, u"1"_s);
    Set(u"tblCards.Notes.EditMask"_s, u"#*"_s);
    OpenCard();
    const auto shown = [&](const QString& text) {
        Box("Notes").SetValue(text);
        return Box("Notes").grab().toImage();
    };
    // The words have four and six letters, so equal images mean that not even the length can be
    // seen.
    EXPECT_EQ(shown(u"одно"_s), shown(u"другое"_s));
    // The mask wants a digit first, so the value is refused, and the message must not quote it.
    EXPECT_FALSE(Box("Notes").CheckValue());
    EXPECT_FALSE(TakeProblem().contains(u"другое"));
    EXPECT_NE(shown(u"одно"_s), shown(u"другое"_s)) << "it is shown while it is edited";
}

TEST_F(BoxedRecord, AJoinedBoxHandsTheLastPickedKeyToItsForm) {
    db.Con().Execute(
        u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, tblMain.Name AS NameCalc, tblMain.City AS "
        u"CityCalc FROM tblVisits LEFT JOIN tblMain ON tblVisits.MainID = tblMain.ID"_s);
    // This setting makes the joined name open to input; CityCalc has none and stays read-only.
    Set(u"qdfVisits.NameCalc.OtherTableFieldInput"_s, u"1"_s);
    Open(u"qdfVisits"_s, {u"NameCalc"_s, u"CityCalc"_s});
    EXPECT_FALSE(Box("CityCalc").IsEditable());
    // Two picks in a row: the second, Анна with key 2, has to replace the first, and the joined
    // city follows it.
    for (const int row : {2, 1})
        RunProgram({[&] { user.Click(Button("NameCalc")); },
                    [&] {
                        auto* list = qobject_cast<frmTable*>(QApplication::activeModalWidget());
                        user.DoubleClick(CellOf(list->Grid().MainGrid(), row, u"Name"_s));
                    }});
    EXPECT_EQ(foreignKeys[u"MainID"_s], u"2");
    EXPECT_EQ(Box("NameCalc").Value(), u"Анна"_s);
    EXPECT_EQ(Box("CityCalc").Value(), u"Старица"_s);

    // The modal list had the activation, so the window takes it back before keys are sent.
    window.activateWindow();
    QCoreApplication::processEvents();
    const auto type = [this](const QString& name) {
        user.Click(Editor("NameCalc"));
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(name);
        return Box("NameCalc").CheckValue();
    };
    // Now Вера and Верба both begin with Вер, which makes that text ambiguous.
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Верба')"_s);
    user.Click(Editor("NameCalc"));
    user.Keys(u"Ctrl+A 'Вер' Tab"_s);
    QCoreApplication::processEvents();
    EXPECT_TRUE(Editor("NameCalc").hasFocus()) << "one Tab is enough to be told";
    EXPECT_FALSE(type(u"Вер"_s)) << "two names begin so";
    EXPECT_FALSE(type(u"Вероника"_s));
    // Refused texts leave the key of the last accepted name in place.
    EXPECT_EQ(foreignKeys[u"MainID"_s], u"2");
    // A full match wins over the longer Верба and ignores case; below, Бо is enough because only
    // Борис begins so.
    EXPECT_TRUE(type(u"вера"_s));
    EXPECT_EQ(foreignKeys[u"MainID"_s], u"1");
    EXPECT_EQ(Box("NameCalc").Value(), u"Вера"_s);
    EXPECT_TRUE(type(u"Бо"_s));
    EXPECT_EQ(foreignKeys[u"MainID"_s], u"3");
    user.Press(Qt::Key_Delete);
    // Clearing the name empties the foreign key and the joined city as well.
    EXPECT_EQ(foreignKeys[u"MainID"_s], u"");
    EXPECT_EQ(Box("CityCalc").Value(), u""_s);

    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    // Picking a name would write MainID, so a read-only MainID closes the name box too.
    db.SetPermissions({.fields = {{u"tblVisits"_s, u"MainID"_s, Permission::ReadOnly}}});
    Open(u"qdfVisits"_s, {u"NameCalc"_s});
    EXPECT_FALSE(Box("NameCalc").IsEditable());
}
