#pragma once

#include "db/queries/viewquery.h"
#include "db/settings/tablesettings.h"
#include "db/tables/tableidentity.h"

/// What the panes of a grid know of its table. It stays in its place as long as the grid lives;
/// `MyGrid` alone changes it, and tells the panes when they have to look again.
struct OpenTable {
    TableIdentity identity{.name = QStringLiteral("qdfMain")};
    /// Read once when it opens; without a table while it is closed.
    TableSettings settings;
    /// What the rows on screen were read with.
    ViewQuery query;
    QString caption;
    /// The grid is there to choose a record from.
    bool chooseMode = false;

    /// Opened, whether its rows could be read or not.
    bool IsOpen() const { return !settings.Table().isEmpty(); }
};
