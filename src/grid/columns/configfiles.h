#pragma once

#include <QStringList>

// Users save parts of a grid's set-up in files, and menus offer the most recent of these.

/// Puts a file first in a list of the five most recent ones, kept on this machine. `key` names the
/// table and the kind of file: "tblMain.LastTreeConfigs".
void AddRecentConfigFile(const QString& key, const QString& path);
/// Returns the files of that list that still exist.
QStringList GetRecentConfigFiles(const QString& key);
