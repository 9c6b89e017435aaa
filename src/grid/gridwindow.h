#pragma once

#include <QList>
#include <QString>

#include <functional>

class GridControl;
class MyGrid;

/// The place in a table for which a window is opened.
struct GridWindowCall {
    MyGrid& owner;
    /// The main grid of `owner`, or one of its sub-tables.
    GridControl& grid;
    /// The field of the clicked or current column; empty when there is none.
    QString field = {};
    /// The link table of a many-to-many sub-table, when the field is in it or is to be added to it.
    QString linkTable = {};
    /// The list that the window starts with: "grdTotals", "grdSubTables", "lstRightPanelFields".
    QString page = {};

    /// Returns the call for the current column of `grid`.
    static GridWindowCall AtCurrentColumn(MyGrid& owner, GridControl& grid);
};

/// A window of a higher library that grids open, such as the record form or the find dialog. Each
/// library exports its rows, and `BuiltInGridWindows` in `app` joins them.
struct GridWindow {
    /// The key of the toolbar button or menu item that opens it: "Edit", "Find", "TableProp".
    QString key;
    std::function<void(const GridWindowCall& call)> open;
};

/// Replaces the table of windows. The program calls it when it starts.
void InstallGridWindows(const QList<GridWindow>& windows);

/// Returns whether the window is installed. Buttons and menu items without one are left out.
bool HasGridWindow(const QString& key);
/// Does nothing when the window is not installed.
void OpenGridWindow(const QString& key, const GridWindowCall& call);
