#pragma once

#include "db/settings/visibletabs.h"

class MainTabs;

/// Shows and hides the tabs that the main window has, as the list says. Returns false when the
/// window now differs from the list, because it lacks a tab or has them in another order.
bool ShowListedTabs(MainTabs& strip, const TabList& tabs);
