/*
 * Builds the check menus of the main tabs and the status bar and carries out their toggles. A
 * toggle works out the complete new visibility of its bar, stores it inside `AllOrNothing`, and
 * changes the widgets only when the storing succeeded, so that screen and setting agree. The items
 * keep a reference to the bar and a tab index or panel pointer, so a menu must be built anew after
 * the tabs or panels change.
 */
#include "commands/barmenus.h"

#include "commands/commandtable.h"
#include "commands/editors/frmstatusbar.h"
#include "commands/statuspanels.h"
#include "db/allornothing.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/settings/visibletabs.h"
#include "db/users/rights.h"
#include "grid/table/mygrid.h"
#include "ui/controls/maintabs.h"
#include "ui/controls/statusbar.h"

using namespace Qt::StringLiterals;

namespace {

QString TableOf(const MainTabs& tabs, int tab) {
    return tabs.widget(tab)->findChild<MyGrid*>()->DbTable();
}

// Compares each tab with the state in which `tab` alone is shown, so the result is also false when
// `tab` itself is hidden. It keeps the last shown tab from being switched off.
bool IsOnlyShownTab(const MainTabs& tabs, int tab) {
    for (int other = 0; other < tabs.count(); ++other) {
        if (tabs.isTabVisible(other) != (other == tab))
            return false;
    }
    return true;
}

void ToggleTab(MainTabs& tabs, int tab) {
    // A row that can't be saved must stay in sight.
    if (!tabs.widget(tab)->findChild<MyGrid*>()->CommitPending())
        return;
    // The comparison flips the toggled tab and leaves the rest: a shown tab gives `true != true`,
    // hence hidden, while another shown tab gives `true != false`.
    const auto willShow = [&](int each) { return tabs.isTabVisible(each) != (each == tab); };
    // Tab 0 is stored as a flag and the others by table name, so the loop starts at 1.
    VisibleTabs visible{.mainShown = willShow(0)};
    for (int other = 1; other < tabs.count(); ++other) {
        if (willShow(other))
            visible.others += TableOf(tabs, other);
    }
    if (AllOrNothing(u"ToggleTab"_s, [&] { Require(SaveVisibleTabs(visible)); }))
        tabs.setTabVisible(tab, willShow(tab));
}

void TogglePanel(const StatusBar& bar, const StatusPanel* panel) {
    StatusPanelFlags flags;
    // Adds one flag per panel, in panel order. A hidden panel that is toggled gives `true ==
    // true`, hence shown.
    for (const StatusPanel* each : bar.Panels())
        flags.shown += each->isHidden() == (each == panel);
    if (AllOrNothing(u"TogglePanel"_s, [&] { StoreStatusPanels(CDb::Instance().UserID(), flags); }))
        SetVisibilityFromText(bar, flags.ToText());
}

}  // namespace

PopupMenu MakeTabsMenu(MainTabs& tabs) {
    PopupMenu menu;
    if (!CDb::Instance().IsOpen())
        return menu;
    for (int tab = 0; tab < tabs.count(); ++tab)
        menu.Add({.id = TableOf(tabs, tab),
                  .caption = tabs.tabText(tab),
                  .run = [&tabs, tab] { ToggleTab(tabs, tab); },
                  .enabled = IsAdministrator() && !IsOnlyShownTab(tabs, tab),
                  .checked = tabs.isTabVisible(tab)});
    menu.AddSeparator();
    if (CanRunCommand(u"Settings"_s))
        menu.Add({.id = u"TabsSetting"_s,
                  .caption = u"Настройка вкладок..."_s,
                  .run = [] { RunCommand(u"Settings"_s, {.parameter = u"VisibleTabs"_s}); },
                  .enabled = IsAdministrator()});
    return menu;
}

PopupMenu MakeStatusBarMenu(StatusBar& bar) {
    const bool mayChange = CDb::Instance().IsOpen() && IsAdministrator();
    PopupMenu menu;
    for (const StatusPanel* panel : bar.Panels())
        menu.Add({.id = panel->objectName(),
                  .caption = panel->whatsThis(),
                  .run = [&bar, panel] { TogglePanel(bar, panel); },
                  .enabled = mayChange && panel != bar.Panels().first(),
                  .checked = !panel->isHidden()});
    menu.AddSeparator();
    menu.Add({.id = u"StatusBarSetting"_s,
              .caption = u"Настройка строки-статуса..."_s,
              .run = [&bar] { frmStatusBar::FormOpen(bar); },
              .enabled = mayChange});
    return menu;
}
