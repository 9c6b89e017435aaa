#pragma once

#include "grid/gridwindow.h"

#include <QString>

/// Gives other users everything that one user arranged for himself. Who is who the user chooses;
/// the name given here is proposed, without one the signed-in user.
void CopyAllSettingsToOtherUser(const QString& sourceUser);
/// Returns the window "CopyUserSettings", which does that for the current row of the users' table.
GridWindow CopyUserSettingsWindow();
