#pragma once

#include "commands/menurecords.h"

#include <QMenuBar>

/// The menu bar of the main window: six menus whose items are stored for each user. Install the
/// commands before creating it.
class MainMenu : public QMenuBar {
    Q_OBJECT

public:
    explicit MainMenu(QWidget* parent = nullptr);

    /// Rebuilds the menus for the signed-in user. Call it after signing in and after tables,
    /// reports or their captions have changed. Without a database, items that need one are
    /// disabled.
    void ReviewMenuItems();

    /// Enables the six menus without changing the state of their items.
    void EnableAllMainMenu();
    /// Disables all menus except the named one, such as "mnuFile".
    void DisableAllMainMenu(const QString& exceptMenu = {});

private:
    QList<QMenu*> m_menus;
    MenuRecords m_records;
};
