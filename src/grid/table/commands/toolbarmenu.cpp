#include "grid/table/commands/toolbarmenu.h"

#include "db/allornothing.h"
#include "db/cdb.h"
#include "db/users/rights.h"
#include "grid/gridwindow.h"
#include "grid/table/commands/gridcommands.h"
#include "grid/table/mygrid.h"
#include "grid/toolbar/usertoolbar.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

/// The tips of the field buttons name the current column, which the menu leaves out.
QString CaptionOf(const QAction& button) {
    for (const QString& start : {u"Свойства поля"_s, u"Удалить поле"_s}) {
        if (button.toolTip().startsWith(start + u' '))
            return start;
    }
    return button.toolTip();
}

void ShowButton(MyGrid& grid, const QString& key, bool show) {
    const bool stored = AllOrNothing(u"MyGrid.ShowToolbarButton"_s, [&] {
        const int userId = CDb::Instance().UserID();
        UserToolbar toolbar{ToolbarFromText(BuildToolbarFullString(grid.MainToolbar())),
                            GetUserToolbar(userId, grid.DbTable()).captions};
        for (ToolbarButtonRecord& button : toolbar.buttons) {
            if (button.key == key)
                button.visible = show;
        }
        StoreUserToolbar(userId, {grid.DbTable()}, toolbar);
    });
    if (stored)
        RebuildAllToolbars();
}

void AddWindowItem(PopupMenu& menu, MyGrid& grid, const QString& key, const QString& caption) {
    if (HasGridWindow(key))
        menu.Add({.id = key,
                  .caption = caption,
                  .run =
                      [&grid, key] {
                          OpenGridWindow(key, {grid, grid.MainGrid()});
                      },
                  .enabled = IsAdministrator()});
}

}  // namespace

PopupMenu MakeToolbarMenu(MyGrid& grid) {
    PopupMenu menu;
    if (grid.IsClosed())
        return menu;
    for (const QAction* button : grid.MainToolbar().actions()) {
        if (button->isSeparator() || !CanRunToolbarButton(*button))
            continue;
        const QString key = button->objectName();
        const bool isShown = button->isVisible();
        menu.Add({.id = key,
                  .caption = CaptionOf(*button),
                  .run = [=, &grid] { ShowButton(grid, key, !isShown); },
                  .enabled = IsAdministrator(),
                  .checked = isShown});
    }
    menu.AddSeparator();
    AddWindowItem(menu, grid, u"AddButton"_s, u"Добавить кнопку..."_s);
    AddWindowItem(menu, grid, u"ToolbarSetting"_s, u"Настройка панели инструментов..."_s);
    return menu;
}

void RebuildAllToolbars() {
    for (QWidget* widget : QApplication::allWidgets()) {
        if (auto* grid = qobject_cast<MyGrid*>(widget))
            grid->RebuildToolbar();
    }
}
