#pragma once

#include "grid/gridwindow.h"

/// Returns the dialog that exports a table to CSV, and the chart window.
QList<GridWindow> ExportWindows();

/// Returns the row of a window that works on a whole table. What `open` throws is reported under
/// the name of the form.
GridWindow ExportWindow(const QString& key, const QString& form, std::function<void(MyGrid&)> open);
