#pragma once

#include "grid/gridwindow.h"

/// Returns the windows that the menu of a grid's toolbar opens: "ToolbarSetting" is the editor, and
/// "AddButton" asks three questions about a new button before it opens the editor.
QList<GridWindow> ToolbarWindows();
