#pragma once

#include "grid/gridwindow.h"

/// Joins the windows that the libraries above `grid` offer to grids.
QList<GridWindow> BuiltInGridWindows();
