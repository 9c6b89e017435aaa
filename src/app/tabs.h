#pragma once

#include <QString>

class ListBox;
class MainTabs;
class MyGrid;
class RecordView;

// The main tabs: one table each, in the order of the signed-in user's `VisibleTabs`. A table is
// read when its tab is looked at for the first time.

void AddTab(MainTabs& tabs, const QString& table);
/// Brings the tabs to what the user's setting says now. Those that stay keep their tables as they
/// are.
void RefreshTabs();
/// The number of a tab, be it hidden: by its caption, letter case counts least, else by its table.
/// -1 when there is none.
int FindTab(const QString& captionOrTable);
/// The signed-in user has a tab for the table, be it hidden.
bool IsTabVisible(const QString& table);
/// Stores the ticked captions as a user's tabs; 0 is the signed-in one. His tabs show or hide at
/// once; for one that is still to be made the program offers to end. False when nothing was stored.
bool SaveVisibleTabs(const ListBox& captions, int userId = 0);
/// Whatever shows the table or its view lets go of it. Its tab goes, and with it those behind:
/// `RefreshTabs` brings them back.
void CloseTable(const QString& table);
/// Brings the table on the current tab up to date.
void ShowTab();
/// The next shown tab, after the last one the first.
void SelectNextMainTab();

/// Nothing when there is no such tab.
MyGrid* GetTabGrid(int tab);
/// In the table window opened last, else on the current tab.
MyGrid* GetCurrentGrid();

/// Writes what is typed on the tabs and in table windows. False: a row was refused. It is in front,
/// and the user was told why.
bool CommitAllGrids();

// Whatever changes tables closes the grids before, those of table windows too, and reopens them.

void CloseAllGrids();
/// Those that show the table, a view that names it, or it as a sub-table.
void CloseGridsShowingTable(const QString& table);
/// Tables that nobody looks at stay closed until someone does.
void ReopenAllGrids();
/// Their tables are going to be others.
void UnloadTableWindows();

/// What shows the table: where the user works first, then on all tabs, sub-tables last.
RecordView* GetGridByDbTable(const QString& table);
/// The main grid when it shows the field, by name or caption, else the first sub-table that does.
RecordView* GetGridByField(const MyGrid& grid, const QString& fieldOrCaption);
