#include "db/settings/visibletabs.h"

#include "db/cdb.h"
#include "util/text/parts.h"
#include "util/text/patterns.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

QString SettingOf(int userId) {
    return QString::number(userId ? userId : CDb::Instance().UserID()) + u".VisibleTabs"_s;
}

QString StoredText(int userId) {
    return CDb::Instance().GetDbSetting(SettingOf(userId), {.tryAdmin = true});
}

QString TableOf(const QString& nameOrCaption) {
    if (IsLike(nameOrCaption, u"[qt][bd][fl]*"_s))
        return nameOrCaption;
    const QString table = CDb::Instance().GetTableByCaption(nameOrCaption);
    return table.isEmpty() ? nameOrCaption : table;
}

}  // namespace

VisibleTabs VisibleTabs::FromText(const QString& text) {
    static const QRegularExpression separators(u"[~\r\n]+"_s);
    const QStringList items = text.split(separators, Qt::SkipEmptyParts);
    VisibleTabs tabs{.mainShown = items.isEmpty()};
    bool isMainKnown = false;
    for (const QString& item : items) {
        const QString table = TableOf(GetTextBefore(item, u"|", {.whole = true, .trim = true}));
        const bool shown = GetTextAfter(item, u"|", {.trim = true}) != u"0";
        // The first one may be the caption that the main view had once.
        const bool isMain = IsLike(table, u"[qt][bd][fl]Main"_s) ||
                            (&item == &items.first() && !IsLike(table, u"[qt][bd][fl]*"_s));
        if (isMain) {
            if (!std::exchange(isMainKnown, true))
                tabs.mainShown = shown;
        } else if (shown && !table.isEmpty() && !tabs.others.contains(table)) {
            tabs.others += table;
        }
    }
    return tabs;
}

QString VisibleTabs::ToText() const {
    QString text = mainShown ? u"qdfMain|1"_s : u"qdfMain|0"_s;
    for (const QString& table : others)
        text += u'~' + table + u"|1"_s;
    return text;
}

VisibleTabs GetVisibleTabs(int userId) {
    return VisibleTabs::FromText(StoredText(userId));
}

VisibleTabs RepairVisibleTabs() {
    const QString stored = StoredText(0);
    const VisibleTabs tabs = VisibleTabs::FromText(stored);
    if (!stored.isEmpty() && stored != tabs.ToText())
        SaveVisibleTabs(tabs);
    return tabs;
}

bool SaveVisibleTabs(const VisibleTabs& tabs, int userId) {
    return CDb::Instance().UpdateDbSetting(SettingOf(userId), tabs.ToText());
}
