#pragma once

#include "formats/workbook/worksheet.h"
#include "office/templates/placeholders.h"

/// Where and how rows are written into a sheet.
struct SheetBlock {
    CellAddress start;
    bool headers = false;
    bool footers = false;
    bool title = false;
    /// When not 0, each field goes under the cell of this row that bears its caption.
    int alignToRow = 0;
    /// Every cell gets a border. Otherwise the block is small and grey, with one frame around it.
    bool framed = false;
    bool autoFit = false;
    bool colorTotals = false;
    /// Makes room for the block, and takes away one empty row below it.
    bool insertRows = false;
};

struct FilledBlock {
    int rows = 0;  ///< Without the title.
    /// By how many rows everything that was below the block's first row has moved down.
    int shift = 0;
};

/// Writes the rows as one block. Without rows it writes nothing, not even the title.
FilledBlock FillExcelSheet(Worksheet& sheet, const PlaceholderRows& rows, const SheetBlock& block);

/// Returns the column whose cell in that row holds the text in any letter case, or -1. The search
/// gives up at the third empty cell.
int FindExcelCaptionColumn(const Worksheet& sheet, const QString& text, int row = 1);
bool IsExcelRowEmpty(const Worksheet& sheet, int row);

/// Throws when there are more rows than a sheet has, before any work is spent on them.
void CheckRowCount(const RowSource& rows);
CellFormat CellFormatOf(const SourceColumn& column);
CellStyle::Horizontal HorizontalOf(const SourceColumn& column);
/// Puts a picture at the cell and makes the row as high, up to 240 points. Returns false when the
/// bytes are no picture.
bool PlacePicture(Worksheet& sheet, CellAddress cell, const QByteArray& bytes);
