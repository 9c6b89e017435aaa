#include "ui/windows/appwindow.h"

#include "ui/boxes/messagebox.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"
#include "ui/windows/wait.h"
#include "util/messages.h"

#include <QApplication>
#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>
#include <QWindow>

#include <gtest/gtest.h>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

/// Notes its events in the order in which they come.
class NotingWindow : public AppWindow {
public:
    explicit NotingWindow(const QString& name, QWidget* owner = nullptr) : AppWindow(owner) {
        setObjectName(name);
        auto* rows = new QVBoxLayout(this);
        rows->addWidget(text = new QLineEdit);
        rows->addWidget(ok = new QPushButton(u"OK"_s));
        rows->addWidget(cancel = new QPushButton(u"Отмена"_s));
    }

    QLineEdit* text;
    QPushButton* ok;
    QPushButton* cancel;
    /// Called with each event, as a handler of the program is.
    std::function<void(const QString& event)> on;
    bool refuses = false;
    static inline QStringList noted;

protected:
    void Load() override { Note(u"load"_s); }
    void Activate() override { Note(u"activate"_s); }
    void Deactivate() override { Note(u"deactivate"_s); }
    bool AboutToClose() override {
        Note(u"close?"_s);
        return !refuses;
    }
    void Unloading() override { Note(u"unload"_s); }
    void Resized() override {
        if (on)
            on(u"resize"_s);
    }
    bool KeyDown(QKeyEvent& event) override {
        Note(u"key"_s);
        return event.key() == Qt::Key_F5;
    }

private:
    void Note(const QString& event) {
        noted += objectName() + u' ' + event;
        if (on)
            on(event);
    }
};

/// Takes Enter for itself, as on some desktops.
template <class Control>
class TakingEnter : public Control {
    bool event(QEvent* event) override {
        return event->type() == QEvent::KeyPress || Control::event(event);
    }
};

QStringList TakeNoted() {
    return std::exchange(NotingWindow::noted, {});
}

QPushButton* ButtonOfBox(QMessageBox::StandardButton button) {
    auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
    return box ? qobject_cast<QPushButton*>(box->button(button)) : nullptr;
}

}  // namespace

TEST(AppWindow, TellsItsEventsInOrderAndBoxesAreNone) {
    auto* main = new NotingWindow(u"main"_s);
    NotingWindow* other = nullptr;
    RunProgram({
        [&] { main->Open(); },
        [&] {
            EXPECT_EQ(TakeNoted(), (QStringList{u"main load"_s, u"main activate"_s}));
            EXPECT_TRUE(main->IsActive());
            MsgBox({.text = u"Сохранено"_s});
        },
        [&] {
            EXPECT_FALSE(main->IsActive()) << "a box stands over it";
            ButtonOfBox(QMessageBox::Ok)->click();
        },
        [&] {
            EXPECT_TRUE(main->IsActive());
            EXPECT_EQ(TakeNoted(), QStringList());
            other = new NotingWindow(u"other"_s, main);
            other->Open();
        },
        [&] {
            EXPECT_EQ(TakeNoted(),
                      (QStringList{u"other load"_s, u"main deactivate"_s, u"other activate"_s}));
            EXPECT_FALSE(main->IsActive());
            other->hide();
        },
        [&] {
            main->activateWindow();
            other->Open();
        },
        [&] {
            TakeNoted();
            main->Unload();
            EXPECT_EQ(TakeNoted(), (QStringList{u"main close?"_s, u"other close?"_s,
                                                u"other unload"_s, u"main unload"_s}));
            EXPECT_TRUE(LoadedWindows().isEmpty());
        },
    });
}

TEST(AppWindow, AModalOneComesBackHiddenWithItsValuesOrClosed) {
    auto* caller = new NotingWindow(u"caller"_s);
    auto* dialog = new NotingWindow(u"dialog"_s, caller);
    auto* second = new NotingWindow(u"second"_s);
    bool hidden = false;
    RunProgram({
        [&] { caller->Open(); },
        [&] { hidden = dialog->OpenModal(); },
        [&] {
            User::Clicks(*caller->ok);
            QObject::connect(caller->ok, &QPushButton::clicked, [] { ADD_FAILURE(); });
            second->Open();
        },
        [&] {
            EXPECT_TRUE(second->isModal()) << "the user could not reach it";
            EXPECT_EQ(second->windowHandle()->transientParent(), dialog->windowHandle());
            second->Unload();
            dialog->text->setText(u"Иванов"_s);
            dialog->hide();
        },
        [&] {
            EXPECT_TRUE(hidden);
            EXPECT_EQ(dialog->text->text(), u"Иванов"_s);
            hidden = dialog->OpenModal();
        },
        [&] { User::ClicksCloseBox(*dialog); },
        [&] {
            EXPECT_FALSE(hidden);
            EXPECT_EQ(FindWindow(u"dialog"_s), nullptr);
            QObject::disconnect(caller->ok, nullptr, nullptr, nullptr);
            caller->Unload();
        },
    });
    TakeNoted();
}

TEST(AppWindow, ARefusingOneStaysAndKeepsNoOther) {
    auto* owner = new NotingWindow(u"owner"_s);
    auto* refusing = new NotingWindow(u"refusing"_s, owner);
    RunProgram({
        [&] {
            owner->Open();
            refusing->Open();
            refusing->refuses = true;
            User::ClicksCloseBox(*refusing);
            EXPECT_TRUE(refusing->IsLoaded());
            EXPECT_FALSE(refusing->isHidden());
            UnloadFormsExcept({u"main"_s});
        },
        [&] {
            EXPECT_EQ(LoadedWindows(), QList<AppWindow*>{refusing});
            EXPECT_FALSE(refusing->isHidden());
            refusing->refuses = false;
            CloseFormByName(u"refusing"_s);
            EXPECT_FALSE(IsFormLoaded(u"refusing"_s));
        },
    });
    TakeNoted();
}

// The handler goes on after a wait in which events run and touches its window: what was destroyed
// too early shows under the sanitizers.
TEST(AppWindow, CanBeClosedFromInsideAnyOfItsEvents) {
    for (const QString& event : {u"load"_s, u"activate"_s, u"resize"_s, u"key"_s, u"deactivate"_s,
                                 u"close?"_s, u"unload"_s}) {
        SCOPED_TRACE(event.toStdString());
        auto* other = new NotingWindow(u"other"_s);
        auto* window = new NotingWindow(u"window"_s);
        window->on = [&, window](const QString& now) {
            if (now != event)
                return;
            window->on = nullptr;
            window->Unload();
            Pause(0.01);
            window->text->setText(u"ещё здесь"_s);
        };
        RunProgram({
            [&] { window->Open(); },
            [&] {
                if (IsFormLoaded(u"window"_s))
                    User::Types(*window, Qt::Key_A);
            },
            [&] { other->Open(); },
            [&] {
                if (IsFormLoaded(u"window"_s))
                    window->Unload();
            },
            [&] {
                EXPECT_FALSE(IsFormLoaded(u"window"_s));
                other->Unload();
            },
        });
    }
    TakeNoted();
}

TEST(AppWindow, EnterAndEscPressTheirButtonsOnlyWhereTheyAreNamed) {
    auto* window = new NotingWindow(u"window"_s);
    QStringList pressed;
    QObject::connect(window->ok, &QPushButton::clicked, [&] { pressed += u"OK"_s; });
    QObject::connect(window->cancel, &QPushButton::clicked, [&] { pressed += u"Отмена"_s; });
    const auto type = [&](QWidget* focus, Qt::Key key) {
        return [=] {
            focus->setFocus();
            User::Types(*window, key);
        };
    };
    RunProgram({
        [&] { window->Open(); },
        type(window->text, Qt::Key_Return),
        type(window->text, Qt::Key_Escape),
        [&] {
            EXPECT_EQ(pressed, QStringList());
            window->SetDefaultButton(window->ok);
            window->SetCancelButton(window->cancel);
        },
        type(window->text, Qt::Key_Enter),
        type(window->text, Qt::Key_Escape),
        type(window->cancel, Qt::Key_Return),
        [&] {
            EXPECT_EQ(pressed, (QStringList{u"OK"_s, u"Отмена"_s, u"Отмена"_s}));
            window->Unload();
        },
    });
    TakeNoted();
}

TEST(AppWindow, EnterPressesTheDefaultButtonFromACheckBoxOnEveryDesktop) {
    auto* window = new NotingWindow(u"window"_s);
    window->SetDefaultButton(window->ok);
    auto* group = new TakingEnter<QGroupBox>;
    auto* box = new TakingEnter<QCheckBox>;
    (new QVBoxLayout(group))->addWidget(box);
    window->layout()->addWidget(group);
    int pressed = 0;
    QObject::connect(window->ok, &QPushButton::clicked, [&] { ++pressed; });
    RunProgram({
        [&] { window->Open(); },
        [&] {
            box->setFocus();
            User::Types(*window, Qt::Key_Return);
        },
        [&] { window->Unload(); },
    });
    EXPECT_EQ(pressed, 1);
    TakeNoted();
}

TEST(AppWindow, ANarrowOneGetsHigherAndShowsItsWholeText) {
    auto* window = new AppWindow;
    auto* rows = new QVBoxLayout(window);
    auto* text = new QLabel(u"Значение уже есть в другой записи. "_s.repeated(10));
    text->setWordWrap(true);
    rows->addWidget(text);
    RunProgram({
        [&] {
            window->resize(600, 50);
            window->Open();
        },
        [&] {
            EXPECT_GE(text->height(), text->heightForWidth(text->width()));
            window->resize(250, 50);
        },
        [&] {
            EXPECT_EQ(window->width(), 250);
            EXPECT_GE(text->height(), text->heightForWidth(text->width()));
            window->Unload();
        },
    });
}

TEST(AppWindow, OpensInTheMiddleOfItsOwnerUnlessItWasPlaced) {
    auto* owner = new NotingWindow(u"owner"_s);
    owner->setGeometry(200, 100, 500, 400);
    owner->Open();
    auto* window = new NotingWindow(u"window"_s, owner);
    window->Open();
    const QPoint off = window->geometry().center() - owner->geometry().center();
    EXPECT_LE(off.manhattanLength(), 10) << "more than its frame";

    window->hide();
    window->move(7, 9);
    window->Open();
    EXPECT_EQ(window->pos(), QPoint(7, 9));
    owner->Unload();
}

TEST(AppWindow, KeysGoFromTheWindowInwards) {
    class Holder : public QWidget, public KeyPreview {
    public:
        using QWidget::QWidget;
        bool PreviewKey(QKeyEvent& event) override {
            NotingWindow::noted += u"holder key"_s;
            return event.key() == Qt::Key_F3;
        }
    };
    class Control : public QLineEdit {
    public:
        using QLineEdit::QLineEdit;
        void keyPressEvent(QKeyEvent*) override { NotingWindow::noted += u"control key"_s; }
    };
    auto* window = new NotingWindow(u"window"_s);
    auto* holder = new Holder(window);
    auto* control = new Control(holder);
    window->layout()->addWidget(holder);
    const struct {
        Qt::Key key;
        QStringList noted;
    } cases[] = {
        {Qt::Key_F1, {u"window key"_s, u"holder key"_s, u"control key"_s}},
        {Qt::Key_F3, {u"window key"_s, u"holder key"_s}},
        {Qt::Key_F5, {u"window key"_s}},
    };
    RunProgram({
        [&] {
            window->Open();
            control->setFocus();
        },
        [&] {
            for (const auto& [key, noted] : cases) {
                TakeNoted();
                SendKey(*control, key);
                EXPECT_EQ(TakeNoted(), noted);
            }
            window->Unload();
        },
    });
    TakeNoted();
}

TEST(AppWindow, AnErrorThatAHandlerLetOutIsToldAndTheProgramGoesOn) {
    struct : SilentMessages {
        void ShowErrorMessage(const QString& place, const std::exception& error,
                              const ErrorReport&) override {
            told += place + u": "_s + QString::fromUtf8(error.what());
        }
        QStringList told;
    } messages;
    class Failing : public QWidget {
    public:
        using QWidget::QWidget;
        void timerEvent(QTimerEvent* event) override {
            killTimer(event->timerId());
            throw std::runtime_error("диск полон");
        }
    };
    Messages* before = Messages::Install(&messages);
    auto* window = new NotingWindow(u"window"_s);
    auto* control = new Failing(window);
    control->setObjectName(u"mgrdMain"_s);
    RunProgram({
        [&] { control->startTimer(0); },
        [&] { control->startTimer(0); },
        [&] { window->Unload(); },
    });
    const QString told = u"window.mgrdMain: диск полон"_s;
    EXPECT_EQ(messages.told, (QStringList{told, told}));
    Messages::Install(before);
    TakeNoted();
}
