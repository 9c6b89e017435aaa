/*
 * Drives an editable list by mouse and keyboard and compares its content in stored form, where ~
 * parts the rows and | the cells. The fixture shows three columns, a check box, a free text and a
 * choice from a fixed list, beside buttons that add, delete and move rows. Text commits the open
 * cell before it reads the rows, so each check also tests whether the edit is accepted.
 */
#include "grid/dialogs/listeditor.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "grid/cells/listgrid.h"
#include "ui/grid/gridcontrol.h"
#include "ui/grid/griddropdown.h"
#include "ui/user.h"

#include <QApplication>
#include <QFile>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

using enum ListEditor::Button;

struct Rules : Practice {
    Rules() {
        auto* layout = new QVBoxLayout(&window);
        // The layout hands the list over to the window, which deletes it.
        layout->addWidget(list);
        for (const ListEditor::Button button : {Add, Delete, MoveUp, MoveDown})
            layout->addWidget(buttons[button] = list->MakeButton(button));
        // The second row has no third cell. It reads back as empty, not as the default NO, which
        // is meant for new rows.
        list->SetText(u"1|City|NO~0|Name"_s);
        window.resize(600, 400);
        window.show();
        QApplication::processEvents();
    }
    // "refused" stands for a commit that failed, so a rejected edit can be compared like any other
    // text.
    QString Text() { return list->Commit() ? TextRowsToText(list->Rows()) : u"refused"_s; }
    void Press(ListEditor::Button button) { user.Click(*buttons[button]); }

    MessageLog told;
    QWidget window;
    ListEditor* list =
        new ListEditor("grdRules", u"Правила"_s,
                       {{u"TurnOn"_s, u"Вкл."_s, 900, ListColumn::Check, {}, false, u"1"_s},
                        {u"Field"_s, u"Поле"_s},
                        {.field = u"Permission"_s,
                         .caption = u"Право"_s,
                         .items = {u"NO|Скрыто"_s, u"RO|Чтение"_s},
                         .onlyListed = true,
                         .defaultValue = u"NO"_s}});
    std::map<ListEditor::Button, QPushButton*> buttons;
};

}  // namespace

TEST_F(Rules, AreAddedMovedAndDeletedWithACellStillOpen) {
    EXPECT_EQ(Text(), u"1|City|NO~0|Name|");
    // The new row goes to the end, below Name, and one move puts it between the two. The last cell
    // is still open when MoveUp is pressed, and "Чт" has to be completed to "Чтение" and stored as
    // its code RO.
    Press(Add);
    user.Keys(u"'Born' Tab 'Чт'"_s);
    Press(MoveUp);
    EXPECT_EQ(Text(), u"1|City|NO~1|Born|RO~0|Name|");
    user.Click(CellOf(list->Grid(), 0, u"Field"_s));
    EXPECT_FALSE(buttons[MoveUp]->isEnabled());
    // Deleting City leaves Born as the current first row, and MoveDown then puts it below Name.
    Press(Delete);
    Press(MoveDown);
    Press(Add);
    Press(Add);
    EXPECT_EQ(Text(), u"0|Name|~1|Born|RO") << "rows that were only started are left out";
    SetColumnInAllRows(list->Grid(), u"TurnOn"_s, false);
    EXPECT_EQ(Text(), u"0|Name|~0|Born|RO");
    ClearListGrid(list->Grid());
    EXPECT_EQ(Text(), QString());
}

TEST_F(Rules, KeepTheFirstWordOfANewRowBesideItsDefaults) {
    for (const QString& keys : {u"'Чтение'"_s, u"F4 Down Down Enter"_s}) {
        // The emptied list still offers a blank row to click. Its first entry brings in the
        // defaults, and the chosen RO must not be replaced by the default NO. In the drop-down the
        // second Down reaches RO, the second item.
        list->SetRows({});
        user.Click(CellOf(list->Grid(), 0, u"Permission"_s));
        user.Keys(keys);
        EXPECT_EQ(Text(), u"1||RO") << keys.toStdString();
    }
}

TEST_F(Rules, RefuseTheSeparatorsOfTheirStoredText) {
    // Stored unchanged, these would be read back as an extra cell or an extra row.
    for (const QString& typed : {u"a|b"_s, u"a~b"_s}) {
        user.Click(CellOf(list->Grid(), 0, u"Field"_s));
        user.Type(typed);
        EXPECT_EQ(Text(), u"refused");
        // Escape drops the refused text, so the next commit succeeds without a message; two
        // refusals therefore make two boxes.
        user.Press(Qt::Key_Escape);
        EXPECT_EQ(Text(), u"1|City|NO~0|Name|");
    }
    EXPECT_EQ(told.boxes.size(), 2);
}

TEST_F(Rules, TakeTheFirstFieldOfTheRowChosenUnderACell) {
    auto fields = std::make_shared<Recordset>();
    fields->Open(u"SELECT UserName, UserRole FROM tblUsers"_s, db.Con());
    GridDropDown dropDown;
    BindDropDownToRecordset(list->Column(u"Field"_s), dropDown, fields);
    user.Click(CellOf(list->Grid(), 0, u"Field"_s));
    // The typed beginning finds the user's row, and the cell takes UserName, the first field, not
    // the role.
    user.Type(u"Пё\n"_s);
    EXPECT_EQ(Text(), u"1|Пётр|NO~0|Name|");
}

TEST_F(Rules, ComeBackFromTheirFileAndSurviveAForeignOne) {
    host.chosenFile = folder.filePath(u"Rules.ini"_s);
    ASSERT_TRUE(list->SaveGridToFile(u"Rules.ini"_s, u"Rules"_s));
    // Emptied first, so the rules can only come back from the file.
    list->SetRows({});
    ASSERT_TRUE(list->LoadGridFromFile());
    EXPECT_EQ(Text(), u"1|City|NO~0|Name|");

    QFile file(host.chosenFile);
    // WriteOnly truncates the file, so nothing of the saved rules is left in it.
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("Dear colleague,\nsee you at five.");
    // Closing writes out the buffer, so the load below sees the whole text.
    file.close();
    EXPECT_FALSE(list->LoadGridFromFile());
    // A file that cannot be read as rules must leave the current rows as they are.
    EXPECT_EQ(Text(), u"1|City|NO~0|Name|");
}
