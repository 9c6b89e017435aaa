#pragma once

#include <QString>

class GridControl;
class TableSettings;
struct TableIdentity;

/// Gives the columns of an open grid their captions, marks and formats, as the settings of their
/// fields tell, and lays them out as the user has left them. What he may not see is hidden.
void SetUpColumns(GridControl& grid, const TableIdentity& table, const TableSettings& settings);
