/*
 * Decides whether a column is seen, from three sides: the user's permission, the user's own
 * choice, and a rule that overrides that choice for a while. The permission is stored as the
 * column's access and wins over the others, because `SetColumnVisible` checks it each time. The
 * choice is stored as a tag that exists only while a rule differs from it. The last functions fit
 * the columns to the width of the grid.
 */
#include "grid/columns/columnstate.h"

#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/tags.h"

using namespace Qt::StringLiterals;

namespace {

/// A tag of the column: "1" while a rule hides what the user wants, "0" while it shows what he
/// doesn't.
const QString keptChoice = u"HiddenByConditionalVisibility"_s;

ColumnAccess AccessOf(Permission permission) {
    if (permission == Permission::Hidden)
        return ColumnAccess::Hidden;
    return permission == Permission::ReadOnly ? ColumnAccess::ReadOnly : ColumnAccess::Full;
}

/// As they stand on screen.
QList<GridColumn*> ColumnsOnScreen(const GridControl& grid) {
    QList<GridColumn*> columns;
    for (const QList<GridColumn*>& split : grid.Splits())
        columns += split;
    erase_if(columns, [](const GridColumn* column) { return !column->Visible(); });
    return columns;
}

// The field's type decides where open rows can tell it. Otherwise a column without a format and a
// value list passes for text.
bool IsFreeText(const GridColumn& column) {
    const std::shared_ptr<Recordset> rows = column.Grid().DataSource();
    if (rows && rows->GetState() == Recordset::IsOpen && !column.DataField().isEmpty())
        return Ado::IsText(GetFieldTypeInRecordset(rows.get(), column.DataField()));
    return column.NumberFormat().isEmpty() && column.Items().GetPresentation() == ValueItems::Plain;
}

}  // namespace

bool IsShownByUser(const GridColumn& column) {
    // No tag means that no rule interferes, so what is on screen is the user's choice.
    const QString kept = GetTagValue(&column, keptChoice);
    return kept.isEmpty() ? column.Visible() : kept == u"1";
}

bool IsHiddenByRule(const GridColumn& column) {
    return GetTagValue(&column, keptChoice) == u"1";
}

void KeepUsersChoice(GridColumn& column, std::optional<bool> shown) {
    // Removing a choice stores an empty text, which `IsShownByUser` and `IsHiddenByRule` both read
    // as no choice.
    SetTagValue(&column, keptChoice, !shown ? QString() : *shown ? u"1"_s : u"0"_s);
}

bool IsColumnForbidden(const GridColumn& column) {
    return column.Access() == ColumnAccess::Hidden;
}

void SetColumnVisible(GridColumn& column, bool visible) {
    column.SetVisible(visible && !IsColumnForbidden(column));
}

void SetColumnPermission(GridControl& grid, const QString& field, bool visible) {
    GridColumn* column = grid.FindColumn(field);
    if (!column)
        return;
    // The access must be set before `SetColumnVisible` is called below, which reads it to refuse a
    // forbidden column.
    column->SetAccess(AccessOf(FieldPermission(grid.Table().name, field)));
    if (column->Access() == ColumnAccess::ReadOnly)
        column->SetNotByHand(true);
    SetColumnVisible(*column, visible);
}

void PrepareUnboundGrid(GridControl& grid) {
    if (grid.HasDataColumns())
        return;
    // With column 1 hidden, column 0 is left to stretch across the grid.
    grid.Columns(1).SetVisible(false);
    grid.SetExtendRightColumn(true);
}

void SetExtendRightColumn(GridControl& grid, bool showFirstColumn) {
    const QList<GridColumn*> columns = ColumnsOnScreen(grid);
    if (columns.isEmpty())
        return;
    if (showFirstColumn)
        grid.SetLeftCol(columns.first()->ColIndex());
    // This also turns stretching off when the last visible column holds something else, such as a
    // number.
    grid.SetExtendRightColumn(IsFreeText(*columns.last()));
}
