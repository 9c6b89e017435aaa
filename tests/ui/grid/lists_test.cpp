#include "ui/grid/griddropdown.h"
#include "ui/grid/gridhost.h"
#include "util/values/adotype.h"

#include <QApplication>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

/// A list of names, and one of ages that are shown as words.
struct GridLists : GridTest {
    GridLists() {
        for (const QString& item : {u"Анна"_s, u"Борис"_s, u"Вера"_s, u"Ева"_s})
            name.Items().Add(item);
        name.Items().SetPresentation(ValueItems::Combo);
        age.Items().Add(30, u"Тридцать"_s);
        age.Items().Add(40, u"Сорок"_s);
        age.Items().SetPresentation(ValueItems::Combo);
        age.Items().SetTranslate(true);
    }

    GridColumn& name = *grid.FindColumn(u"Name"_s);
    GridColumn& age = *grid.FindColumn(u"Age"_s);
};

}  // namespace

TEST_F(GridLists, PickingRunsTheEventsOfTyping) {
    Do("F4 Down Down Down Enter");
    EXPECT_EQ(host.Log(),
              "BeforeColEdit Name; ColEdit Name; ComboSelect Ева; BeforeColUpdate Name Анна; "
              "AfterColUpdate Name; AfterColEdit Name");
    EXPECT_EQ(Rows(), "Ева 30; Борис 40; Вера 50");

    // Esc closes the list, a second one the cell.
    Do("Alt+Down Down Esc");
    EXPECT_TRUE(grid.EditActive());
    Do("Esc");
    EXPECT_FALSE(grid.EditActive());
    EXPECT_EQ(Rows(), "Ева 30; Борис 40; Вера 50");

    host.refused = {u"BeforeColEdit"_s};
    Do("F4");
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
}

TEST_F(GridLists, ClickElsewhereClosesTheListAndKeepsWhatTheCellShows) {
    Do("F4 Down");
    QWidget* list = QApplication::activePopupWidget();
    ASSERT_NE(list, nullptr);
    user.Click({*list, list->rect().bottomRight() + QPoint(20, 20)});
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
    EXPECT_EQ(grid.EditText(), u"Борис"_s);
    Do("Enter");
    EXPECT_EQ(name.Value(), u"Борис"_s);
}

TEST_F(GridLists, TypingReplacesARefusedTextBelowItsReason) {
    name.SetDropDownList(true);
    name.SetOpenWhileTyping(true);
    // The list then opens above the cell.
    window->move(0, window->screen()->geometry().bottom() - 60);
    Do("'Яна'");
    user.Click(CellOf(grid, 0, u"Age"_s));
    // The message comes first.
    User::Rest();
    Do("'Вер'");
    QCoreApplication::processEvents();
    EXPECT_EQ(grid.EditText(), u"Вер"_s);
    EXPECT_NE(QApplication::activePopupWidget(), nullptr);
    const auto* reason = grid.window()->findChild<QLabel*>(u"lblProblem"_s);
    ASSERT_TRUE(reason && reason->isVisible());
    const QRect place(reason->mapToGlobal(QPoint()), reason->size());
    EXPECT_FALSE(place.intersects(QApplication::activePopupWidget()->geometry()));
    Do("'а' Enter");
    EXPECT_EQ(name.Value(), u"Вера"_s);
}

// Else the new name joins the rest of the old one.
TEST_F(GridLists, TypingReplacesTheWholeTextAfterADoubleClick) {
    Do("'Анна Мария' Enter F2");
    RunProgram(
        {[&] { User::ClicksTwice(CellOf(grid, 0, u"Name"_s)); }, [&] { Do("'Вера' Enter"); }});
    EXPECT_EQ(Rows(), "Вера 30; Борис 40; Вера 50");
}

TEST_F(GridLists, ShownTextsStandForValues) {
    EXPECT_EQ(age.Text(), u"Тридцать"_s);
    Do("Right 'сорок' Enter");
    EXPECT_EQ(age.Value(), 40);
    Do("'35' Enter");
    EXPECT_EQ(age.Value(), 35);
    EXPECT_EQ(age.Text(), u"35"_s);
    age.SetDropDownList(true);
    host.Log();
    Do("'36' Enter");
    EXPECT_EQ(grid.EditText(), u"36"_s);
    EXPECT_EQ(host.Log(),
              "BeforeColEdit Age; ColEdit Age; Change 3; Change 36; BeforeColUpdate Age 35");
}

TEST_F(GridLists, TypedBeginningsAreCompleted) {
    name.SetCompleteWhileTyping(true);
    Do("'б'");
    EXPECT_EQ(grid.EditText(), u"борис"_s);
    EXPECT_EQ(grid.SelStart(), 1);
    EXPECT_EQ(grid.SelLength(), 4);
    Do("Backspace");
    EXPECT_EQ(grid.EditText(), u"б"_s);
    Do("'ОРИС' Enter");
    EXPECT_EQ(name.Value(), u"Борис"_s) << "as the list spells it";
}

// Else the cell shows one name and the file gets another.
TEST_F(GridLists, AMarkedLineStandsInTheCellAndIsTakenHoweverItIsLeft) {
    name.SetOpenWhileTyping(true);
    name.SetCompleteWhileTyping(true);
    const struct {
        QString keys, shown, stored;
        bool onlyListed = false;
    } cases[] = {
        {u"'в' Down"_s, u"Вера"_s, u"Вера"_s},    {u"'в' Down Down"_s, u"Ева"_s, u"Ева"_s},
        {u"'в' Down F4"_s, u"Вера"_s, u"Вера"_s}, {u"'в' Down Down Esc"_s, u"в"_s, u"в"_s},
        {u"F4 Down Esc"_s, u"Анна"_s, u"Анна"_s}, {u"F4 Alt+Down"_s, u"Анна"_s, u"Анна"_s},
        {u"'Яна' Down"_s, u"Яна"_s, u"Яна"_s},    {u"'Яна' Down"_s, u"Яна"_s, u"Анна"_s, true},
        {u"'вера '"_s, u"вера "_s, u"Вера"_s},
    };
    for (const auto& each : cases) {
        for (const char* leave : {"Tab", "Enter", "Age:0"}) {
            SCOPED_TRACE(each.keys.toStdString() + ' ' + leave);
            name.SetDropDownList(each.onlyListed);
            Do("Age:1 Name:0");
            name.SetValue(u"Анна"_s);
            user.Keys(each.keys);
            EXPECT_EQ(grid.EditText(), each.shown);
            Do(leave);
            EXPECT_EQ(grid.EditActive(), each.onlyListed);
            if (each.onlyListed)
                Do("Esc Esc");
            EXPECT_EQ(name.Text(), each.stored);
        }
    }
}

TEST_F(GridLists, AChosenRowIsWrittenAfterTheHostFilledTheOthers) {
    GridHost listHost;
    GridDropDown list;
    auto rows = std::make_shared<Recordset>();
    rows->AppendField(u"Town"_s, Ado::VarWChar, 50);
    rows->AppendField(u"Code"_s, Ado::Integer);
    rows->Open();
    for (const auto& [town, code] : {std::pair(u"Ржев"_s, 7), std::pair(u"Тверь"_s, 8)}) {
        rows->AddNew();
        rows->Fields(0).SetValue(town);
        rows->Fields(1).SetValue(code);
        rows->Update();
    }
    list.SetDataSource(rows);
    list.List().SetEvents(&listHost);
    listHost.quiet = {u"RowColChange"_s};
    listHost.on = [&](const QString& event) {
        if (event == u"RowChosen")
            age.SetValue(list.List().FindColumn(u"Code"_s)->Value());
    };
    name.SetDropDown(&list);

    Do("'Т' F4");
    EXPECT_TRUE(list.IsOpen());
    EXPECT_EQ(list.Text(), u"Тверь"_s);
    Do("Up Down Enter");
    EXPECT_FALSE(list.IsOpen());
    EXPECT_EQ(listHost.Log(), "ListShown; RowChosen Name Тверь");
    EXPECT_EQ(host.Log(),
              "BeforeColEdit Name; ColEdit Name; Change Т; BeforeColUpdate Name Анна; "
              "AfterColUpdate Name; AfterColEdit Name");
    EXPECT_EQ(Rows(), "Тверь 8; Борис 40; Вера 50");

    // With the mouse.
    Do("F4");
    user.Click(CellOf(list.List(), 0, list.List().Columns(1).DataField()));
    EXPECT_EQ(Rows(), "Ржев 7; Борис 40; Вера 50");
    name.SetDropDown(nullptr);
}
