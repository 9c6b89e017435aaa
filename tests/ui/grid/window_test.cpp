#include "ui/grid/gridhost.h"
#include "ui/user.h"
#include "ui/windows/wait.h"

#include <QApplication>
#include <QLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QToolTip>

using namespace Qt::StringLiterals;

namespace {

/// The grid beside other controls of its window.
struct GridInWindow : GridTest {
    GridInWindow() {
        host.quiet.clear();
        for (QWidget* control : {static_cast<QWidget*>(&box), static_cast<QWidget*>(&button)}) {
            window->layout()->addWidget(control);
            control->show();
        }
    }

    QLineEdit& box = *new QLineEdit;
    QPushButton& button = *new QPushButton(u"ОК"_s);
};

}  // namespace

TEST_F(GridInWindow, TabLeavesTheGridUnlessARowIsPending) {
    Do("End '1' Tab");
    EXPECT_EQ(grid.Row(), 1);
    EXPECT_EQ(grid.Col(), 0);
    host.Log();
    Do("End Tab");
    EXPECT_EQ(QApplication::focusWidget(), &box);
    EXPECT_EQ(host.Log(), "RowColChange 1 0; LostFocus");
    Do("Shift+Tab");
    EXPECT_EQ(host.Log(), "GotFocus");
}

TEST_F(GridInWindow, TheHostCommitsWhenTheFocusIsLost) {
    host.on = [this](const QString& event) {
        if (event == u"LostFocus")
            grid.PostMsg(333);
        if (event == u"PostEvent")
            grid.Update();
    };
    Do("'x'");
    box.setFocus();
    EXPECT_EQ(people->EditMode(), Recordset::EditInProgress);
    QApplication::processEvents();
    EXPECT_EQ(Rows(), "x 30; Борис 40; Вера 50");
    EXPECT_EQ(QApplication::focusWidget(), &box);

    host.refused = {u"BeforeColUpdate"_s};
    grid.setFocus();
    Do("'y'");
    box.setFocus();
    QApplication::processEvents();
    EXPECT_EQ(grid.EditText(), u"y"_s);
    EXPECT_TRUE(grid.isAncestorOf(QApplication::focusWidget()));

    host.refused.clear();
    grid.PostMsg(7);
    grid.SetDataSource(nullptr);
    host.Log();
    QApplication::processEvents();
    EXPECT_EQ(host.Log(), "");
}

TEST_F(GridInWindow, EnterPressesTheDefaultButtonAndOkCommits) {
    Do("Enter");
    EXPECT_EQ(host.Log(), "DblClick");
    button.setDefault(true);
    Do("Enter");
    EXPECT_EQ(host.Log(), "");
    Do("'x'");
    EXPECT_TRUE(CommitGrids(*window));
    EXPECT_EQ(Rows(), "x 30; Борис 40; Вера 50");
    host.refused = {u"BeforeUpdate"_s};
    Do("'y' Enter");
    EXPECT_FALSE(CommitGrids(*window));
}

TEST_F(GridInWindow, AButtonMayBePressedInAnyCell) {
    grid.SetAllowUpdate(false);
    GridColumn& name = *grid.FindColumn(u"Name"_s);
    name.SetLocked(true);
    name.SetCellButton(QIcon());
    Do("F4");
    user.Click({*view.viewport(), Cell(u"Name"_s, 0).topRight() + QPoint(-5, 5)});
    EXPECT_EQ(host.Log(), "ButtonClick Name; MouseDown; ButtonClick Name; MouseUp");
}

TEST_F(GridTest, TipsShowWhatIsCutOff) {
    grid.FindColumn(u"Name"_s)->SetWidth(300);
    grid.SetTipDelay(0);
    const auto tip = [this](const QString& column) {
        user.Hover(CellOf(grid, 1, column));
        QApplication::processEvents();
        return QToolTip::text();
    };
    EXPECT_EQ(tip(u"Age"_s), QString());
    EXPECT_EQ(tip(u"Name"_s), u"Борис"_s);
}

TEST_F(GridInWindow, NoTipComesWhenTheMouseHasGoneOn) {
    grid.FindColumn(u"Name"_s)->SetWidth(300);
    grid.SetTipDelay(20);
    user.Hover(CellOf(grid, 1, u"Name"_s));
    user.Hover(CellOf(grid, 0, u"Name"_s));
    user.Hover({button, button.rect().center()});
    Pause(0.1);
    EXPECT_EQ(QToolTip::text(), QString());
}

TEST_F(GridTest, AnErrorOfAHandlerKeepsTheCellOpen) {
    host.on = [](const QString& event) {
        if (event == u"BeforeColUpdate")
            throw std::runtime_error("no");
    };
    Do("'x' Down");
    EXPECT_EQ(grid.EditText(), u"x"_s);
    EXPECT_EQ(Rows(), "Анна 30; Борис 40; Вера 50");
}
