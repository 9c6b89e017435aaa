/*
 * Collects menu items as plain data and turns them into a QMenu only in Show. A separator is an
 * item with an empty id, which Find never returns and Run therefore refuses. Run calls the item's
 * function directly, while a click in the shown menu passes it to RunLater.
 */
#include "ui/menus/popupmenu.h"

#include "ui/windows/runlater.h"

#include <QMenu>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

void PopupMenu::Add(PopupItem item) {
    // The separator is stored only when another item follows, so one at the end never appears and
    // two in a row become one.
    if (std::exchange(m_separatorWaits, false))
        m_items.emplace_back();
    m_items += std::move(item);
}

const PopupItem* PopupMenu::Find(const QString& id) const {
    const auto found = std::ranges::find(m_items, id, &PopupItem::id);
    return id.isEmpty() || found == m_items.end() ? nullptr : &*found;
}

bool PopupMenu::Run(const QString& id) const {
    const PopupItem* item = Find(id);
    if (!item || !item->enabled)
        return false;
    item->run();
    return true;
}

void PopupMenu::Show(QWidget& owner, QPoint globalPoint) const {
    if (m_items.isEmpty())
        return;
    auto* menu = new QMenu(&owner);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // The actions get copies of what they need, since popup() returns at once and this object may
    // be gone when the user chooses.
    for (const PopupItem& item : m_items) {
        // Qt shows "&&" as a single "&".
        QAction* action = menu->addAction(QString(item.caption).replace(u'&', u"&&"_s));
        action->setObjectName(item.id);
        action->setSeparator(item.id.isEmpty());
        action->setEnabled(item.enabled);
        action->setCheckable(item.checked.has_value());
        action->setChecked(item.checked.value_or(false));
        // Later, because an item may close the window that owns the menu.
        if (item.run)
            QObject::connect(action, &QAction::triggered, &owner,
                             [&owner, run = item.run] { RunLater(&owner, run); });
    }
    menu->popup(globalPoint);
}
