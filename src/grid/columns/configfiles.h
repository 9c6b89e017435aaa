#pragma once

#include <QString>

// Files in which users keep the set-up of a grid to load it again. Menus offer the last ones.

/// The last five of a kind, the newest first. `key`: the table and the kind, as
/// "tblMain.LastTreeConfigs".
void AddRecentConfigFile(const QString& key, const QString& path);
