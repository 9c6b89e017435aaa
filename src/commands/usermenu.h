#pragma once

#include "commands/menurecords.h"

/// The menu that a user of this role has until one is stored for him, with the tables and reports
/// of the open database.
MenuRecords GetDefaultMenu(const QString& role);

// A user's menu is stored as the setting "5.Menu". User 0 is the signed-in one.

/// His own, else the administrator's, else the default one, brought in line with the tables and
/// reports that there are now. When that changed a stored menu, the outcome is stored as his own.
MenuRecords GetUserMenu(int userId = 0);
/// An empty menu gives him back the administrator's, or the default one.
bool UpdateMenu(const MenuRecords& menu, int userId = 0);
