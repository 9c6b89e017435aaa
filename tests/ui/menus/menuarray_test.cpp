#include "ui/menus/menuarray.h"

#include "ui/menus/shownmenu.h"

#include <QPointer>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(MenuArray, HasNoFirstAndNoDoubledSeparator) {
    QMenu menu;
    for (const QString& caption : {u"-"_s, u"&Добавить"_s, u"-"_s, u"-"_s, u""_s, u"Удалить"_s})
        AddMenuArrayItem(menu, {.caption = caption, .enabled = caption != u"-"_s});
    EXPECT_EQ(Shown(menu), u"&Добавить - Удалить"_s);

    EnableMenuItems(menu, false, {u"Добавить"_s, u"Нет такого"_s});
    ShowMenuItems(menu, false, {u"Удалить"_s});
    EXPECT_EQ(Shown(menu), u"(&Добавить) -"_s);
    GetLastVisibleMenuItem(menu, true);
    EXPECT_EQ(Shown(menu), u"(&Добавить)"_s);
}

TEST(MenuArray, KeepsSomeItemsUsable) {
    QMenu menu;
    for (const QString& caption : {u"&Открыть..."_s, u"Импорт..."_s, u"-"_s, u"Выход"_s})
        AddMenuArrayItem(menu, {.caption = caption});
    EnableMenuItemsExcept(menu, false, {u"Открыть*"_s, u"Выход"_s});
    EXPECT_EQ(Shown(menu), u"&Открыть... (Импорт...) - Выход"_s);
}

TEST(MenuArray, TheClickedItemOutlivesTheMenuThatItsHandlerRebuilds) {
    QMenu menu;
    QAction* item =
        AddMenuArrayItem(menu, {.caption = u"Город"_s, .checked = true, .tag = u"C:\\a~b:c.txt"_s});
    QString seen;
    QObject::connect(&menu, &QMenu::triggered, [&](QAction* clicked) {
        ResetMenuArray(menu);
        AddMenuArrayItem(menu, {.caption = u"Новый"_s});
        seen = clicked->data().toString() + (clicked->isChecked() ? u"+"_s : u"-"_s);
    });
    item->trigger();
    EXPECT_EQ(seen, u"C:\\a~b:c.txt-"_s) << "the click has turned the check mark";
    EXPECT_EQ(Shown(menu), u"Новый"_s);
}
