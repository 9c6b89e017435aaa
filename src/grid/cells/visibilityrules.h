#pragma once

#include "db/settings/visibilityrule.h"

#include <QStringList>

#include <optional>

class GridColumn;
class GridControl;
class Recordset;

/// What is to be seen of the current record: the last rule that it meets decides. Nothing when it
/// meets none, and the user's own layout holds.
std::optional<QStringList> GetShownFields(const VisibilityRules& rules, Recordset& rows);

/// Shows and hides the columns for the current record. Their tag `HiddenByConditionalVisibility`
/// tells what the user's layout has: "1" a column that a rule hides, "0" a hidden one that a rule
/// shows. True when any column changed.
bool ApplyConditionalVisibility(GridControl& grid, const VisibilityRules& rules);
/// Shows or hides a column as the user's own choice, whatever a rule has done to it before.
void SetColumnVisibleByUser(GridColumn& column, bool visible);
