#pragma once

#include "db/permissionrules.h"

#include <QString>

#include <map>
#include <vector>

// The rules of any user, as an administrator edits them. All of this throws when the database can't
// be read or written. The signed-in user's rights are asked in `rights.h`.

PermissionRules LoadPermissionRules(int userId);

/// Returns, in words for the administrator, why the rule would not do what it says, or an empty
/// text. A rule that restricts nothing may be incomplete.
QString FindRuleProblem(const FieldPermissionRule& rule);
QString FindRuleProblem(const RecordPermissionRule& rule);

// These write in one transaction, and throw for all but administrators.

/// Also throws when a cell holds a character that separates the stored cells or rules.
void StorePermissionRules(int userId, const PermissionRules& rules);
/// Stores the rules of several users, by their ids.
void StorePermissionRules(const std::map<int, PermissionRules>& rulesOfUsers);
/// Replaces the targets' rules by the source's. Where a value has the source's name as a whole
/// word, each target gets his own name.
void CopyPermissionRules(int sourceUserId, const std::vector<int>& targetUserIds);
