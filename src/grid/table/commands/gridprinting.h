#pragma once

class MyGrid;

// These print the marked rows or, when none are marked, all rows that are shown.

/// Asks for a printer and prints.
void PrintGrid(MyGrid& grid);
/// Shows the pages in a modal window.
void PreviewGrid(MyGrid& grid);
