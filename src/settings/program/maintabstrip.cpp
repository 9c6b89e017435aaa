#include "settings/program/maintabstrip.h"

#include "db/tables/tables.h"
#include "grid/table/mygrid.h"
#include "ui/controls/maintabs.h"

#include <algorithm>

namespace {

/// Returns -1 when there is no such tab. The tab of a deleted view shows its table.
int IndexOf(const MainTabs& strip, const QString& table) {
    const QString shown = TableExists(table) ? table : PairName(table);
    for (int tab = 0; tab < strip.count(); ++tab) {
        if (strip.widget(tab)->findChild<MyGrid*>()->DbTable() == shown)
            return tab;
    }
    return -1;
}

}  // namespace

bool ShowListedTabs(MainTabs& strip, const TabList& tabs) {
    QList<int> shown;
    for (const ListedTab& tab : tabs) {
        if (tab.shown)
            shown += IndexOf(strip, tab.table);
    }
    const bool isComplete = shown.removeAll(-1) == 0;
    // The first tab stands in for those that are still to be made.
    if (shown.isEmpty())
        shown += 0;
    // Showing comes first, so that a hidden tab has another to hand over to.
    for (const int tab : shown)
        strip.setTabVisible(tab, true);
    for (int tab = 0; tab < strip.count(); ++tab)
        strip.setTabVisible(tab, shown.contains(tab));
    strip.SetTab(strip.Tab());
    return isComplete && std::ranges::is_sorted(shown);
}
