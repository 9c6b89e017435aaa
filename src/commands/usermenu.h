#pragma once

#include "commands/menurecords.h"

#include <vector>

/// Returns the built-in menu for this role, with the tables and reports of the open database.
MenuRecords GetDefaultMenu(const QString& role);
/// Returns the default menu for the role of this user.
MenuRecords GetDefaultMenuOf(int userId);

// A user's menu is stored as the setting "5.Menu". User 0 is the signed-in one.

/// Returns the user's own menu, else the administrator's, else the default, updated to the present
/// tables and reports. If that changes a stored menu, the result is stored as the user's own.
MenuRecords GetUserMenu(int userId = 0);
/// Stores the menu and returns whether that succeeded. With an empty one the user falls back to the
/// administrator's or the default.
bool UpdateMenu(const MenuRecords& menu, int userId = 0);

// These work in one transaction. They throw on failure, and for all but administrators.

void StoreUserMenu(int userId, const MenuRecords& menu);
void CopyUserMenu(int sourceUserId, const std::vector<int>& targetUserIds);
