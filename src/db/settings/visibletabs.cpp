/*
 * Reads, repairs and stores the setting that lists a user's main tabs. Stored text first becomes a
 * `TabList`, with the main view in front and no table twice. The tab editor works on that list,
 * while `VisibleTabs` is made from it by leaving out the hidden tables. Both forms are written
 * back by `TabListToText`.
 */
#include "db/settings/visibletabs.h"

#include "db/cdb.h"
#include "db/settings/rereading.h"
#include "db/users/rights.h"
#include "util/text/parts.h"
#include "util/text/patterns.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString SettingOf(int userId) {
    return QString::number(userId ? userId : CDb::Instance().UserID()) + u".VisibleTabs"_s;
}

QString StoredText(int userId) {
    return CDb::Instance().GetDbSetting(SettingOf(userId), {.tryAdmin = true});
}

// Names that fit the pattern, such as "tblExams", are kept without a lookup. Other texts are tried
// as captions, and stay as they are when no table has that caption.
QString TableOf(const QString& nameOrCaption) {
    if (IsLike(nameOrCaption, u"[qt][bd][fl]*"_s))
        return nameOrCaption;
    const QString table = CDb::Instance().GetTableByCaption(nameOrCaption);
    return table.isEmpty() ? nameOrCaption : table;
}

// For example, "qdfExams|1~qdfMain|0~qdfExams|0" gives a hidden main view, then `qdfExams` shown.
TabList TabListFromText(const QString& text) {
    static const QRegularExpression separators(u"[~\r\n]+"_s);
    const QStringList items = text.split(separators, Qt::SkipEmptyParts);
    // The main view has its place from the start. It is shown if the text is empty, but hidden if
    // the text has items and none of them stands for it.
    TabList tabs{{u"qdfMain"_s, items.isEmpty()}};
    bool isMainKnown = false;
    for (const QString& item : items) {
        const QString table = TableOf(GetTextBefore(item, u"|", {.whole = true, .trim = true}));
        // Only "0" hides a table, so a bare name without a mark counts as shown.
        const bool shown = GetTextAfter(item, u"|", {.trim = true}) != u"0";
        const auto listed = std::ranges::find(tabs, table, &ListedTab::table);
        // The first one may be the caption that the main view had once.
        if (IsMainTab(table) || (&item == &items.first() && !IsLike(table, u"[qt][bd][fl]*"_s))) {
            // The first mention of the main view decides; later ones are ignored.
            if (!std::exchange(isMainKnown, true))
                tabs.front().shown = shown;
        } else if (listed != tabs.end()) {
            // A repeated table keeps its first place and is shown if any of its mentions is.
            listed->shown |= shown;
        } else if (!table.isEmpty()) {
            tabs.push_back({table, shown});
        }
    }
    return tabs;
}

QString TabListToText(const TabList& tabs) {
    QStringList items;
    for (const ListedTab& tab : tabs)
        items += tab.table + (tab.shown ? u"|1"_s : u"|0"_s);
    return items.join(u'~');
}

}  // namespace

VisibleTabs VisibleTabs::FromText(const QString& text) {
    const TabList listed = TabListFromText(text);
    VisibleTabs tabs{.mainShown = listed.front().shown};
    // Skipping the first item is right because `TabListFromText` puts the main view there even for
    // an empty text.
    for (auto tab = listed.begin() + 1; tab != listed.end(); ++tab) {
        if (tab->shown)
            tabs.others += tab->table;
    }
    return tabs;
}

QString VisibleTabs::ToText() const {
    TabList tabs{{u"qdfMain"_s, mainShown}};
    for (const QString& table : others)
        tabs.push_back({table});
    return TabListToText(tabs);
}

VisibleTabs GetVisibleTabs(int userId) {
    return VisibleTabs::FromText(StoredText(userId));
}

VisibleTabs RepairVisibleTabs() {
    const QString stored = StoredText(0);
    const VisibleTabs tabs = VisibleTabs::FromText(stored);
    // An empty text is not written out, as it already yields the main view alone.
    if (!stored.isEmpty() && stored != tabs.ToText())
        SaveVisibleTabs(tabs);
    return tabs;
}

bool SaveVisibleTabs(const VisibleTabs& tabs, int userId) {
    return CDb::Instance().UpdateDbSetting(SettingOf(userId), tabs.ToText());
}

bool IsMainTab(const QString& table) {
    return IsLike(table, u"[qt][bd][fl]Main"_s);
}

TabList GetTabList(int userId) {
    return TabListFromText(StoredText(userId));
}

void StoreTabList(const TabList& tabs, const std::vector<int>& userIds) {
    CDb& db = CDb::Instance();
    // Others than administrators must pass exactly their own number; even an empty list is
    // refused. This is checked before the transaction begins.
    if (!IsAdministrator() && userIds != std::vector{db.UserID()})
        throw DbError::ChangeDenied();
    Transaction transaction(db.Con());
    // A write is skipped when it equals the value in memory, which may be out of date.
    RereadSettings();
    for (const int userId : userIds)
        db.StoreSetting(SettingOf(userId), TabListToText(tabs));
    // Reached only when every write has succeeded, since a failed one throws out of the loop.
    transaction.Commit();
}
