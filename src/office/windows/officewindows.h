#pragma once

#include "grid/gridwindow.h"

/// Returns the dialogs that export a table to Word, Excel or HTML and make documents from
/// templates.
QList<GridWindow> OfficeWindows();

// Commands of menus and toolbars.

/// Makes the document of the grid's current record and opens it. The template's name is the
/// parameter up to its first comma. Does nothing without a grid.
void DocumentByTemplate(const QString& parameter, MyGrid* grid);
/// Offers to make the folder when it is missing.
void OpenTemplatesFolder();
