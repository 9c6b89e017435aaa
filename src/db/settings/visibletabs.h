#pragma once

#include <QString>
#include <QStringList>

#include <vector>

/// The tables on a user's main tabs: "qdfMain|1~qdfExams|1". The main view is always the first, and
/// the only one that may be there and hidden ("0").
struct VisibleTabs {
    bool mainShown = true;
    QStringList others;

    /// Also reads hand-written and older texts: captions instead of names, one table per line, and
    /// a main view that is misplaced, missing or repeated.
    static VisibleTabs FromText(const QString& text);
    QString ToText() const;
    bool operator==(const VisibleTabs&) const = default;
};

/// Returns the user's tabs, else the administrator's, else the main view alone. User 0 is the
/// signed-in one.
VisibleTabs GetVisibleTabs(int userId = 0);
/// Returns the tabs of the signed-in user, and stores them if their text needed repair.
VisibleTabs RepairVisibleTabs();
bool SaveVisibleTabs(const VisibleTabs& tabs, int userId = 0);

/// An item of the same setting as its editor lists it, where hidden tabs keep their places.
struct ListedTab {
    QString table;
    bool shown = true;

    bool operator==(const ListedTab&) const = default;
};
/// The main view is always the first, and no table is listed twice.
using TabList = std::vector<ListedTab>;

/// Returns whether the table is one that the first tab stands for.
bool IsMainTab(const QString& table);
/// Falls back as `GetVisibleTabs` does.
TabList GetTabList(int userId);
/// Stores the list for all the users in one transaction. Throws on failure, and when somebody who
/// is not an administrator names another user.
void StoreTabList(const TabList& tabs, const std::vector<int>& userIds);
