#include "ui/menus/popupmenu.h"

#include "ui/menus/shownmenu.h"
#include "ui/user.h"
#include "util/values_print.h"

#include <QApplication>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(PopupMenu, RunsTheClickedItemThoughAnotherHasItsCaption) {
    QStringList ran;
    PopupMenu menu;
    menu.AddSeparator();
    menu.Add({u"First"_s, u"Цена"_s, [&] { ran += u"First"_s; }});
    menu.AddSeparator();
    menu.AddSeparator();
    menu.Add({u"Closed"_s, u"Удалить"_s, [&] { ran += u"Closed"_s; }, false});
    menu.Add({u"Second"_s, u"Цена"_s, [&] { ran += u"Second"_s; }, true, true});
    menu.AddSeparator();
    EXPECT_EQ(Shown(menu), u"Цена - (Удалить) [x]Цена");
    EXPECT_FALSE(menu.Run(u"Closed"_s));

    QWidget owner;
    owner.show();
    // A menu takes a click only when the mouse has moved since it opened.
    user.Hover(owner);
    menu.Show(owner, owner.mapToGlobal(QPoint()));
    auto* shown = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(shown);
    user.Click({*shown, shown->actionGeometry(shown->actions().last()).center()});
    QApplication::processEvents();
    EXPECT_EQ(ran, QStringList(u"Second"_s));
}
