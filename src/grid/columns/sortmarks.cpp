#include "grid/columns/sortmarks.h"

#include "grid/columns/columnlookup.h"
#include "ui/grid/gridcontrol.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

GridColumn* ColumnOf(const GridControl& grid, const QString& dataField) {
    const bool isFirst = dataField == u"1" && grid.ColumnCount() > 0;
    return isFirst ? &grid.Columns(0) : FindFieldColumn(grid, dataField);
}

}  // namespace

void ShowSort(GridControl& grid, const Sort& sort) {
    for (GridColumn* column : grid.ColumnsInOrder())
        column->SetSortImageName({});
    for (size_t i = 0; i < std::min(sort.size(), markedSortLevels); ++i) {
        if (GridColumn* column = ColumnOf(grid, sort[i].field))
            column->SetSortImageName((sort[i].descending ? u"imgSignDESC"_s : u"imgSign"_s) +
                                     (sort.size() > 1 ? QString::number(i + 1) : QString()));
    }
}
