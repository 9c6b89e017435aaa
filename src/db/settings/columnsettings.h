#pragma once

#include "db/settings/columnlists.h"
#include "db/settings/visibilityrule.h"

#include <optional>
#include <vector>

/// How one column is shown to one user.
struct ColumnSetting {
    QString field;
    /// Shared by all users. An empty one is not stored.
    QString caption = {};
    int width = 0;  ///< In twips.
    bool visible = true;
    /// Equal neighbouring cells are merged while the grid is sorted by the column.
    bool merge = false;
    std::optional<qint64> backColour = {};
    std::optional<qint64> foreColour = {};

    bool operator==(const ColumnSetting&) const = default;
};
using ColumnSettingList = std::vector<ColumnSetting>;

/// Returns the columns, in the order given, in the stored formats.
GridLayout LayoutOf(const ColumnSettingList& columns);

/// What a user may do with a table's columns, and his panel beside them.
struct ColumnOptions {
    bool showFieldsInContextMenu = false;
    bool allowColSizing = false;
    bool allowSort = false;
    bool allowColMove = false;
    bool rightPanelVisible = false;
    QStringList rightPanelFields = {};
};

/// All that is set for the columns of one grid and one user.
struct ColumnSettings {
    ColumnSettingList columns;  ///< From left to right.
    ColumnOptions options;
    /// Shared by all users.
    VisibilityRules rules;
};

/// The grid whose columns are meant.
struct ColumnsPlace {
    QString table;
    /// What stands between the user's key and "GridColWidth" in the name of a setting: the table,
    /// or for a sub-table a text such as "qdfMain.tblExams".
    QString layoutName;
    /// The link table of a many-to-many sub-table, which has the captions of its own columns.
    QString linkTable = {};
    /// The columns in the order of the query, with the width and visibility that hold
    /// where nothing is stored.
    ColumnSettingList columns = {};
};

/// Returns the user's settings. He has the administrator's layout where he has none of his own.
ColumnSettings LoadColumnSettings(const ColumnsPlace& place, int userId);

// These write in one transaction. They throw on failure, and for all but administrators.

/// Captions, rules and the right panel's fields are written only where they differ from `before`.
/// A new caption is stored through `ChangeStructure`, and settings that name the old one follow.
void StoreColumnSettings(const ColumnsPlace& place, int userId, const ColumnSettings& settings,
                         const ColumnSettings& before);
/// Copies all that the source has set for the table, and for a sub-table also its layout there. The
/// targets lose their own order, widths, visibility and back colours, and keep whatever else the
/// source has not set.
void CopyColumnSettings(const ColumnsPlace& place, int sourceUserId,
                        const std::vector<int>& targetUserIds);
