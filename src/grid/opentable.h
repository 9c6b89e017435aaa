#pragma once

#include "db/queries/viewquery.h"
#include "db/settings/tablesettings.h"
#include "db/tables/tableidentity.h"

/// The state of a grid's table that its panes share. It lives as long as the grid, so panes may
/// keep a reference. Only `MyGrid` changes it, and then tells the panes to update.
struct OpenTable {
    TableIdentity identity{.name = QStringLiteral("qdfMain")};
    /// Read once when the table opens, and empty while it is closed.
    TableSettings settings;
    /// The table's own query as it was last run. A typed query does not replace it.
    ViewQuery query;
    QString caption;
    /// True when the grid is a pick list.
    bool chooseMode = false;

    /// Returns true once the table is opened, even if its rows could not be read.
    bool IsOpen() const { return !settings.Table().isEmpty(); }
};
