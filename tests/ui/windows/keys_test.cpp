#include "ui/windows/keys.h"

#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QLineEdit>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(HotKeyName, NamesKeysByTheirPlaceAndLeavesTypingAlone) {
    constexpr int cyrillicZe = 0x0417;
    constexpr quint32 keyP = 33;
    const struct {
        const char* what;
        int key;
        Qt::KeyboardModifiers modifiers;
        quint32 scanCode;
        QString name;
        QString whileTyping;
    } cases[] = {
        {"Latin layout", Qt::Key_P, Qt::ControlModifier, keyP, u"Ctrl+P"_s, u"Ctrl+P"_s},
        {"Russian layout", cyrillicZe, Qt::ControlModifier, keyP, u"Ctrl+P"_s, u"Ctrl+P"_s},
        {"sent by a program", cyrillicZe, Qt::ControlModifier, 0, u"Ctrl+P"_s, u"Ctrl+P"_s},
        {"bare letter", cyrillicZe, {}, keyP, u"P"_s, {}},
        {"capital letter", Qt::Key_P, Qt::ShiftModifier, keyP, u"Shift+P"_s, {}},
        {"Delete", Qt::Key_Delete, {}, 119, u"Delete"_s, {}},
        {"Delete on the keypad", Qt::Key_Delete, Qt::KeypadModifier, 91, u"Delete"_s, {}},
        {"F", Qt::Key_F, Qt::AltModifier, 41, u"Alt+F"_s, u"Alt+F"_s},
        {"F5", Qt::Key_F5, {}, 71, u"F5"_s, u"F5"_s},
        {"three modifiers", Qt::Key_F12, Qt::ControlModifier | Qt::ShiftModifier, 96,
         u"Ctrl+Shift+F12"_s, u"Ctrl+Shift+F12"_s},
        {"unnamed", Qt::Key_Return, Qt::ControlModifier, 36, {}, {}},
        {"digit beside the letters", Qt::Key_0, Qt::ControlModifier, 19, {}, {}},
    };
    auto* window = new AppWindow;
    auto* text = new QLineEdit(window);
    RunProgram({
        [&] { window->Open(); },
        [&] {
            for (const auto& c : cases) {
                const QKeyEvent event(QEvent::KeyPress, c.key, c.modifiers, c.scanCode, 0, 0);
                text->setReadOnly(true);
                EXPECT_EQ(HotKeyName(event), c.name) << c.what;
                text->setReadOnly(false);
                text->setFocus();
                EXPECT_EQ(HotKeyName(event), c.whileTyping) << c.what;
            }
            window->Unload();
        },
    });
}
