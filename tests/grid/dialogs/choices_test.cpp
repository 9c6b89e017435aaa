/*
 * Opens the two choice dialogs as modal windows and checks what they return when confirmed, closed
 * or cancelled. Answer runs the question inside an event loop, lets a second function act as the
 * user on the open window, and ends the loop when the question returns. Each test keeps the result
 * in a variable that the next answer overwrites.
 */
#include "db/practice.h"
#include "grid/dialogs/frmlist.h"
#include "grid/dialogs/frmlistchecked.h"

#include <QApplication>
#include <QPushButton>
#include <QTimer>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

/// Runs the question as the program does, and the user's answer when its window is open.
void Answer(const std::function<void()>& ask, const std::function<void(QWidget& window)>& answer) {
    QTimer::singleShot(0, qApp, [&] {
        // Queued before the question is asked, because ask blocks until its window closes. The
        // dialog's own event loop then runs this timer, when the window is already the active
        // modal one.
        QTimer::singleShot(0, qApp, [&] { answer(*QApplication::activeModalWidget()); });
        ask();
        QApplication::quit();
    });
    // Blocks until quit, so the references captured by the timers stay valid.
    QApplication::exec();
}

void Press(const QWidget& window, const QString& text) {
    for (auto* button : window.findChildren<QPushButton*>()) {
        // Button texts may hold an & for the keyboard shortcut, which is not part of the visible
        // label.
        if (button->text().remove(u'&') == text)
            return button->click();
    }
    ADD_FAILURE() << "no button " << text.toStdString();
}

}  // namespace

struct Choices : Practice {};

TEST_F(Choices, OneOfAListOrWhatIsTypedInItsPlace) {
    QString chosen;
    // The preset "qdf" is not in the list, and neither is the text typed below; the dialog returns
    // typed text all the same.
    const auto ask = [&] {
        chosen = frmList::Ask(
            {.title = u"Таблица"_s, .items = {u"tblMain"_s, u"tblVisits"_s}, .chosen = u"qdf"_s});
    };
    Answer(ask, [](QWidget& window) {
        window.findChild<ComboBox*>()->SetText(u"Визиты"_s);
        Press(window, u"OK"_s);
    });
    EXPECT_EQ(chosen, u"Визиты"_s);
    Answer(ask, [](QWidget& window) { window.close(); });
    // The earlier answer was still in the variable, so this shows that closing returns an empty
    // text.
    EXPECT_EQ(chosen, QString());
}

TEST_F(Choices, AnyNumberOfAListAndAUser) {
    std::optional<Checked> checked;
    ChecklistChoice choice{.title = u"Копирование меню"_s,
                           .descriptions = {u"Выберите пользователей, которым копировать меню "
                                            "пользователя:"_s,
                                            u"Список целевых пользователей:"_s},
                           .items = {u"Иванов, И."_s, u"Анна"_s, u"Пётр"_s},
                           .ticked = {1},
                           .userName = u"Пётр"_s};
    // Holds choice by reference, so the user name cleared further down applies to the later
    // questions.
    const auto ask = [&] { checked = frmListChecked::Ask(choice); };
    Answer(ask, [](QWidget& window) { Press(window, u"OK"_s); });
    ASSERT_TRUE(checked);
    // The answer gives positions in the list, not texts, so the comma in the first item cannot
    // split it.
    EXPECT_EQ(checked->items, std::vector{1});
    EXPECT_EQ(checked->userName, u"Пётр"_s);

    choice.userName.clear();
    Answer(ask, [](QWidget& window) {
        Press(window, u"Отметить все"_s);
        Press(window, u"OK"_s);
    });
    EXPECT_EQ(checked->items, std::vector({0, 1, 2}));
    Answer(ask, [](QWidget& window) { Press(window, u"Отмена"_s); });
    EXPECT_FALSE(checked);
}
