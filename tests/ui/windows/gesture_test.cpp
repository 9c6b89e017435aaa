#include "ui/grid/gridhost.h"

#include <QApplication>
#include <QMenu>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

/// A dialog above a grid, whose button lies over the cells and closes it.
struct GridUnderDialog : GridTest {
    GridUnderDialog() {
        host.quiet = {u"RowColChange"_s, u"GotFocus"_s, u"LostFocus"_s, u"MouseDown"_s,
                      u"MouseUp"_s};
        name.Items().Add(u"Вера"_s);
        name.Items().Add(u"Ева"_s);
        name.Items().SetPresentation(ValueItems::Combo);
    }

    void ShowDialog() {
        dialog = new QWidget(window, Qt::Dialog);
        dialog->setWindowModality(Qt::ApplicationModal);
        auto* ok = new QPushButton(u"ОК"_s);
        ok->setAutoDefault(true);
        (new QVBoxLayout(dialog))->addWidget(ok);
        QObject::connect(ok, &QPushButton::clicked, dialog, &QWidget::hide);
        dialog->setGeometry(QRect(grid.mapToGlobal(QPoint(40, 30)), QSize(120, 60)));
        dialog->show();
        dialog->activateWindow();
        ok->setFocus();
    }
    QWidget& Ok() const { return *dialog->findChild<QPushButton*>(); }
    bool HasOpenedCard() { return host.Log().find("DblClick") != std::string::npos; }

    GridColumn& name = *grid.FindColumn(u"Name"_s);
    QPointer<QWidget> dialog;
};

}  // namespace

// Else a double click on "ОК" opens the card of another patient, who lies below the button.
TEST_F(GridUnderDialog, GetsNoHalfOfADoubleClickOrDoubleEnter) {
    RunProgram({
        [&] { ShowDialog(); },
        [&] { User::ClicksTwice(Ok()); },
        [&] { EXPECT_FALSE(dialog->isVisible() || HasOpenedCard()) << "click"; },
        [&] { ShowDialog(); },
        [&] { User::TypesTwice(Qt::Key_Return); },
        [&] { EXPECT_FALSE(dialog->isVisible() || HasOpenedCard()) << "Enter"; },
        [&] { Do("F4 Down"); },
        [&] { User::TypesTwice(Qt::Key_Return); },
        [&] { EXPECT_FALSE(grid.EditActive() || HasOpenedCard()) << "Enter in a list"; },
        [&] { Do("F4"); },
        [&] {
            QWidget& list = *QApplication::activePopupWidget();
            User::ClicksTwice({list, {10, list.height() - 8}});
        },
        [&] { EXPECT_FALSE(grid.EditActive() || HasOpenedCard()) << "click in a list"; },
    });
    EXPECT_EQ(name.Value(), u"Ева"_s);
}

TEST_F(GridUnderDialog, GetsNoRepeatOfAKeyThatWasHeldDownAbove) {
    RunProgram({
        [&] { ShowDialog(); },
        [&] { user.Hold(Qt::Key_Return); },
        &User::Rest,
        [&] { User::Repeats(Qt::Key_Return); },
        [&] { EXPECT_FALSE(dialog->isVisible() || HasOpenedCard()); },
        [&] { user.Release(Qt::Key_Return); },
        &User::Rest,
        [&] { user.Press(Qt::Key_Return); },
        [&] { EXPECT_TRUE(HasOpenedCard()) << "a new press was dropped, too"; },
    });
}

TEST_F(GridUnderDialog, GetsWhatIsMeantForIt) {
    QMenu menu;
    menu.addAction(u"Фильтр"_s);
    RunProgram({
        [&] { menu.popup(grid.mapToGlobal(QPoint(300, 200))); },
        [&] { User::ClicksTwice(CellOf(grid, 0, u"Age"_s)); },
        [&] { EXPECT_TRUE(HasOpenedCard()) << "the first click has only closed the menu"; },
        [&] { Do("Left F4"); },
        [&] { User::ClicksTwice(CellOf(grid, 0, u"Age"_s)); },
        [&] { EXPECT_TRUE(HasOpenedCard()) << "the first click has only closed the list"; },
        [&] { ShowDialog(); },
        [&] { user.Keys(u"Enter Down Enter"_s); },
        [&] { EXPECT_TRUE(HasOpenedCard()) << "another key was pressed in between"; },
    });
}
