#pragma once

#include <QMenu>
#include <QString>
#include <QStringList>

#include <optional>

/// One item of a menu that is built at run time.
struct MenuItem {
    /// "-" stands for a separator, and an empty caption hides the item. "&" marks the hot letter.
    QString caption;
    /// If set, the item has a check mark, which changes at each click.
    std::optional<bool> checked = std::nullopt;
    bool enabled = true;
    /// A text for the handler, which gets it by `item->data()`. Use tags for keys and values.
    QString tag = {};
    bool visible = true;
};

/// Empties the menu. An item whose handler is running is deleted when the handler has returned.
void ResetMenuArray(QMenu& menu);
/// Returns null, and adds nothing, for a separator that would be the first item or follow another
/// one.
QAction* AddMenuArrayItem(QMenu& menu, const MenuItem& item);

/// Compares the caption without its "&". Letter case counts.
QAction* FindMenuItemByCaption(const QMenu& menu, const QString& caption);
void EnableMenuItems(QMenu& menu, bool enabled, const QStringList& captions);
void ShowMenuItems(QMenu& menu, bool visible, const QStringList& captions);
/// Changes all visible items except separators and those whose caption matches one of the patterns
/// (see `IsLike`).
void EnableMenuItemsExcept(QMenu& menu, bool enabled, const QStringList& patterns);
/// With `hideSeparator`, hides the item if it is a separator.
QAction* GetLastVisibleMenuItem(QMenu& menu, bool hideSeparator = false);
