#pragma once

#include <QString>

/// Runs a DELETE of settings rows, but never for what the main table's users arranged. The number
/// of rows deleted.
int ExecuteSettingsCleanup(const QString& sql);
