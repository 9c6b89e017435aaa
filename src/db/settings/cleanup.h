#pragma once

#include <QString>

/// Runs a DELETE on the settings and returns the number of rows deleted. Users' own settings for
/// the main table are never deleted.
int ExecuteSettingsCleanup(const QString& sql);
