#pragma once

#include "formats/workbook/cellreference.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <pugixml.hpp>
#include <variant>
#include <vector>

/// The rows and cells of a sheet as small values, since a tree of XML would take five times the
/// memory. Only rows and cells that hold something or have a look exist.
class SheetCells {
public:
    struct Cell {
        int column;
        int style;
        /// A cell that still is as the file had it keeps its element.
        std::variant<std::monostate, double, QString, pugi::xml_node> content = {};
    };
    struct Row {
        int number;
        /// The style of cells that don't exist yet. With 0, the column's style counts.
        int style = 0;
        double height = 0;  ///< In points; 0 when the reader of the file is to work it out.
        bool hasFixedHeight = false;
        /// The height is to be raised to what the wrapped texts need.
        bool mayGrow = false;
        pugi::xml_node source = {};
        std::vector<Cell> cells = {};

        /// Returns the cell, which is made with `newStyle` when it is missing.
        Cell& CellAt(int column, int newStyle);
    };

    /// Moves the rows out of the `sheetData` element.
    explicit SheetCells(pugi::xml_node sheetData);

    /// Sorted by their numbers.
    const std::vector<Row>& Rows() const { return m_rows; }
    std::vector<Row>& Rows() { return m_rows; }
    const Row* FindRow(int number) const;
    const Cell* FindCell(CellAddress address) const;
    /// Makes the row when it is missing.
    Row& RowAt(int number);

    /// New rows look like the one above them.
    void Shift(RowShift shift);
    /// Returns the tree that holds the elements of the cells from the file, and so their formulas.
    pugi::xml_node Sources() const { return m_sources; }
    CellRange UsedRange() const;

    /// Appends the `row` elements. `prefix` is that of the sheet's namespace, with its colon.
    void WriteTo(QByteArray& xml, const std::string& prefix) const;

private:
    pugi::xml_document m_sources;
    std::vector<Row> m_rows;
};

/// Returns the text of a shared or inline string, with its runs joined.
QString ReadCellString(pugi::xml_node string);
