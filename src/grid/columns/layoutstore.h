#pragma once

#include "db/settings/columnlists.h"

#include <QString>

class GridControl;

// Loads and saves a user's layout of a grid: the widths, order, visibility and merging of the
// columns, and the row height. Each is one setting, in the database or, for the lists of dialogs,
// on this machine.
//
// An unchanged layout is not saved. So a user who changes nothing keeps following the
// administrator's layout, and a second window does not overwrite the changes made in the first.

/// Returns a name such as "12.tblMain.GridColWidth", or an empty text for a grid whose layout is
/// not stored. A `userId` of 0 means the signed-in user.
QString GetGridSettingName(const GridControl& grid, const QString& key, int userId = 0);

/// Says where a layout is stored.
struct LayoutPlace {
    /// The name of the setting. Empty means `GetGridSettingName`.
    QString name = {};
    /// The layout to use when none is stored. If `name` is empty, loading applies it without
    /// reading a setting.
    QString defaultText = {};
    /// Stores the layout on this machine instead of in the database.
    bool registry = false;
};

// These return false only when a layout had to be saved and the write failed.

bool SaveGridColWidths(GridControl& grid, const LayoutPlace& place = {});
bool SaveGridColOrder(GridControl& grid);
bool SaveGridColVisible(GridControl& grid, const LayoutPlace& place = {});
/// The default height needs no setting.
bool SaveGridRowHeight(GridControl& grid, const LayoutPlace& place = {});

/// Returns false when there are no widths to apply.
bool LoadGridColWidths(GridControl& grid, const LayoutPlace& place = {});
void LoadGridColOrder(GridControl& grid, const LayoutPlace& place = {});
/// Also applies the user's field permissions.
/// Call this after the program itself has hidden columns, so that saving does not take that for a
/// change by the user.
void MarkGridColVisibleUnchanged(GridControl& grid);
void LoadGridColVisible(GridControl& grid, const LayoutPlace& place = {});
void LoadGridColMerge(GridControl& grid, const LayoutPlace& place = {});
/// Applies the user's stored choice of columns in which equal neighbouring cells are merged while
/// the column is sorted.
void ApplyColumnMerge(GridControl& grid, const QString& table);
/// Returns the row height that the grid has afterwards.
int LoadGridRowHeight(GridControl& grid, const LayoutPlace& place = {});

/// Leaves out the merging.
GridLayout GetGridLayout(const GridControl& grid);
/// Applies the layout within the user's field permissions, and saves all of it but the merging.
/// Returns false when that write failed.
bool ApplyGridLayout(GridControl& grid, const GridLayout& layout);
