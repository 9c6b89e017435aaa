#pragma once

#include <QString>

#include <vector>

/// Copies a user's own settings to other users in one transaction; what only they have stays.
/// `nameStart` limits the copy to settings whose name begins so after the user's key: "qdfMain."
/// takes those of one table. Throws on failure, and for all but administrators, since the rights of
/// a user are among his settings.
void CopyUserSettings(int sourceUserId, const std::vector<int>& targetUserIds,
                      const QString& nameStart = {});

/// Copies one setting in the same way, but targets lose theirs when the source has none. `name`
/// follows the user's key: "StatusBarPanels".
void ReplaceUserSetting(int sourceUserId, const std::vector<int>& targetUserIds,
                        const QString& name);

/// Copies the settings of one table, the signed-in user's included, that the other one lacks.
/// Throws on failure, and for all but administrators.
void CopyMissingSettings(const QString& fromTable, const QString& toTable);
