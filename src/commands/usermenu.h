#pragma once

#include "commands/menurecords.h"

#include <vector>

/// The menu that a user of this role has until one is stored for him, with the tables and reports
/// of the open database.
MenuRecords GetDefaultMenu(const QString& role);
/// Returns the default menu for the role of this user.
MenuRecords GetDefaultMenuOf(int userId);

// A user's menu is stored as the setting "5.Menu". User 0 is the signed-in one.

/// His own, else the administrator's, else the default one, brought in line with the tables and
/// reports that there are now. When that changed a stored menu, the outcome is stored as his own.
MenuRecords GetUserMenu(int userId = 0);
/// An empty menu gives him back the administrator's, or the default one.
bool UpdateMenu(const MenuRecords& menu, int userId = 0);

// These work in one transaction. They throw on failure, and for all but administrators.

void StoreUserMenu(int userId, const MenuRecords& menu);
void CopyUserMenu(int sourceUserId, const std::vector<int>& targetUserIds);
