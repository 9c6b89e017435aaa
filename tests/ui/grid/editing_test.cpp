#include "ui/grid/gridhost.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPointer>

using namespace Qt::StringLiterals;

namespace {

/// What a user does, and what the host is told meanwhile.
struct Case {
    const char* name;
    const char* steps;
    const char* events;
    const char* rows = "Анна 30; Борис 40; Вера 50";
    const char* refused = "";
};

void PrintTo(const Case& test, std::ostream* out) {
    *out << test.steps;
}

struct Editing : GridTest {
    Editing() {
        grid.SetAllowAddNew(true);
        grid.FindColumn(u"Paid"_s)->Items().SetPresentation(ValueItems::CheckBox);
        host.Log();
    }
};

struct EditingEvents : Editing, testing::WithParamInterface<Case> {};

const Case cases[] = {
    {"Typing", "'Я' Enter",
     "BeforeColEdit Name; ColEdit Name; Change Я; BeforeColUpdate Name Анна; AfterColUpdate Name; "
     "AfterColEdit Name",
     "Я 30; Борис 40; Вера 50"},
    {"AnUntouchedCell", "F2 Enter Down",
     "BeforeColEdit Name; ColEdit Name; AfterColEdit Name; RowColChange 0 0"},
    {"Esc", "'Я' Esc Down",
     "BeforeColEdit Name; ColEdit Name; Change Я; AfterColEdit Name; RowColChange 0 0"},
    {"ASecondEscDropsTheRow", "'Я' Enter F2 Esc Esc Down",
     "BeforeColEdit Name; ColEdit Name; Change Я; BeforeColUpdate Name Анна; AfterColUpdate Name; "
     "AfterColEdit Name; BeforeColEdit Name; ColEdit Name; AfterColEdit Name; RowColChange 0 0"},
    {"LeavingTheRow", "Right '7' Name:2",
     "RowColChange 0 0; BeforeColEdit Age; ColEdit Age; Change 7; BeforeColUpdate Age 30; "
     "AfterColUpdate Age; AfterColEdit Age; BeforeUpdate; WriteRow; AfterUpdate; RowColChange 0 1",
     "Анна 7; Борис 40; Вера 50"},
    {"ATick", "End Space Down",
     "RowColChange 0 0; BeforeColEdit Paid; ColEdit Paid; Change -1; BeforeColUpdate Paid ; "
     "AfterColUpdate Paid; AfterColEdit Paid; BeforeUpdate; WriteRow; AfterUpdate; "
     "RowColChange 0 3"},
    {"ANewRow", "Name:3 'Я' Tab '7' Up",
     "RowColChange 0 0; BeforeColEdit Name; ColEdit Name; NewRow; Change Я; BeforeColUpdate Name ; "
     "AfterColUpdate Name; AfterColEdit Name; RowColChange - 0; BeforeColEdit Age; ColEdit Age; "
     "Change 7; BeforeColUpdate Age ; AfterColUpdate Age; AfterColEdit Age; BeforeUpdate; "
     "WriteRow; AfterUpdate; RowColChange - 1",
     "Анна 30; Борис 40; Вера 50; Я 7"},
    {"OneNewRowAfterTheOther", "Name:3 'Я' Down 'Ю' Enter End Tab",
     "RowColChange 0 0; BeforeColEdit Name; ColEdit Name; NewRow; Change Я; BeforeColUpdate Name ; "
     "AfterColUpdate Name; AfterColEdit Name; BeforeUpdate; WriteRow; AfterUpdate; "
     "RowColChange - 0; BeforeColEdit Name; ColEdit Name; NewRow; Change Ю; BeforeColUpdate Name ; "
     "AfterColUpdate Name; AfterColEdit Name; RowColChange - 0; BeforeUpdate; WriteRow; "
     "AfterUpdate; RowColChange - 3",
     "Анна 30; Борис 40; Вера 50; Я ; Ю "},
    {"ANewRowThatIsDropped", "Name:3 'Я' Esc Up",
     "RowColChange 0 0; BeforeColEdit Name; ColEdit Name; NewRow; Change Я; AfterColEdit Name; "
     "RowColChange - 0"},
    {"NoNumber", "Right '5-' Down Esc Up",
     "RowColChange 0 0; BeforeColEdit Age; ColEdit Age; Change 5; Change 5-; BeforeColUpdate Age "
     "30; AfterColEdit Age"},
    {"NoWayIn", "'Я' F2 End Space Paid:0",
     "BeforeColEdit Name; BeforeColEdit Name; RowColChange 0 0; BeforeColEdit Paid; "
     "BeforeColEdit Paid",
     "Анна 30; Борис 40; Вера 50", "BeforeColEdit"},
    {"ARefusedText", "'Я' Name:2 Enter Tab Esc",
     "BeforeColEdit Name; ColEdit Name; Change Я; BeforeColUpdate Name Анна; BeforeColUpdate Name "
     "Анна; BeforeColUpdate Name Анна; AfterColEdit Name",
     "Анна 30; Борис 40; Вера 50", "BeforeColUpdate"},
    {"ARefusedRow", "Right '7' Down Up Left Esc Down",
     "RowColChange 0 0; BeforeColEdit Age; ColEdit Age; Change 7; BeforeColUpdate Age 30; "
     "AfterColUpdate Age; AfterColEdit Age; BeforeUpdate; RowColChange 0 1; RowColChange 0 0",
     "Анна 30; Борис 40; Вера 50", "BeforeUpdate"},
    {"ARefusedWrite", "Right '7' Down Esc Down",
     "RowColChange 0 0; BeforeColEdit Age; ColEdit Age; Change 7; BeforeColUpdate Age 30; "
     "AfterColUpdate Age; AfterColEdit Age; BeforeUpdate; WriteRow; Error other; "
     "RowColChange 0 1",
     "Анна 30; Борис 40; Вера 50", "WriteRow"},
    {"ARefusedTick", "End Space Down",
     "RowColChange 0 0; BeforeColEdit Paid; ColEdit Paid; Change -1; BeforeColUpdate Paid ; "
     "AfterColEdit Paid; RowColChange 0 3",
     "Анна 30; Борис 40; Вера 50", "BeforeColUpdate"},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(, EditingEvents, testing::ValuesIn(cases),
                         [](const auto& info) { return info.param.name; });

TEST_P(EditingEvents, ComeInTheirOrder) {
    host.refused = {QString::fromLatin1(GetParam().refused)};
    Do(GetParam().steps);
    EXPECT_EQ(host.Log(), GetParam().events);
    EXPECT_EQ(Rows(), GetParam().rows);
}

TEST_F(Editing, ARefusedCellTakesTheFocusBackWithItsTextSelected) {
    host.refused = {u"BeforeColUpdate"_s};
    Do("'Ян'");
    grid.SetSelection(1, 1);
    const QWidget* box = QApplication::focusWidget();
    Do("Age:2");
    EXPECT_EQ(QApplication::focusWidget(), box);
    EXPECT_EQ(grid.EditText(), u"Ян"_s);
    EXPECT_EQ(grid.SelStart(), 0);
    EXPECT_EQ(grid.SelLength(), 2);
    EXPECT_EQ(people->Fields(0).Value(), u"Анна"_s);
}

// Else "1500" typed over 1200 becomes 12 001 500.
TEST_F(Editing, AClickThatOpensACellSelectsItsText) {
    Do("Age:0 Age:0 '7' Enter");
    EXPECT_EQ(grid.FindColumn(u"Age"_s)->Value(), 7);
    Do("Age:1 Age:1 Age:1 '5' Enter");
    EXPECT_GT(grid.FindColumn(u"Age"_s)->Text().size(), 1) << "the next click places the caret";
    Do("Down F2 Age:2 '5' Enter");
    EXPECT_EQ(grid.FindColumn(u"Age"_s)->Value(), 5) << "opened by a key, then clicked at";
}

TEST_F(Editing, PlacesInATextOfManyLinesCountItsLineEnds) {
    GridColumn& name = *grid.FindColumn(u"Name"_s);
    name.SetWrapText(true);
    name.SetValue(u"Анна\r\nПетровна"_s);
    Do("F2");
    grid.SetSelection(6, 4);
    EXPECT_EQ(grid.SelStart(), 6);
    EXPECT_EQ(grid.SelLength(), 4);
    Do("'Ив' Ctrl+Enter");
    EXPECT_EQ(name.Value(), u"Анна\r\nИвовна"_s);
    Do("F2 Enter 'Я' Ctrl+Enter");
    EXPECT_EQ(name.Value(), u"Анна\r\nИвовна\r\nЯ"_s) << "an opened text is written on";
    Do("'Я' Ctrl+Enter");
    EXPECT_EQ(name.Value(), u"Я"_s) << "typing over a closed cell replaces its text";
}

TEST_F(Editing, AMaskIsFilledWhenTheCellIsLeft) {
    GridColumn& name = *grid.FindColumn(u"Name"_s);
    name.SetEditMask(u"+7 (###) ###-##-##"_s);
    Do("F2 Enter");
    EXPECT_EQ(name.Value(), u"Анна"_s) << "a stored text that does not fit stays";
    Do("'8' Space '(944)123-45-37' Enter");
    EXPECT_EQ(name.Value(), u"+7 (944) 123-45-37"_s);
    Do("'89441234567' '8' Enter");
    EXPECT_EQ(grid.EditText(), u"894412345678"_s) << "a digit too many";
    Do("Backspace Enter");
    EXPECT_EQ(name.Value(), u"+7 (944) 123-45-67"_s);
}

TEST_F(Editing, AClosedCellHearsNoMoreKeys) {
    Do("'Я'");
    const QPointer<QWidget> box = QApplication::focusWidget();
    Do("Enter");
    ASSERT_TRUE(box);
    QKeyEvent late(QEvent::KeyPress, Qt::Key_B, Qt::NoModifier, u"b"_s);
    QCoreApplication::sendEvent(box, &late);
    EXPECT_EQ(people->Fields(0).Value(), u"Я"_s);
}

TEST_F(Editing, ForeignLineEndsStayWhenNothingIsTyped) {
    grid.FindColumn(u"Name"_s)->SetWrapText(true);
    const QString foreign = u"Ева\nАнна"_s;
    people->Fields(0).SetValue(foreign);
    people->Update();
    Do("F2 Enter Down Up");
    EXPECT_EQ(people->Fields(0).Value(), foreign);
}

TEST_F(Editing, OtherCodeMovesTheRecordsetOnlyWhenTheGridLetsIt) {
    host.refused = {u"BeforeColUpdate"_s};
    Do("'Ян'");
    people->MoveNext();
    people->SetSort(u"Age DESC"_s);
    people->Close();
    EXPECT_EQ(people->AbsolutePosition(), 1);
    EXPECT_FALSE(grid.SetDataSource(nullptr));
    EXPECT_EQ(grid.EditText(), u"Ян"_s);

    host.refused.clear();
    host.Log();
    people->MoveNext();
    EXPECT_EQ(host.Log(),
              "BeforeColUpdate Name Анна; AfterColUpdate Name; AfterColEdit Name; BeforeUpdate; "
              "WriteRow; AfterUpdate; RowColChange 0 0");
    EXPECT_EQ(Rows(), "Ян 30; Борис 40; Вера 50");
}

TEST_F(Editing, ValuesSetByCodeRaiseNoEventsOfTyping) {
    GridColumn& name = *grid.FindColumn(u"Name"_s);
    EXPECT_TRUE(name.SetValue(u"Анна"_s));
    EXPECT_EQ(people->EditMode(), Recordset::NoEdit);
    EXPECT_TRUE(name.SetValue(u"Ян"_s));
    EXPECT_FALSE(grid.FindColumn(u"Age"_s)->SetText(u"x"_s));
    EXPECT_EQ(host.Log(), "");
    EXPECT_TRUE(grid.Update());
    EXPECT_EQ(host.Log(), "BeforeUpdate; WriteRow; AfterUpdate");
    grid.GoToNewLine();
    EXPECT_EQ(grid.GetAddState(), GridControl::OnEmptyLine);
    EXPECT_TRUE(name.SetValue(u"Ева"_s));
    EXPECT_EQ(grid.GetAddState(), GridControl::NewRowPending);
    EXPECT_EQ(host.Log(), "RowColChange 0 0; NewRow");
    EXPECT_TRUE(grid.Update());
    EXPECT_EQ(host.Log(), "BeforeUpdate; WriteRow; AfterUpdate; RowColChange - 0");
    EXPECT_EQ(Rows(), "Ян 30; Борис 40; Вера 50; Ева ");
    EXPECT_EQ(people->AbsolutePosition(), 4);
}

TEST_F(Editing, ACommitBegunByAHandlerRunsOrIsRefused) {
    host.on = [this](const QString& event) {
        if (event == u"AfterColUpdate")
            grid.Update();
        if (event == u"BeforeUpdate") {
            EXPECT_FALSE(grid.Update());
        }
    };
    Do("'Я' Enter");
    EXPECT_EQ(host.Log(),
              "BeforeColEdit Name; ColEdit Name; Change Я; BeforeColUpdate Name Анна; "
              "AfterColUpdate Name; BeforeUpdate; Error reentrance; WriteRow; AfterUpdate; "
              "AfterColEdit Name");
    EXPECT_EQ(Rows(), "Я 30; Борис 40; Вера 50");
}

TEST_F(Editing, ADoubleClickSetsATickOnce) {
    user.DoubleClick(CellOf(grid, 0, u"Paid"_s));
    EXPECT_EQ(grid.FindColumn(u"Paid"_s)->Value(), -1);
}
