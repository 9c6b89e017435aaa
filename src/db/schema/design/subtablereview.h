#pragma once

#include "db/schema/design/finding.h"
#include "db/settings/subtabledefinition.h"

#include <optional>

/// Returns why the sub-table could show no records below those of the table, and what to do about
/// it. Returns nothing when the two are linked well. Throws when the database can't be read.
std::optional<DesignFinding> ReviewSubTable(const QString& table, const SubTableDefinition& sub);
