#pragma once

#include <QString>

class GridControl;

// How a user has left the columns of a grid: their widths, order and visibility, which of them
// merge, and the height of the rows. Each value is one setting, in the database or, for the lists
// of dialogs, on this machine.
//
// A layout that is as it was loaded is not stored: who changes nothing goes on seeing the
// administrator's, and a second window on the same table leaves the first one's changes alone.

/// "12.tblMain.GridColWidth"; a user of 0 is the signed-in one. Empty when the grid keeps nothing.
QString GetGridSettingName(const GridControl& grid, const QString& key, int userId = 0);

struct LayoutPlace {
    /// Empty: `GetGridSettingName`.
    QString name = {};
    /// The layout when none is stored. Loaded without a name, it is applied as it is.
    QString defaultText = {};
    /// On this machine.
    bool registry = false;
};

// False when it could not be written. What there is no need to store is no failure.

bool SaveGridColWidths(GridControl& grid, const LayoutPlace& place = {});
bool SaveGridColOrder(GridControl& grid);
bool SaveGridColVisible(GridControl& grid, const LayoutPlace& place = {});
/// `defaultText`: the height that the grid is loaded with when none is stored, if it isn't 225.
bool SaveGridRowHeight(GridControl& grid, const LayoutPlace& place = {});

/// False when there was no layout.
bool LoadGridColWidths(GridControl& grid, const LayoutPlace& place = {});
void LoadGridColOrder(GridControl& grid, const LayoutPlace& place = {});
/// What the user may not see stays hidden.
void LoadGridColVisible(GridControl& grid, const LayoutPlace& place = {});
void LoadGridColMerge(GridControl& grid, const LayoutPlace& place = {});
/// Equal neighbours become one cell in the columns for which the user wants it, while they are
/// sorted.
void ApplyColumnMerge(GridControl& grid, const QString& table);
/// The height it has now.
int LoadGridRowHeight(GridControl& grid, const LayoutPlace& place = {}, int defaultHeight = 225);
