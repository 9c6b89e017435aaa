#pragma once

#include "db/queries/viewquery.h"
#include "db/settings/tablesettings.h"
#include "db/tables/tableidentity.h"

/// The state of a table on screen that its panes and sub-tables share. It lives as long as the
/// grid, so they may keep a reference. Only the `TableGrid` changes it, and then tells them.
struct OpenTable {
    TableIdentity identity{.name = QStringLiteral("qdfMain")};
    /// Read once when the table opens, and empty while it is closed.
    TableSettings settings;
    /// The order of the rows, as the headings show it.
    Sort sort;
    /// The own query of a main table as it was last run. A typed query does not replace it.
    ViewQuery query;
    QString caption;
    /// True when the grid is a pick list.
    bool chooseMode = false;

    /// Returns true once the table is opened, even if its rows could not be read.
    bool IsOpen() const { return !settings.Table().isEmpty(); }
};
