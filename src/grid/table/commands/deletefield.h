#pragma once

#include "grid/gridwindow.h"

#include <QString>

/// Returns a question that names what is lost with the field: its data, links to other records,
/// columns of views, and the triggers, sub-tables and rules that need it.
QString BuildFieldDeleteQuestion(const QString& table, const QString& field);

/// Asks for confirmation, deletes a field of the grid's table or of one of its sub-tables, and
/// tells the result.
void DeleteFieldCommand(MyGrid& grid, const QString& table, const QString& field);

/// Returns the command as the row "FieldDelete" for toolbars and menus.
GridWindow DeleteFieldWindow();
