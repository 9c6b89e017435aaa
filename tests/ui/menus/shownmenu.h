#pragma once

#include "ui/menus/popupmenu.h"

#include <QMenu>

/// The menu as a user sees it: "-" separators, [x] check marks, (greyed) items.
inline QString Shown(const QMenu& menu) {
    QStringList items;
    for (const QAction* item : menu.actions()) {
        if (!item->isVisible())
            continue;
        QString text = item->isSeparator() ? QStringLiteral("-") : item->text();
        if (item->isCheckable())
            text.prepend(item->isChecked() ? QStringLiteral("[x]") : QStringLiteral("[ ]"));
        items += item->isEnabled() ? text : u'(' + text + u')';
    }
    return items.join(u' ');
}

/// The same for a menu that is not shown.
inline QString Shown(const PopupMenu& menu) {
    QStringList items;
    for (const PopupItem& item : menu.Items()) {
        QString text = item.id.isEmpty() ? QStringLiteral("-") : item.caption;
        if (item.checked)
            text.prepend(*item.checked ? QStringLiteral("[x]") : QStringLiteral("[ ]"));
        items += item.enabled ? text : u'(' + text + u')';
    }
    return items.join(u' ');
}
