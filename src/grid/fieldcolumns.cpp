/*
 * Turns the raw columns of an opened grid into what the user sees. Replication columns are dropped
 * first; the others get caption, width, marks and format from the table settings, then the user's
 * stored widths, places and visibility go on top. Rights come last and can only hide. Field types
 * are read from the grid's recordset, so it must have its data source by then.
 */
#include "grid/fieldcolumns.h"

#include "db/fieldtexts.h"
#include "db/indexes.h"
#include "db/rights.h"
#include "grid/columnlayout.h"
#include "grid/tableidentity.h"
#include "grid/tablesettings.h"
#include "sql/fieldtypes.h"
#include "ui/grid/gridcontrol.h"

using namespace Qt::StringLiterals;

namespace {

int TypeOf(const GridColumn& column) {
    return column.Grid().DataSource()->Fields(column.DataField()).Type();
}

/// Until the user pulls it wider. Few columns have more room.
int WidthOf(const QString& field, int type, bool isOneOfFew) {
    // Tested before the suffix, which "ID" itself has too.
    if (field == u"ID")
        return 430;
    if (field.endsWith(u"ID"))
        return 960;
    return isOneOfFew && !IsMemoFieldType(type) ? 2080 : 1545;
}

QString FormatOf(const QString& field, int type, const TableSettings& settings) {
    // Wins over a format from the settings and over the date default.
    if (!IsCalcField(field) && settings.IsOn(field, u"Confidential"_s))
        return u"FormatText Event"_s;
    const QString format = settings.Value(field, u"Format"_s).trimmed();
    if (!format.isEmpty())
        return TranslateFormatName(format);
    return IsDateFieldType(type) ? GetFieldFormatByType(type, field) : QString();
}

void SetUpColumn(GridColumn& column, const TableSettings& settings) {
    const QString field = column.DataField();
    const int type = TypeOf(column);
    column.SetCaption(CDb::Instance().GetFieldCaption(
        settings.Table(), field,
        {.returnFieldIfNotFound = true, .tryPairTable = true, .settings = &settings.All()}));
    // Counted after the replication columns are gone: with nine columns left a plain text field
    // gets 2080, with ten 1545.
    column.SetWidth(WidthOf(field, type, column.Grid().ColumnCount() < 10));
    column.SetNotByHand(field == u"ID");
    column.SetRequired(settings.IsOn(field, u"Required"_s));
    column.SetNumberFormat(FormatOf(field, type, settings));
    if (type == Ado::Boolean)
        column.Items().SetPresentation(ValueItems::CheckBox);
}

ColumnLayout LayoutOf(const TableSettings& settings) {
    const auto read = [&](const QString& key) {
        return ColumnLayout::NumbersFromText(settings.UserValue(key));
    };
    return {.widths = read(u"GridColWidth"_s),
            .places = read(u"GridColOrder"_s),
            .shown = read(u"GridColVisible"_s)};
}

}  // namespace

void SetUpColumns(GridControl& grid, const TableIdentity& table, const TableSettings& settings) {
    // Backwards, since removing a column moves those behind it down by one index.
    for (int i = grid.ColumnCount() - 1; i >= 0; --i) {
        if (IsReplicationField(grid.Columns(i).DataField()))
            grid.RemoveColumn(i);
    }
    for (GridColumn* column : grid.ColumnsInOrder())
        SetUpColumn(*column, settings);
    for (const QString& field : GetUniqueIndexFields(table.baseTable, true)) {
        if (GridColumn* column = grid.FindColumn(field))
            column->SetUnique(true);
    }
    LayoutOf(settings).ApplyTo(grid);
    // Must follow `ApplyTo`, or a stored visibility could bring a forbidden column back.
    for (GridColumn* column : grid.ColumnsInOrder()) {
        if (GetFieldPermission(table.table, column->DataField(), table.baseTable) == u"NO")
            column->SetVisible(false);
    }
}
