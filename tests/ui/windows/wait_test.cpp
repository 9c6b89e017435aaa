#include "ui/windows/wait.h"

#include "ui/boxes/messagebox.h"
#include "ui/user.h"
#include "ui/windows/busyinput.h"
#include "ui/windows/heldinput.h"
#include "ui/windows/loadedwindows.h"

#include <QAction>
#include <QApplication>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

/// Its OK button and Ctrl+S save, which waits.
class SavingWindow : public AppWindow {
public:
    SavingWindow() {
        auto* rows = new QVBoxLayout(this);
        rows->addWidget(name = new QLineEdit);
        rows->addWidget(ok = new QPushButton(u"OK"_s));
        rows->addWidget(apply = new QPushButton(u"Применить"_s));
        SetDefaultButton(ok);
        save = new QAction(this);
        save->setShortcut(u"Ctrl+S"_s);
        addAction(save);
        connect(ok, &QPushButton::clicked, [this] { Save(); });
        connect(save, &QAction::triggered, [this] { Save(); });
        connect(apply, &QPushButton::clicked, [this] { ++applied; });
    }
    ~SavingWindow() override { destroyed = true; }

    void Save() {
        ++saved;
        if (whileSaving)
            QTimer::singleShot(0, std::exchange(whileSaving, nullptr));
        Pause(0.05);
        // As a handler does that goes on with its window after the wait.
        name->setText(u"сохранено"_s);
    }

    QLineEdit* name;
    QPushButton* ok;
    QPushButton* apply;
    QAction* save;
    int saved = 0;
    int applied = 0;
    std::function<void()> whileSaving;
    static inline bool destroyed = false;
};

}  // namespace

TEST(Wait, FiveTimesOkSaveOnceHoweverItIsPressed) {
    using Press = std::function<void(SavingWindow&)>;
    const Press ways[] = {
        [](SavingWindow& window) { User::Clicks(*window.ok); },
        [](SavingWindow& window) { User::Types(window, Qt::Key_Return); },
        [](SavingWindow& window) { User::Types(window, Qt::Key_S, Qt::ControlModifier); },
    };
    for (const Press& press : ways) {
        SCOPED_TRACE(&press - ways);
        auto* window = new SavingWindow;
        RunProgram({
            [&] { window->Open(); },
            [&] {
                window->whileSaving = [&] {
                    for (int i = 0; i < 4; ++i)
                        press(*window);
                };
                press(*window);
            },
            // On a busy machine the held presses may still be on their way.
            &User::Rest,
            [&] {
                EXPECT_EQ(window->saved, 1);
                press(*window);
            },
            [&] {
                EXPECT_EQ(window->saved, 2) << "later presses count again";
                window->Unload();
            },
        });
    }
}

TEST(Wait, OtherInputIsHeldAndDeliveredInOrder) {
    auto* window = new SavingWindow;
    RunProgram({
        &User::Rest,
        [&] { window->Open(); },
        [&] {
            window->whileSaving = [&] {
                User::Clicks(*window->apply);
                User::ClicksCloseBox(*window);
                QTimer::singleShot(20, [&] {
                    EXPECT_EQ(window->applied, 0);
                    EXPECT_TRUE(window->IsLoaded());
                });
            };
            SavingWindow::destroyed = false;
            QObject::connect(window->apply, &QPushButton::clicked,
                             [&] { EXPECT_TRUE(window->IsLoaded()) << "closed before the click"; });
            User::Clicks(*window->ok);
        },
        [&] { EXPECT_TRUE(SavingWindow::destroyed) << "the close box was forgotten"; },
    });
}

TEST(HeldInput, AClickAtWhatHasBeenReplacedIsDroppedWithWhatFollows) {
    auto* window = new SavingWindow;
    RunProgram({
        &User::Rest,
        [&] { window->Open(); },
        [&] {
            window->name->setFocus();
            User::Types(*window, Qt::Key_A);
            User::Clicks(*window->apply);
            User::Types(*window, Qt::Key_B);
            HeldInput::DropClicksAt({window->apply});
        },
        [&] { User::Types(*window, Qt::Key_C); },
        &User::Rest,
        [&] {
            EXPECT_EQ(window->applied, 0);
            EXPECT_EQ(window->name->text(), u"a");
            User::Clicks(*window->apply);
            User::Clicks(*window->name);
            User::Types(*window, Qt::Key_D);
        },
        [&] {
            EXPECT_EQ(window->applied, 1);
            EXPECT_EQ(window->name->text(), u"ad");
            window->Unload();
        },
    });
}

// Else the first price of a new visit that was never begun would replace another one.
TEST(HeldInput, WhatFollowsADroppedHotKeyIsDroppedAfterAPauseToo) {
    auto* window = new SavingWindow;
    RunProgram({
        &User::Rest,
        [&] { window->Open(); },
        [&] {
            window->name->setFocus();
            User::Clicks(*window->apply);
            User::Types(*window, Qt::Key_N, Qt::ControlModifier);
            HeldInput::DropClicksAt({window->apply});
        },
        [] { Pause(2); },
        [&] { User::Types(*window, Qt::Key_A); },
        [&] { EXPECT_EQ(window->name->text(), QString()); },
        [&] {
            User::Clicks(*window->name);
            User::Types(*window, Qt::Key_B);
        },
        [&] {
            EXPECT_EQ(window->name->text(), u"b");
            window->Unload();
        },
    });
}

TEST(HeldInput, WhatIsTypedWhileAWindowClosesReachesTheOneBelowButNoQuestion) {
    auto* below = new SavingWindow;
    for (const bool asks : {false, true}) {
        SCOPED_TRACE(asks);
        auto* window = new SavingWindow;
        window->SetOwner(below);
        RunProgram({
            [&] {
                below->Open();
                below->name->clear();
                below->name->setFocus();
            },
            [&] { window->OpenModal(); },
            [&] {
                User::Types(*window, Qt::Key_A);
                User::Types(*window, Qt::Key_Return);
                window->Unload();
                if (asks)
                    MsgBox({.text = u"Удалить?"_s, .buttons = QMessageBox::Yes | QMessageBox::No});
            },
            [&] {
                QWidget* question = QApplication::activeModalWidget();
                EXPECT_EQ(question != nullptr, asks);
                EXPECT_EQ(below->name->text(), asks ? u""_s : u"сохранено"_s);
                if (question)
                    question->close();
            },
        });
        EXPECT_EQ(below->saved, 1);
    }
    below->Unload();
}

TEST(HeldInput, WhatIsTypedBehindAListReachesTheWindowWhenTheListHasClosedMeanwhile) {
    auto* window = new SavingWindow;
    QWidget list(nullptr, Qt::Popup);
    RunProgram({
        [&] { window->Open(); },
        [&] {
            list.winId();
            list.windowHandle()->setTransientParent(window->windowHandle());
            list.show();
        },
        [&] {
            User::Types(list, Qt::Key_A);
            // A long statement holds the key back, and an earlier one closes the list.
            EXPECT_TRUE(BusyInput::HasInput());
            list.hide();
            BusyInput::Deliver();
        },
        [&] { EXPECT_EQ(window->name->text(), u"a"); },
    });
    window->Unload();
}

TEST(Wait, AWindowClosedMeanwhileIsLeftAloneByItsInputAndOutlivesItsHandler) {
    auto* window = new SavingWindow;
    RunProgram({
        [&] { window->Open(); },
        [&] {
            window->whileSaving = [&] {
                User::Clicks(*window->apply);
                window->Unload();
            };
            QObject::connect(window->apply, &QPushButton::clicked,
                             [] { ADD_FAILURE() << "a closed window was clicked"; });
            SavingWindow::destroyed = false;
            User::Clicks(*window->ok);
        },
        [&] { EXPECT_TRUE(SavingWindow::destroyed); },
    });
}
