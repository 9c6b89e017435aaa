#pragma once

class GridColumn;

/// Returns the width, in twips, at which a heading shows its whole caption on one line.
int CaptionWidth(const GridColumn& column);
