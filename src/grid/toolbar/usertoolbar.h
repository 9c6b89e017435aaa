#pragma once

#include "grid/toolbar/gridtoolbar.h"

#include <QStringList>

#include <vector>

/// The toolbar that is stored for one user and one table.
struct UserToolbar {
    /// Empty when none is stored.
    ToolbarText buttons;
    /// See `SaveToolbarString`.
    int captions = 0;
};

/// Returns the user's toolbar for the table or, without one, for its pair.
UserToolbar GetUserToolbar(int userId, const QString& table);

// Each of these works in one transaction. They throw on failure, and for all but administrators,
// since a stored toolbar gives an ordinary user buttons that the role would take away.

void StoreUserToolbar(int userId, const QStringList& tables, const UserToolbar& toolbar);
/// Gives the targets the source's buttons and this choice of captions. When the source has no
/// stored toolbar, they lose theirs.
void CopyUserToolbar(int sourceUserId, const std::vector<int>& targetUserIds, const QString& table,
                     int captions);
/// Deletes the toolbars of all users for the table and its pair. Their choices of captions stay.
void DeleteStoredToolbars(const QString& table);
