#pragma once

#include <QString>

/// Brings all open grids in line with the stored properties of a table: those that show the table
/// or its view, and those that may show it as a sub-table. Their pending rows must have been saved.
void ShowTableProperties(const QString& table);
