#pragma once

class GridControl;

/// Puts the current record on the clipboard as elements, a line for each field; pasted into a table
/// they make a record. What the user has no right to see stays out.
void CopyRecordToClipboard(const GridControl& grid);
