#pragma once

#include "db/settings/visibletabs.h"

#include <QWidget>

class ListBox;
class QPushButton;

/// The list of one user's main tabs with its buttons. Adding and deleting store the list at once;
/// moves and ticks wait for the dialog. Each item keeps the name of its table, since a table and
/// its view share a caption.
class VisibleTabsEditor : public QWidget {
    Q_OBJECT

public:
    VisibleTabsEditor();

    void ShowTabs(const TabList& tabs, int userId, const QString& userName);
    TabList Tabs() const;
    /// Shows the button that gives the list to every user.
    void OfferToAll(bool offered);
    void FocusFirstTab();
    /// Returns false, after telling the user, when no tab is ticked.
    [[nodiscard]] bool CheckVisibleTabs();

Q_SIGNALS:
    // These are raised for the signed-in user only, after his list was stored.

    void OwnTabAdded();
    void OwnTabDeleted();

private:
    bool IsOwnList() const;
    void Fill(const TabList& tabs, int focused);
    void UpdateButtons();
    bool Check(const TabList& tabs);
    /// Stores and shows the list. Returns false, after telling why, when that failed.
    bool Store(const TabList& tabs, int focused);

    void Add();
    void Delete();
    void SetForAll();

    ListBox* const lstVisibleTabs;
    QPushButton* const cmdVisibleTabsAdd;
    QPushButton* const cmdVisibleTabsDelete;
    QPushButton* const cmdVisibleTabsMoveUp;
    QPushButton* const cmdVisibleTabsMoveDown;
    QPushButton* const cmdVisibleTabsSetForAll;
    int m_userId = 0;
    QString m_userName;
};
