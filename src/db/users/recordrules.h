#pragma once

#include "db/permissionrules.h"

#include <QString>

#include <optional>

// One record rule as an SQL condition. Hiding and locking are both decided by this text, for a
// whole table as for a single record, so they can't disagree. Callers outside this folder use
// `rights.h`.

/// Returns a condition on the rows of `table` that holds for the records which the rule leaves
/// alone. `table` is the rule's own table or another one that shows the same records. The text is
/// empty when the rule asks nothing. There is no result when the rule can't be read, or can't be
/// applied to that table.
///
/// A record whose field is Null is caught by a rule that hides, but not by one that only locks.
std::optional<QString> RecordsSparedBy(const RecordPermissionRule& rule, const QString& table);
