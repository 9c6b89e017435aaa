#pragma once

class MyGrid;

// The rows as they are shown, or only those marked with the record selectors.

/// Asks for the printer.
void PrintGrid(MyGrid& grid);
/// Comes back when the window with the pages is closed.
void PreviewGrid(MyGrid& grid);
