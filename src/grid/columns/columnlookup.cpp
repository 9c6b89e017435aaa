/*
 * Answers questions about the columns of a grid: which one belongs to a field, which comes first
 * for searching or typing, how wide they are together, and what they are called. Most of the
 * answers start from `VisibleColumns`, which keeps the order on screen. Nothing here changes the
 * grid.
 */
#include "grid/columns/columnlookup.h"

#include "ui/grid/gridcontrol.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QList<GridColumn*> VisibleColumns(const GridControl& grid) {
    QList<GridColumn*> columns = grid.ColumnsInOrder();
    columns.removeIf([](const GridColumn* column) { return !column->Visible(); });
    return columns;
}

// Falls back to column 0, even a hidden one, so that callers get a reference without testing for
// null.
template <class Test>
GridColumn& FirstVisibleWhere(const GridControl& grid, const Test& test) {
    const QList<GridColumn*> columns = VisibleColumns(grid);
    const auto found = std::ranges::find_if(columns, test);
    return found == columns.end() ? grid.Columns(0) : **found;
}

/// Keys and calculated fields fill themselves.
bool IsTypedInto(const GridColumn& column) {
    return !column.NotByHand() && column.Items().GetPresentation() != ValueItems::CheckBox;
}

}  // namespace

GridColumn* FindFieldColumn(const GridControl& grid, const QString& dataField) {
    GridColumn* column = grid.FindColumn(dataField);
    // `FindColumn` may have matched a caption. A column captioned "Phone" over the field "Tel" is
    // therefore turned down when "Phone" is asked for.
    return column && column->DataField() == dataField ? column : nullptr;
}

GridColumn& GetFirstVisibleColumn(const GridControl& grid) {
    return FirstVisibleWhere(grid, [](const GridColumn*) { return true; });
}

GridColumn& GetFirstPlainColumn(const GridControl& grid) {
    return FirstVisibleWhere(grid, [](const GridColumn* column) {
        return column->NumberFormat().isEmpty() &&
               column->Items().GetPresentation() == ValueItems::Plain;
    });
}

bool IsColumnEditable(const GridColumn& column) {
    return column.Visible() && column.AllowFocus() && !column.Locked() && IsTypedInto(column);
}

int GetFirstEditableColumnIndex(const GridControl& grid) {
    QList<GridColumn*> columns = VisibleColumns(grid);
    columns.removeIf([](const GridColumn* column) { return !column->AllowFocus(); });
    // Columns that can't take the focus are already gone, so an unlocked one among them doesn't
    // count. If no columns are left, this is true, but the loop finds nothing and the result is
    // -1.
    const bool areLocked = std::ranges::all_of(columns, &GridColumn::Locked);
    for (const GridColumn* column : columns) {
        // With one unlocked column among three, only that one can be chosen; with all three
        // locked, the first that is typed into is.
        if (IsTypedInto(*column) && (areLocked || !column->Locked()))
            return column->ColIndex();
    }
    return -1;
}

int GetVisibleColumnsWidth(const GridControl& grid) {
    int width = 0;
    for (const GridColumn* column : VisibleColumns(grid))
        width += column->Width();
    return width;
}

QString GetColumnListText(const GridControl& grid, const ColumnsText& wanted) {
    QList<GridColumn*> columns = wanted.onlyVisible ? VisibleColumns(grid) : grid.ColumnsInOrder();
    // `ColumnsInOrder` gives the order on screen, so only the order of the fields needs a sort.
    // `onlyVisible` keeps the screen order even without `byOrder`.
    if (!wanted.byOrder && !wanted.onlyVisible)
        std::ranges::sort(columns, {}, &GridColumn::ColIndex);
    QString text;
    for (const GridColumn* column : columns) {
        if (!text.isEmpty())
            text += wanted.delim;
        // Properties are read by name through Qt, and an unknown name gives an empty text. Listing
        // "DataField" with "," and "Visible" added gives, for example, "ID|0,Phone|1".
        text += column->property(wanted.property.toLatin1()).toString();
        if (!wanted.addProperty.isEmpty())
            text += column->property(wanted.addProperty.toLatin1()).toBool() ? u"|1"_s : u"|0"_s;
    }
    return text;
}
