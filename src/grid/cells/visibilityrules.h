#pragma once

#include "db/settings/visibilityrule.h"

#include <QStringList>

#include <optional>

class GridColumn;
class GridControl;
class Recordset;
class TableSettings;

/// Returns the table's rules without those that test a field hidden from the user, or the columns
/// would tell him what it holds.
VisibilityRules GetVisibilityRules(const TableSettings& settings);

/// Returns the fields of the last rule that the current record meets. Returns no value when it
/// meets none, and the user's own layout applies.
std::optional<QStringList> GetShownFields(const VisibilityRules& rules, Recordset& rows);

/// Shows and hides columns for the current record, and returns whether any changed. The user's
/// layout is kept (see `IsShownByUser`).
bool ApplyConditionalVisibility(GridControl& grid, const VisibilityRules& rules);
/// Shows or hides a column as the user's own choice, whatever a rule has done to it before.
void SetColumnVisibleByUser(GridColumn& column, bool visible);
