#pragma once

#include <QString>

/// Returns whether the column shows a password, or a field that is marked as confidential under the
/// column's own name or under its stored one. Call it inside a transaction, where the settings
/// can't be locked.
bool IsConfidentialField(const QString& table, const QString& field);
