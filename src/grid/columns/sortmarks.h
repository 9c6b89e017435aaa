#pragma once

#include "db/queries/sort.h"

class GridControl;

/// Marks the headings of the sorted columns and clears the marks of all others.
void ShowSort(GridControl& grid, const Sort& sort);
