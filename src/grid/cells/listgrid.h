#pragma once

#include <QString>

class GridControl;

/// The look of a plain list: whole rows are chosen, and the user may size the columns. Captions are
/// divided by "|" in the order of the fields; without any the columns keep theirs.
void SetupListGrid(GridControl& grid, const QString& captions = {});
