#pragma once

class MainTabs;
class StatusBar;

// What a right click on a bar of the main window opens, at the mouse pointer.

/// Which tabs the user sees.
void ShowTabsMenu(MainTabs& tabs);
/// Which panels he sees.
void ShowStatusBarMenu(StatusBar& bar);
