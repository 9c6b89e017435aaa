#include "ui/boxes/frmmsgbox.h"

#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QCheckBox>
#include <QPlainTextEdit>
#include <QPushButton>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

AppWindow& Shown() {
    return *FindWindow(u"frmMsgBox"_s);
}

/// The answer when the user does these things one after the other.
frmMsgBox::Answer Answer(const frmMsgBox::Options& options,
                         std::vector<std::function<void()>> steps) {
    frmMsgBox::Answer answer;
    steps.insert(steps.begin(), [&] { answer = frmMsgBox::FormOpen(options); });
    RunProgram(steps);
    return answer;
}

void Press(const QString& button) {
    User::Clicks(*Shown().findChild<QPushButton*>(button));
}

}  // namespace

TEST(frmMsgBox, AQuestionCanBeSwitchedOff) {
    const frmMsgBox::Options question = {.caption = u"Одноименные поля"_s,
                                         .message = u"Изменить?\nДа или нет"_s,
                                         .question = true,
                                         .showCheckBox = true};
    const auto tick = [] { User::Clicks(*Shown().findChild<QCheckBox*>()); };
    const frmMsgBox::Answer yes =
        Answer(question, {tick, [] { User::Types(Shown(), Qt::Key_Return); }});
    EXPECT_TRUE(yes.ok);
    EXPECT_TRUE(yes.dontAskAgain);
    EXPECT_EQ(yes.text, u"Изменить?\r\nДа или нет"_s);

    const frmMsgBox::Answer no =
        Answer(question, {tick, [] { User::Types(Shown(), Qt::Key_Escape); }});
    EXPECT_FALSE(no.ok);
    EXPECT_FALSE(no.dontAskAgain);
    EXPECT_EQ(no.text, question.message);
}

TEST(frmMsgBox, ATextIsEditedAndEnterStartsANewLine) {
    const frmMsgBox::Options editor = {.caption = u"Стили отчета"_s,
                                       .message = u"p"_s,
                                       .showCancelButton = true,
                                       .showDefaultButton = true,
                                       .showClearButton = true,
                                       .defaultText = u"h1"_s};
    const auto typeEnter = [] {
        auto* text = Shown().findChild<QPlainTextEdit*>();
        text->setFocus();
        text->moveCursor(QTextCursor::End);
        User::Types(Shown(), Qt::Key_Return);
    };
    EXPECT_EQ(
        Answer(editor, {[] { Press(u"cmdClear"_s); }, [] { Press(u"cmdDefault"_s); }, typeEnter,
                        [] { User::Types(Shown(), Qt::Key_Escape); }, [] { Press(u"cmdOK"_s); }})
            .text,
        u"h1\r\n"_s);
    const frmMsgBox::Answer cancelled =
        Answer(editor, {[] { Press(u"cmdClear"_s); }, [] { User::ClicksCloseBox(Shown()); }});
    EXPECT_FALSE(cancelled.ok);
    EXPECT_EQ(cancelled.text, u"p"_s);
}
