#pragma once

#include "grid/gridwindow.h"

#include <QString>

#include <vector>

/// Asks for a source user and target users, and copies all the source's settings to them.
/// `sourceUser` is preselected; if it is empty, the signed-in user is.
void CopyAllSettingsToOtherUser(const QString& sourceUser);
/// Offers to copy the signed-in administrator's settings to those of the users who have no toolbars
/// of their own yet.
void OfferOwnSettings(const std::vector<int>& userIds);
/// Returns the window "CopyUserSettings", which does that for the current row of the users' table.
GridWindow CopyUserSettingsWindow();
