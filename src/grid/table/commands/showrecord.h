#pragma once

#include <QString>

class MyGrid;

// These name a record by its "ID". They show a notice when a filter hides it where they go.

/// Returns whether the grid is open and the record is among its rows. The grid does not move.
bool ShowsRecord(const MyGrid& grid, qint64 id);
/// Selects the main tab that holds the grid, and goes to the record.
void ShowRecordOnTab(MyGrid& grid, qint64 id);
/// Goes to the record on the main tab of its table, or in a new window when there is no such tab.
void ShowRecordInMainWindow(const QString& table, qint64 id);
