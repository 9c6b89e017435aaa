#pragma once

#include <QString>

class MainTabs;
class MyGrid;
class RecordView;

// The main tabs: one table each, in the order of the signed-in user's `VisibleTabs`. A table is
// read when its tab is first shown.

void AddTab(MainTabs& tabs, const QString& table);
/// Adds and removes tabs to match the user's setting. Tabs that stay are not reloaded.
void RefreshTabs();
/// Returns whether the signed-in user has a tab for the table, even a hidden one.
bool IsTabVisible(const QString& table);
/// Closes everything that shows the table or its view. Its tab and all tabs after it are removed;
/// `RefreshTabs` brings them back.
void CloseTable(const QString& table);
/// Brings the table on the current tab up to date.
void ShowTab();
/// Selects the next visible tab, wrapping round after the last.
void SelectNextMainTab();

/// Returns null when there is no such tab.
MyGrid* GetTabGrid(int tab);
/// Returns the grid of the table window opened last, else that of the current tab.
MyGrid* GetCurrentGrid();

/// Saves the rows being edited on the tabs and in table windows. Returns false when a row was
/// refused; that row and the reason have then been shown.
bool CommitAllGrids();

// Code that changes the structure closes all grids first, including those of table windows, and
// reopens them afterwards.

void CloseAllGrids();
/// Closes the grids that show the table itself, through a view, or as a sub-table.
void CloseGridsShowingTable(const QString& table);
/// Reopens the visible grids. The others reopen when they are next shown.
void ReopenAllGrids();
/// Closes all table windows, as is needed before the database is replaced.
void UnloadTableWindows();

/// Returns the grid that shows the table, or null. It searches the active window, then the tabs,
/// then the sub-tables.
RecordView* GetGridByDbTable(const QString& table);
/// Returns the main grid if it shows the field, else the first sub-table that does.
RecordView* GetGridByField(const MyGrid& grid, const QString& fieldOrCaption);
