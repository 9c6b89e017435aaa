#include "commands/barmenus.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/settings/visibletabs.h"
#include "db/users/rights.h"
#include "grid/table/mygrid.h"
#include "ui/controls/maintabs.h"
#include "ui/controls/statusbar.h"
#include "ui/menus/menuarray.h"

#include <QCursor>

using namespace Qt::StringLiterals;

namespace {

/// Each bar keeps one menu, which is filled anew for each click.
QMenu& EmptyMenuOf(QWidget& bar) {
    const QString name = u"popStaPanels"_s;
    auto* menu = bar.findChild<QMenu*>(name, Qt::FindDirectChildrenOnly);
    if (!menu) {
        menu = new QMenu(&bar);
        menu->setObjectName(name);
    }
    ResetMenuArray(*menu);
    return *menu;
}

QList<int> ShownTabs(const MainTabs& tabs) {
    QList<int> shown;
    for (int tab = 0; tab < tabs.count(); ++tab) {
        if (tabs.isTabVisible(tab))
            shown += tab;
    }
    return shown;
}

void ShowTab(MainTabs& tabs, int tab, bool show) {
    tabs.setTabVisible(tab, show);
    VisibleTabs visible{.mainShown = tabs.isTabVisible(0)};
    for (const int shown : ShownTabs(tabs)) {
        if (shown > 0)
            visible.others += tabs.widget(shown)->findChild<MyGrid*>()->DbTable();
    }
    Require(SaveVisibleTabs(visible));
}

void ShowPanel(const StatusBar& bar, StatusPanel& panel, bool show) {
    panel.setVisible(show);
    QStringList flags;
    for (const StatusPanel* each : bar.Panels())
        flags += each->isHidden() ? u"0"_s : u"1"_s;
    CDb& db = CDb::Instance();
    Require(
        db.UpdateDbSetting(QString::number(db.UserID()) + u".StatusBarPanels"_s, flags.join(u' ')));
}

}  // namespace

void ShowTabsMenu(MainTabs& tabs) {
    if (!CDb::Instance().IsOpen())
        return;
    QMenu& menu = EmptyMenuOf(tabs);
    const QList<int> shown = ShownTabs(tabs);
    for (int tab = 0; tab < tabs.count(); ++tab) {
        const bool isOnlyOne = shown == QList{tab};
        const QAction* item = AddMenuArrayItem(menu, {.caption = tabs.tabText(tab),
                                                      .checked = shown.contains(tab),
                                                      .enabled = IsAdministrator() && !isOnlyOne});
        QObject::connect(item, &QAction::toggled, &tabs,
                         [&tabs, tab](bool show) { ShowTab(tabs, tab, show); });
    }
    menu.popup(QCursor::pos());
}

void ShowStatusBarMenu(StatusBar& bar) {
    const bool canChange = CDb::Instance().IsOpen() && IsAdministrator();
    QMenu& menu = EmptyMenuOf(bar);
    for (StatusPanel* panel : bar.Panels()) {
        const bool isStatus = panel == bar.Panels().first();
        const QAction* item = AddMenuArrayItem(menu, {.caption = panel->whatsThis(),
                                                      .checked = !panel->isHidden(),
                                                      .enabled = canChange && !isStatus});
        QObject::connect(item, &QAction::toggled, panel,
                         [&bar, panel](bool show) { ShowPanel(bar, *panel, show); });
    }
    menu.popup(QCursor::pos());
}
