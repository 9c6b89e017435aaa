#pragma once

class GridControl;

/// Copies the current record to the clipboard, one element per field, in the form that pasting
/// reads. Fields hidden from the user are left out.
void CopyRecordToClipboard(const GridControl& grid);
