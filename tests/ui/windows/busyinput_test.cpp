#include "ui/windows/busyinput.h"

#include "ui/user.h"
#include "ui/windows/appwindow.h"
#include "ui/windows/runlater.h"
#include "ui/windows/wait.h"

#include <QCloseEvent>
#include <QLineEdit>
#include <QPointer>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

#include <gtest/gtest.h>

namespace {

struct NameWindow : AppWindow {
    NameWindow() { (new QVBoxLayout(this))->addWidget(name = new QLineEdit); }

    QLineEdit* name;
};

}  // namespace

TEST(BusyInput, NothingRunsDuringTheWorkAndEveryLetterComesAfterIt) {
    auto* window = new NameWindow;
    QStringList ran;
    const QPointer<QObject> unused = new QObject;
    RunProgram({
        [&] { window->Open(); },
        [&] {
            RunLater(window, [&] { ran += window->name->text(); });
            QTimer::singleShot(1, window, [&] { ran += window->name->text(); });
            unused->deleteLater();
            for (const Qt::Key key : {Qt::Key_A, Qt::Key_B}) {
                User::Types(*window, key);
                EXPECT_FALSE(BusyInput::Look());
            }
            EXPECT_TRUE(ran.isEmpty());
            EXPECT_TRUE(window->name->text().isEmpty());
            EXPECT_TRUE(unused);
            BusyInput::Deliver();
            // Typed when the work had just ended.
            User::Types(*window, Qt::Key_C);
        },
        [&] { Pause(0.02); },
        [&] {
            EXPECT_EQ(window->name->text(), QStringLiteral("abc"));
            EXPECT_EQ(ran.size(), 2);
            EXPECT_FALSE(unused);
            window->Unload();
        },
    });
}

TEST(BusyInput, EscAndTheCloseBoxStopTheWorkAndDropWhatWasTypedForIt) {
    const QPointer<NameWindow> window = new NameWindow;
    RunProgram({
        [&] { window->Open(); },
        [&] {
            User::Types(*window, Qt::Key_A);
            User::Types(*window, Qt::Key_Escape);
            EXPECT_TRUE(BusyInput::Look());
            BusyInput::Deliver();
        },
        [&] {
            ASSERT_TRUE(window);
            EXPECT_TRUE(window->name->text().isEmpty());
            EXPECT_FALSE(BusyInput::Look());
            QCoreApplication::postEvent(window->windowHandle(), new QCloseEvent);
            EXPECT_TRUE(BusyInput::Look());
            EXPECT_TRUE(BusyInput::IsClosing());
            BusyInput::Deliver();
        },
        [&] { EXPECT_TRUE(!window || window->isHidden()); },
    });
}
