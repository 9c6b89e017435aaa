#pragma once

#include "data/replica/member/layout.h"

#include <optional>

// The program's own tables that an exchange treats differently from all others.

namespace Replica {

/// Returns whether the table contains the settings. They are identified by their names, so that a
/// setting which two files have added counts as one row.
bool IsSettingsTable(const MemberTable& table);
bool IsSettingName(const MemberTable& table, const MemberField& field);
/// Returns no value for a setting that belongs to one file and never travels.
std::optional<qint64> SettingIdentity(const QString& name);
void DeleteLocalSettings(Database& file, const Layout& layout);

/// Returns whether a row has the same key in every member. Otherwise nothing refers to the key, and
/// each file gives its own.
bool KeyTravels(const MemberTable& table);

/// Returns whether a partial replica holds all rows of the table. Without its accounts it would add
/// an administrator with the initial password, who would then travel to the master.
bool GoesWhole(const MemberTable& table);

bool IsPassword(const MemberTable& table, const MemberField& field);
/// Returns whether the field is written without a mark, so that it differs between members anyway.
bool IsSignInTime(const MemberTable& table, const MemberField& field);

}  // namespace Replica
