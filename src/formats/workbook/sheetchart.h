#pragma once

#include "formats/workbook/cellreference.h"

#include <QString>

#include <vector>

class Worksheet;

/// A chart of cells, which gets a sheet of its own.
struct SheetChart {
    enum class Kind { Bars, Columns, Lines, Areas, Columns3D, Lines3D, Areas3D };
    struct Series {
        QString name;
        CellRange values;  ///< In one column.
    };

    Kind kind = Kind::Columns;
    std::vector<Series> series = {};
    CellRange categories = {};  ///< In one column.
    QString title = {};
    bool largeTitle = false;
    bool legend = true;
};

/// Returns the chart's part, with the values that the cells of `data` now have.
QByteArray ChartPart(const SheetChart& chart, const Worksheet& data);
