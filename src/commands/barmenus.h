#pragma once

#include "ui/menus/popupmenu.h"

class MainTabs;
class StatusBar;

// The pop-up menus of the main window's bars. Only administrators can use their items.

/// Returns a check item for each tab, whose id is the tab's table, then "TabsSetting". The menu is
/// empty without a database.
PopupMenu MakeTabsMenu(MainTabs& tabs);
/// Returns a check item for each panel, whose id is the panel's key, then "StatusBarSetting".
PopupMenu MakeStatusBarMenu(StatusBar& bar);
