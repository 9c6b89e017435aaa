/*
 * Builds menus at run time and later finds their items by caption. Lookup passes over separators
 * and returns the first match, so of two items with the same caption only the first can be changed
 * by name. Captions that the menu doesn't have are skipped silently. New items have the menu as
 * their parent, and emptying it detaches them at once but leaves their deletion to
 * DestroyWhenIdle.
 */
#include "ui/menus/menuarray.h"

#include "ui/windows/loadedwindows.h"
#include "util/text/patterns.h"

#include <QAction>

using namespace Qt::StringLiterals;

namespace {

QString PlainCaption(const QAction& item) {
    // Removes each "&", even a doubled one that Qt shows as a character: "R&&D" compares as "RD".
    return item.text().remove(u'&');
}

template <class Change>
void ForEachCaption(QMenu& menu, const QStringList& captions, Change change) {
    for (const QString& caption : captions) {
        if (QAction* item = FindMenuItemByCaption(menu, caption))
            change(*item);
    }
}

}  // namespace

void ResetMenuArray(QMenu& menu) {
    // The handler of an item may rebuild the menu and then still use the item.
    for (QAction* item : menu.actions()) {
        menu.removeAction(item);
        DestroyWhenIdle(item);
    }
}

QAction* AddMenuArrayItem(QMenu& menu, const MenuItem& item) {
    const bool isSeparator = item.caption == "-"_L1;
    const QList<QAction*> items = menu.actions();
    // Adding "-", "A", "-", "-" leaves "A" and one separator. Hidden items count as neighbours
    // too, and a separator at the end stays until GetLastVisibleMenuItem hides it.
    if (isSeparator && (items.isEmpty() || items.last()->isSeparator()))
        return nullptr;
    auto* action = new QAction(isSeparator ? QString() : item.caption, &menu);
    action->setSeparator(isSeparator);
    action->setCheckable(item.checked.has_value());
    action->setChecked(item.checked.value_or(false));
    action->setEnabled(isSeparator || item.enabled);
    // An item with an empty caption is still added and returned, only hidden.
    action->setVisible(item.visible && !item.caption.isEmpty());
    action->setData(item.tag);
    menu.addAction(action);
    return action;
}

QAction* FindMenuItemByCaption(const QMenu& menu, const QString& caption) {
    for (QAction* item : menu.actions()) {
        if (!item->isSeparator() && PlainCaption(*item) == caption)
            return item;
    }
    return nullptr;
}

void EnableMenuItems(QMenu& menu, bool enabled, const QStringList& captions) {
    ForEachCaption(menu, captions, [&](QAction& item) { item.setEnabled(enabled); });
}

void ShowMenuItems(QMenu& menu, bool visible, const QStringList& captions) {
    ForEachCaption(menu, captions, [&](QAction& item) { item.setVisible(visible); });
}

void EnableMenuItemsExcept(QMenu& menu, bool enabled, const QStringList& patterns) {
    for (QAction* item : menu.actions()) {
        // Hidden items keep their state, so one that is shown later may differ from the rest.
        if (item->isVisible() && !item->isSeparator() &&
            !IsLikeAny(PlainCaption(*item), true, patterns))
            item->setEnabled(enabled);
    }
}

QAction* GetLastVisibleMenuItem(QMenu& menu, bool hideSeparator) {
    const QList<QAction*> items = menu.actions();
    for (auto item = items.rbegin(); item != items.rend(); ++item) {
        if (!(*item)->isVisible())
            continue;
        // The separator is returned even though it has just been hidden. One call hides one at
        // most.
        if (hideSeparator && (*item)->isSeparator())
            (*item)->setVisible(false);
        return *item;
    }
    return nullptr;
}
