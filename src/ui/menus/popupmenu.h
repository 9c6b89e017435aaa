#pragma once

#include <QList>
#include <QPoint>
#include <QString>

#include <functional>
#include <optional>

class QWidget;

/// One line of a pop-up menu.
struct PopupItem {
    /// Identifies the item for code and tests, whatever its caption is. Empty for a separator.
    QString id;
    /// Shown unchanged, so "&" does not mark a hot letter.
    QString caption;
    std::function<void()> run = {};
    bool enabled = true;
    /// With a value the item has a check mark.
    std::optional<bool> checked = {};
};

/// The contents of a pop-up menu. A function creates them for each click from the present state, so
/// tests can read them and run the items without showing the menu.
class PopupMenu {
public:
    void Add(PopupItem item);
    /// The separator appears only if items stand both before and after it.
    void AddSeparator() { m_separatorWaits = !m_items.isEmpty(); }

    const QList<PopupItem>& Items() const { return m_items; }
    /// Returns null when the menu has no such item.
    const PopupItem* Find(const QString& id) const;
    /// Runs the item. Returns false, and does nothing, when it is missing or disabled.
    bool Run(const QString& id) const;

    /// Shows the menu at a point of the screen and returns at once. The chosen item runs after the
    /// menu has closed, unless `owner` has been destroyed meanwhile. An empty menu is not shown.
    void Show(QWidget& owner, QPoint globalPoint) const;

private:
    QList<PopupItem> m_items;
    bool m_separatorWaits = false;
};
