#pragma once

#include "grid/gridwindow.h"

/// Returns the windows "TableProp" and "Triggers".
QList<GridWindow> TableDesignWindows();
