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
/// Null counts as an empty text. A missing number or date is neither less nor greater than any
/// other, and what differs from a value is hidden with it, but not locked.
std::optional<QString> RecordsSparedBy(const RecordPermissionRule& rule, const QString& table);
