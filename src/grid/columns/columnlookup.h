#pragma once

#include <QString>

class GridColumn;
class GridControl;

/// Returns the column of a field, or null. Unlike `GridControl::FindColumn`, it never matches a
/// caption.
GridColumn* FindFieldColumn(const GridControl& grid, const QString& dataField);

// These go through the visible columns from left to right.

/// Returns column 0 when all columns are hidden.
GridColumn& GetFirstVisibleColumn(const GridControl& grid);
/// Returns the first column without a format or a value list, which the quick search uses. Returns
/// column 0 when there is none.
GridColumn& GetFirstPlainColumn(const GridControl& grid);

/// Returns whether the user can type into the column. A check box does not count.
bool IsColumnEditable(const GridColumn& column);
/// Returns the column in which typing a new row starts, or -1. When all columns are locked, the
/// locks are ignored.
int GetFirstEditableColumnIndex(const GridControl& grid);

/// Returns the sum of their widths in twips.
int GetVisibleColumnsWidth(const GridControl& grid);

/// Says how `GetColumnListText` lists the columns.
struct ColumnsText {
    /// The property to list: "DataField" or "Caption".
    QString property;
    QString delim;
    /// Lists the columns in their order on screen instead of the order of the fields.
    bool byOrder = false;
    /// A Boolean property, such as "Visible", that is appended to each item as "|1" or "|0".
    QString addProperty = {};
    bool onlyVisible = false;
};
QString GetColumnListText(const GridControl& grid, const ColumnsText& wanted);
