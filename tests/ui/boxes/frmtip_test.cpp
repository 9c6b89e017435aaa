#include "ui/boxes/frmtip.h"

#include "ui/controls/memobox.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QTextDocument>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Tip, StaysUntilItsChangedTextIsTaken) {
    auto* owner = new AppWindow;
    QStringList saved;
    const auto text = [] { return FindWindow(u"frmTip"_s)->findChild<MemoBox*>(); };
    const auto clickOk = [] {
        User::Clicks(
            *FindWindow(u"frmTip"_s)->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok));
    };
    const auto show = [&] {
        frmTip::Show(*owner, {.text = u"SELECT 1"_s, .save = [&](const QString& sql) {
                                  saved += sql;
                                  return sql != u"SELECT";
                              }});
    };
    RunProgram({
        [&] { owner->Open(); },
        show,
        clickOk,
        [&] {
            EXPECT_FALSE(IsFormLoaded(u"frmTip"_s));
            EXPECT_TRUE(saved.isEmpty());
            show();
            text()->setPlainText(u"SELECT"_s);
            text()->document()->setModified(true);
        },
        [&] { owner->activateWindow(); },
        &User::Rest,
        clickOk,
        [&] {
            EXPECT_TRUE(IsFormLoaded(u"frmTip"_s));
            text()->setPlainText(u"SELECT 2"_s);
            text()->document()->setModified(true);
        },
        clickOk,
        [&] {
            EXPECT_FALSE(IsFormLoaded(u"frmTip"_s));
            owner->Unload();
        },
    });
    EXPECT_EQ(saved, QStringList({u"SELECT"_s, u"SELECT 2"_s}));
}

TEST(Tip, ThatOnlyExplainsGoesWhenTheUserGoesOn) {
    auto* owner = new AppWindow;
    RunProgram({
        [&] { owner->Open(); },
        [&] { frmTip::Show(*owner, FormulaExamples({})); },
        [&] {
            EXPECT_TRUE(IsFormLoaded(u"frmTip"_s));
            User::Types(*FindWindow(u"frmTip"_s), Qt::Key_Escape);
        },
        [&] {
            EXPECT_FALSE(IsFormLoaded(u"frmTip"_s));
            owner->Unload();
        },
    });
}
