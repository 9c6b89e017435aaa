#include "ui/boxes/boxmessages.h"
#include "ui/boxes/filedialogs.h"
#include "ui/boxes/inputbox.h"
#include "ui/boxes/messagebox.h"
#include "ui/user.h"
#include "ui/windows/pointer.h"
#include "ui/windows/wait.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QFile>
#include <QFileDialog>
#include <QInputDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

/// The box that is open.
template <class Box>
Box& Shown() {
    auto* box = qobject_cast<Box*>(QApplication::activeModalWidget());
    if (!box)
        throw std::runtime_error("no such box is open");
    return *box;
}

/// What the box gives when the user does that.
template <class Result>
Result Answer(const std::function<Result()>& ask, const std::function<void()>& answer) {
    Result result{};
    RunProgram({[&] { result = ask(); }, answer});
    return result;
}

/// The key Enter works only when the dialog has read its folder.
void Accept() {
    static_cast<QDialog&>(Shown<QFileDialog>()).accept();
}

}  // namespace

TEST(MsgBox, TheHookNamesTheCancelButtonOfTheNextBoxOnly) {
    using Button = QMessageBox::StandardButton;
    const auto ask = [] {
        return MsgBox({.text = u"Значение <b>уже</b> есть"_s,
                       .buttons = QMessageBox::Ok | QMessageBox::Cancel});
    };
    const auto pressEsc = [](const QString& cancelText, bool hasCloseButton) {
        return [=] {
            auto& box = Shown<QMessageBox>();
            EXPECT_EQ(box.button(QMessageBox::Cancel)->text(), cancelText);
            EXPECT_EQ(bool(box.windowFlags() & Qt::WindowCloseButtonHint), hasCloseButton);
            User::Types(box, Qt::Key_Escape);
        };
    };
    InstallMsgBoxHook(u"Перейти..."_s);
    EXPECT_EQ(Answer<Button>(ask, pressEsc(u"Перейти..."_s, false)), QMessageBox::Cancel);
    EXPECT_EQ(Answer<Button>(ask, pressEsc(u"Отмена"_s, true)), QMessageBox::Cancel);
}

TEST(MsgBox, EnterAcceptsWhereverTheDesktopPutsTheButton) {
    qApp->setStyleSheet(
        u"QDialogButtonBox { button-layout: %1 }"_s.arg(QDialogButtonBox::GnomeLayout));
    using Box = QMessageBox;
    const std::pair<Box::StandardButton, Box::StandardButtons> cases[] = {
        {Box::Yes, Box::Yes | Box::No | Box::Cancel},
        {Box::Ok, Box::Ok | Box::Cancel},
        {Box::Retry, Box::Abort | Box::Retry | Box::Ignore},
    };
    for (const auto& [accepting, buttons] : cases) {
        const auto ask = [&] { return MsgBox({.text = u"Продолжить?"_s, .buttons = buttons}); };
        const auto pressEnter = [] { User::Types(Shown<Box>(), Qt::Key_Return); };
        User::Rest();
        EXPECT_EQ(Answer<Box::StandardButton>(ask, pressEnter), accepting);
    }
    qApp->setStyleSheet({});
}

TEST(MsgBox, WhoeverGoesOnTypingAnswersNoQuestion) {
    const auto ask = [] {
        return MsgBox({.text = u"Сохранить изменения?"_s,
                       .buttons = QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel,
                       .defaultButton = QMessageBox::Yes});
    };
    const auto type = [&](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        return Answer<QMessageBox::StandardButton>(ask, [=] {
            auto& box = Shown<QMessageBox>();
            QAbstractButton& no = *box.button(QMessageBox::No);
            no.setText(u"&Нет"_s);
            User::Type(u"н \t "_s);
            EXPECT_FALSE(no.isDown());
            Pause(1.05);
            User::Type(u" \n"_s);
            User::Types(box, key, modifiers);
        });
    };
    EXPECT_EQ(type(Qt::Key_Return), QMessageBox::Yes);
    EXPECT_EQ(type(Qt::Key_Escape), QMessageBox::Cancel);
    EXPECT_EQ(type(Qt::Key(u'Н'), Qt::AltModifier), QMessageBox::No);
}

TEST(MsgBox, StaysWhenEnterFollowsTheLetterThatOpenedIt) {
    QLineEdit line;
    QObject::connect(&line, &QLineEdit::textEdited,
                     [] { MsgBox({.text = u"Это значение изменилось"_s}); });
    RunProgram({
        [&] {
            line.show();
            line.activateWindow();
            line.setFocus();
        },
        [] { User::Type(u"к"_s); },
        [] {
            User::Press(Qt::Key_Return);
            EXPECT_TRUE(Shown<QMessageBox>().isVisible());
            Pause(1.05);
            User::Press(Qt::Key_Return);
            EXPECT_EQ(QApplication::activeModalWidget(), nullptr);
        },
    });
}

TEST(MsgBox, TheHourglassIsBackAfterABox) {
    SetPointer(Pointer::Hourglass);
    Answer<int>([] { return MsgBox({.text = u"Готово"_s}); },
                [] {
                    EXPECT_EQ(GetPointer(), Pointer::Normal);
                    Shown<QMessageBox>().accept();
                });
    EXPECT_EQ(GetPointer(), Pointer::Hourglass);
    SetPointer(Pointer::Normal);
}

TEST(InputBox, GivesTheTextOrNothingWhenCancelled) {
    const auto ask = [] { return InputBox({.prompt = u"Цена & скидка"_s, .text = u"10"_s}); };
    const auto typeAnd = [](Qt::Key key) {
        return [=] {
            auto& box = Shown<QInputDialog>();
            EXPECT_EQ(box.textValue(), u"10"_s);
            box.findChild<QLineEdit*>()->setText(u"20"_s);
            User::Types(box, key);
        };
    };
    EXPECT_EQ(Answer<QString>(ask, typeAnd(Qt::Key_Return)), u"20"_s);
    EXPECT_EQ(Answer<QString>(ask, typeAnd(Qt::Key_Escape)), QString());
}

TEST(FileDialogs, OfferTheFilesOfAMaskInAnyLetterCaseAndGiveThePath) {
    const QTemporaryDir folder;
    for (const QString& name : {u"снимок.JPG"_s, u"текст.txt"_s, u"без расширения"_s})
        ASSERT_TRUE(QFile(folder.filePath(name)).open(QIODevice::WriteOnly));
    const FileDialog dialog = {
        .title = u"Выбор картинки"_s,
        .filter = u"Картинки (2 вида) (*.jpg;*.png)|*.jpg;*.png|Все файлы (*.*)|*.*"_s,
        .filterIndex = 2,
        .initialFolder = folder.path()};
    const auto choose = [&] {
        auto& box = Shown<QFileDialog>();
        EXPECT_EQ(box.nameFilters(),
                  (QStringList{u"Картинки (2 вида) (*.jpg *.png)"_s, u"Все файлы (*)"_s}));
        EXPECT_EQ(box.selectedNameFilter(), u"Все файлы (*)"_s);
        box.findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(u"снимок.JPG"_s);
        Accept();
    };
    EXPECT_EQ(Answer<QString>([&] { return ShowDialogOpen(dialog); }, choose),
              folder.filePath(u"снимок.JPG"_s));
    EXPECT_EQ(Answer<QString>([&] { return ShowDialogOpen(dialog); },
                              [] { Shown<QFileDialog>().reject(); }),
              QString());
}

TEST(FileDialogs, AskBeforeTheyGiveAFileToOverwriteUnlessItIsToBeOpened) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"Отчёт.csv"_s);
    ASSERT_TRUE(QFile(path).open(QIODevice::WriteOnly));

    QString chosen;
    RunProgram({[&] { chosen = ShowDialogSave({.title = u"Сохранение"_s, .fileName = path}); },
                Accept, [] { User::Types(Shown<QMessageBox>(), Qt::Key_Escape); },
                [] { Shown<QFileDialog>().reject(); }});
    EXPECT_EQ(chosen, QString());

    const FileDialog open = {.title = u"Файл"_s, .fileName = path, .confirmOverwrite = false};
    EXPECT_EQ(Answer<QString>([&] { return ShowDialogSave(open); }, Accept), path);
}

TEST(BoxMessages, AskInBoxesAndHandStatusTextsOn) {
    QStringList statuses;
    BoxMessages messages([&](const QString& text, double) { statuses += text; });
    messages.ShowStatus(u"Копируем..."_s);
    EXPECT_EQ(statuses, QStringList{u"Копируем..."_s});
    for (const auto& [key, answer] : {std::pair(Qt::Key_Return, true), {Qt::Key_Escape, false}}) {
        EXPECT_EQ(Answer<bool>([&] { return messages.AskYesNo(u"Удалить?"_s); },
                               [&, key = key] { User::Types(Shown<QMessageBox>(), key); }),
                  answer);
    }
}
