#pragma once

#include "db/cdb.h"

/// Returns whether the column shows a password, or a field that is marked as confidential under the
/// column's own name or under its stored one. Call it inside a transaction, where the settings
/// can't be locked.
///
/// `settings` are those of the table and its view, if they have been read already. Only a field of
/// another table then needs a look into the database.
bool IsConfidentialField(const QString& table, const QString& field,
                         const SettingsList* settings = nullptr);
