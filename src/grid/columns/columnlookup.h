#pragma once

#include <QString>

class GridColumn;
class GridControl;

/// By its field alone: `GridControl::FindColumn` also finds another one whose caption is the name
/// of a field that is gone.
GridColumn* FindFieldColumn(const GridControl& grid, const QString& dataField);

// Columns as the user sees them: from left to right, hidden ones left out.

/// The first of all when every column is hidden.
GridColumn& GetFirstVisibleColumn(const GridControl& grid);
/// One that shows texts as they are, without a format or a list: what a quick search looks through.
/// The first of all when there is none.
GridColumn& GetFirstPlainColumn(const GridControl& grid);

/// The user can type into it; a tick is not typed.
bool IsColumnEditable(const GridColumn& column);
/// Where a new row begins. Where all columns are locked, the first one that would else be typed
/// into; -1 when there is none.
int GetFirstEditableColumnIndex(const GridControl& grid);

/// Twips.
int GetVisibleColumnsWidth(const GridControl& grid);

struct ColumnsText {
    /// "DataField" or "Caption".
    QString property;
    QString delim;
    /// As on screen, not in the order of the fields.
    bool byOrder = false;
    /// A yes/no property: "Visible" adds "|1" or "|0".
    QString addProperty = {};
    bool onlyVisible = false;
};
QString GetColumnListText(const GridControl& grid, const ColumnsText& wanted);
