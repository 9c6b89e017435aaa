#pragma once

#include "formats/package/package.h"
#include "formats/workbook/cellreference.h"

/// The layer of a sheet that holds its pictures and charts.
class SheetDrawing {
public:
    /// Adds a drawing to the sheet when it has none. `sheet` is the root element of `sheetPart`.
    SheetDrawing(Package& package, const QString& sheetPart, pugi::xml_node sheet);

    /// The picture keeps its own size, with its upper left corner at that of the cell.
    void AddPicture(CellAddress cell, const EmbeddedPicture& picture);
    /// The chart fills the page of a chart sheet.
    void AddChart(const QString& chartPart);

private:
    void AddAnchor(const QString& element, const QString& content);

    Package& m_package;
    QString m_part;
    int m_lastId = 0;
};
