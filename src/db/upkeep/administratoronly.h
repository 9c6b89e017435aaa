#pragma once

#include <QString>

/// Returns whether the user may clear tables or restore a backup, and shows a box when not. Only
/// administrators may: both go past all field and record rules, and can remove the sign-in.
[[nodiscard]] bool MayReplaceData(const QString& title);
