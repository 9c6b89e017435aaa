#pragma once

#include "formats/workbook/cellstyle.h"
#include "formats/workbook/cellvalue.h"
#include "formats/workbook/sheetcells.h"
#include "formats/workbook/sheetcolumns.h"
#include "formats/workbook/sheetdrawing.h"

#include <functional>

class Workbook;

/// A sheet that is being written. Rows and columns count from 1, heights and widths are in points.
/// A cell beyond the last row or column of a sheet is refused with a FileError.
class Worksheet {
public:
    Worksheet(Workbook& book, const QString& name, const QString& part);

    const QString& Name() const { return m_name; }
    /// Throws when a sheet has no such cell.
    static void CheckFits(CellAddress cell);

    /// Returns a number in its plain form, and an empty text for a formula.
    QString Text(CellAddress cell) const;
    std::optional<double> Number(CellAddress cell) const;
    /// Returns the cells that hold a value or a formula, from left to right.
    std::vector<CellAddress> FilledCells(int row) const;
    /// A format that the cell already has wins over that of the value.
    void SetValue(CellAddress cell, const CellValue& value);

    // Of two changes to the same property, the later one wins.
    void SetStyle(CellAddress cell, const CellStyle& style);
    void SetStyle(const CellRange& range, const CellStyle& style);
    void SetRowStyle(int row, const CellStyle& style);
    void SetColumnStyle(int column, const CellStyle& style);
    void DrawFrame(const CellRange& range);
    /// Splits the merged cells that reach into the range.
    void Unmerge(const CellRange& range);

    double RowHeight(int row) const;
    void SetRowHeight(int row, double height);
    /// Wraps the cell if its text would make the column wider than people can read at a glance.
    void WrapLongText(CellAddress cell);
    /// Has the row made higher, when the sheet is saved, if its wrapped texts would be cut off.
    void LetRowGrow(int row);
    double ColumnWidth(int column) const;
    /// Fits the width to the values from `firstRow` down. An empty column keeps its width.
    void FitColumn(int column, int firstRow = 1);
    /// Widens columns in which a number or date of the range would show as "###". As when typing in
    /// Excel, a width that was set on purpose stays.
    void WidenForNumbers(const CellRange& range);
    void SetLandscape(bool landscape);
    /// Replaces the texts that are printed above and below each page by what `edit` returns. They
    /// hold codes such as "&P", so an "&" of its own is written twice.
    void EditHeadersAndFooters(const std::function<QString(const QString&)>& edit);
    void AddPicture(CellAddress cell, const EmbeddedPicture& picture);

    /// Inserts rows before `row` that look like the one above them. What lies below moves, and
    /// references in the whole workbook follow, so call it once for a block.
    void InsertRows(int row, int count);
    void DeleteRows(int row, int count);

private:
    friend class Workbook;
    using Cell = SheetCells::Cell;

    pugi::xml_node Root() const { return m_document.document_element(); }
    pugi::xml_node Load();
    Cell& CellAt(CellAddress address);
    QString TextOf(const Cell& cell) const;
    void SetText(Cell& cell, QString text);
    void SetNumber(Cell& cell, double number, const QVariant& shown, const QString& format);
    std::vector<CellRange> MergedRanges() const;
    double WrappedHeight(const Cell& cell) const;
    void GrowRows();
    void NameTableColumns();
    /// Stores the sheet in the workbook's package.
    void Store();

    Workbook& m_book;
    QString m_name;
    QString m_part;
    pugi::xml_document m_document;  ///< Everything but the cells.
    SheetCells m_cells;
    SheetColumns m_columns;
    std::optional<SheetDrawing> m_drawing;
};
