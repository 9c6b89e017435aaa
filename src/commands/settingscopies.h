#pragma once

#include "grid/gridwindow.h"

#include <QString>

/// Asks for a source user and target users, and copies all the source's settings to them.
/// `sourceUser` is preselected; if it is empty, the signed-in user is.
void CopyAllSettingsToOtherUser(const QString& sourceUser);
/// Returns the window "CopyUserSettings", which does that for the current row of the users' table.
GridWindow CopyUserSettingsWindow();
