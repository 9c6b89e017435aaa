#pragma once

#include "commands/menurecords.h"

#include <QMenuBar>

/// The menu of the main window: six menus, whose items each user may have his own way. Commands are
/// installed before it is made.
class MainMenu : public QMenuBar {
    Q_OBJECT

public:
    explicit MainMenu(QWidget* parent = nullptr);

    /// Shows the signed-in user's menu as it is now: after he signed in, and when tables, reports
    /// or their captions changed. Without a database only what needs none can be used.
    void ReviewMenuItems();

    /// The menus as a whole; their items keep their state.
    void EnableAllMainMenu();
    /// All but the one of that name, such as "mnuFile".
    void DisableAllMainMenu(const QString& exceptMenu = {});

private:
    QList<QMenu*> m_menus;
    MenuRecords m_records;
};
