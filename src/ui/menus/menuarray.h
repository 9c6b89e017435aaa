#pragma once

#include <QMenu>
#include <QString>
#include <QStringList>

#include <optional>

/// One item of a menu that is built at run time.
struct MenuItem {
    /// "-" is a separator, "" hides the item, "&" marks the hot letter.
    QString caption;
    /// With a value the item carries a check mark, which a click turns by itself.
    std::optional<bool> checked = std::nullopt;
    bool enabled = true;
    /// Plain text for the handler: `item->data()`. Keys and values go into the tag store.
    QString tag = {};
    bool visible = true;
};

/// Empties the menu. The item whose handler is running lives on until that is done.
void ResetMenuArray(QMenu& menu);
/// Nothing for a separator that would stand first or after another.
QAction* AddMenuArrayItem(QMenu& menu, const MenuItem& item);

/// By the caption without "&", letter case as written.
QAction* FindMenuItemByCaption(const QMenu& menu, const QString& caption);
void EnableMenuItems(QMenu& menu, bool enabled, const QStringList& captions);
void ShowMenuItems(QMenu& menu, bool visible, const QStringList& captions);
/// Visible items other than separators, unless their caption matches a pattern of `IsLike`.
void EnableMenuItemsExcept(QMenu& menu, bool enabled, const QStringList& patterns);
/// `hideSeparator`: hides it when it is one.
QAction* GetLastVisibleMenuItem(QMenu& menu, bool hideSeparator = false);
