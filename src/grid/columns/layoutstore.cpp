#include "grid/columns/layoutstore.h"

#include "db/cdb.h"
#include "db/schema/linkfields.h"
#include "db/settings/knownsettings.h"
#include "db/users/rights.h"
#include "grid/columns/columnlayout.h"
#include "grid/columns/columnstate.h"
#include "sql/text/clauses.h"
#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/tags.h"
#include "ui/windows/appwindow.h"
#include "util/machine/regstore.h"
#include "util/text/lists.h"
#include "util/text/numbers.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString widthKey = u"GridColWidth"_s;
const QString orderKey = u"GridColOrder"_s;
const QString visibleKey = u"GridColVisible"_s;
const QString mergeKey = u"GridColMerge"_s;
const QString heightKey = u"GridRowHeight"_s;

bool IsDropDownList(const GridControl& grid) {
    return grid.window()->windowType() == Qt::Popup;
}

/// The dialog that the grid belongs to. Tables have one layout wherever they are shown, and so do
/// the windows that list rows of a table.
QString WindowPart(const GridControl& grid) {
    for (const QWidget* parent = grid.parentWidget(); parent; parent = parent->parentWidget())
        if (KindOf(*parent) == u"MyGrid")
            return {};
    const auto* window = qobject_cast<const AppWindow*>(grid.window());
    static const QStringList shared = {u"frmMain"_s, u"frmFind"_s, u"frmDeDuplicate"_s};
    return window && !shared.contains(window->Name()) ? window->Name() : QString();
}

/// A table below another one has a layout for each table that it stands under.
QString SubTablePart(const GridTable& table) {
    const QString part =
        table.isManyToMany ? GetMiddleTableName(table.mainTable, table.name).table : table.name;
    return table.mainTable + u'.' + part;
}

QString GridPart(const GridControl& grid, const QString& key) {
    const QString table = grid.Table().name;
    const QString name = grid.objectName();
    if (IsDropDownList(grid)) {
        const std::shared_ptr<Recordset> rows = grid.DataSource();
        return AppendAllOrNothing(u"GridDropDown."_s,
                                  {rows ? GetSqlSourceTable(rows->Source()) : QString()});
    }
    if (name == u"grdSub" && key != mergeKey)
        return table.isEmpty() ? QString() : SubTablePart(grid.Table());
    if (name == u"grdMain" || name == u"grdSub" || name == u"grdResults")
        return table;
    if (name == u"grdFilters")
        return AppendAllOrNothing(table, {u".Filters"_s});
    return JoinNonEmpty({table, name}, u"."_s);
}

QString TextOf(const LayoutPlace& place, const QString& name) {
    return place.registry ? GetRegSetting(name, place.defaultText)
                          : CDb::Instance().GetDbSetting(name, {.defaultValue = place.defaultText});
}

QString SavedName(const GridControl& grid, const QString& key, const LayoutPlace& place) {
    return place.name.isEmpty() ? GetGridSettingName(grid, key) : place.name;
}

QString Load(const GridControl& grid, const QString& key, const LayoutPlace& place) {
    return TextOf(place, place.defaultText.isEmpty() ? SavedName(grid, key, place) : place.name);
}

/// The layout as it is now needs no storing until it changes. The grid's tags keep it under the
/// name of its setting.
void Remember(GridControl& grid, const QString& key, const LayoutPlace& place,
              const QString& text) {
    SetTagValue(&grid, SavedName(grid, key, place), text);
}

bool Save(GridControl& grid, const QString& key, const LayoutPlace& place, const QString& text) {
    const QString name = SavedName(grid, key, place);
    if (name.isEmpty() || GetTagValue(&grid, name) == text)
        return true;
    const bool isDefault = text == place.defaultText;
    const bool saved = place.registry
                           ? SaveRegSetting(name, isDefault ? QString() : text)
                           : CDb::Instance().UpdateDbSetting(name, text, place.defaultText);
    if (saved)
        SetTagValue(&grid, name, text);
    return saved;
}

// The columns as texts.

QString Widths(const GridControl& grid) {
    ColumnNumbers widths;
    for (int i = 0; i < grid.ColumnCount(); ++i)
        widths.Add(grid.Columns(i).DataField(), grid.Columns(i).Width());
    return widths.ToText();
}

QString Order(const GridControl& grid) {
    ColumnOrder order;
    for (const GridColumn* column : grid.ColumnsInOrder())
        order.fields += column->DataField();
    return order.ToText();
}

bool HidesAllColumns(const GridControl& grid) {
    return std::ranges::none_of(grid.ColumnsInOrder(),
                                [](const GridColumn* column) { return IsShownByUser(*column); });
}

/// What a right hides comes back with it.
QString Visibility(const GridControl& grid) {
    ColumnNumbers shown;
    for (int i = 0; i < grid.ColumnCount(); ++i) {
        const GridColumn& column = grid.Columns(i);
        shown.Add(column.DataField(), IsShownByUser(column) || IsColumnForbidden(column));
    }
    return shown.ToText();
}

/// Returns whether another column shows the records whose numbers this one holds, and lets the user
/// choose them there. A required number stays in sight, since it is asked for by its caption.
bool IsChosenByName(const GridColumn& key) {
    return !key.Required() &&
           std::ranges::any_of(key.Grid().ColumnsInOrder(), [&](const GridColumn* column) {
               return column->IsJoined() && !column->Locked() &&
                      column->Join().foreignKey == key.DataField();
           });
}

bool IsShownAtFirst(const GridControl& grid, const QString& field) {
    if (grid.objectName() == u"grdFilters")
        return !QStringList{u"ID"_s, u"Conj"_s, u"LeftBracket"_s, u"RightBracket"_s}.contains(
            field);
    return field != u"ID" || !IsDropDownList(grid);
}

}  // namespace

QString GetGridSettingName(const GridControl& grid, const QString& key, int userId) {
    const QString part = GridPart(grid, key);
    if (part.isEmpty())
        return {};
    const QString user = QString::number(userId > 0 ? userId : CDb::Instance().UserID());
    return JoinNonEmpty({user, WindowPart(grid), part, key}, u"."_s);
}

bool SaveGridColWidths(GridControl& grid, const LayoutPlace& place) {
    return !grid.HasDataColumns() || Save(grid, widthKey, place, Widths(grid));
}

bool SaveGridColOrder(GridControl& grid) {
    return IsGuest() || !grid.HasDataColumns() || Save(grid, orderKey, {}, Order(grid));
}

bool SaveGridColVisible(GridControl& grid, const LayoutPlace& place) {
    // A table without columns could not be mended by its user.
    return IsGuest() || !grid.HasDataColumns() || grid.Splits().size() > 1 ||
           HidesAllColumns(grid) || Save(grid, visibleKey, place, Visibility(grid));
}

bool SaveGridRowHeight(GridControl& grid, const LayoutPlace& place) {
    LayoutPlace withDefault = place;
    if (place.defaultText.isEmpty())
        withDefault.defaultText = DefaultOfSetting(heightKey);
    return Save(grid, heightKey, withDefault, QString::number(grid.RowHeight()));
}

bool LoadGridColWidths(GridControl& grid, const LayoutPlace& place) {
    const auto widths = ColumnNumbers::FromText(Load(grid, widthKey, place), FieldsByIndex(grid));
    for (GridColumn* column : grid.ColumnsInOrder())
        column->SetWidth(widths.Of(column->DataField()).value_or(column->Width()));
    Remember(grid, widthKey, place, Widths(grid));
    return !widths.IsEmpty();
}

void LoadGridColOrder(GridControl& grid, const LayoutPlace& place) {
    ApplyColumnOrder(grid, ColumnOrder::FromText(Load(grid, orderKey, place), FieldsByIndex(grid)));
    Remember(grid, orderKey, place, Order(grid));
}

void LoadGridColVisible(GridControl& grid, const LayoutPlace& place) {
    const auto shown = ColumnNumbers::FromText(Load(grid, visibleKey, place), FieldsByIndex(grid));
    for (GridColumn* column : grid.ColumnsInOrder()) {
        const QString field = column->DataField();
        // Of a stored layout only new fields are missing.
        const bool otherwise =
            (!shown.IsEmpty() || IsShownAtFirst(grid, field)) && !IsChosenByName(*column);
        const bool visible = shown.Of(field).value_or(otherwise) != 0;
        KeepUsersChoice(*column, {});
        if (grid.objectName() == u"grdFilters")
            SetColumnVisible(*column, visible);
        else
            SetColumnPermission(grid, field, visible);
    }
    Remember(grid, visibleKey, place, Visibility(grid));
}

void MarkGridColVisibleUnchanged(GridControl& grid) {
    Remember(grid, visibleKey, {}, Visibility(grid));
}

void LoadGridColMerge(GridControl& grid, const LayoutPlace& place) {
    const auto merged = ColumnNumbers::FromText(Load(grid, mergeKey, place), FieldsByIndex(grid));
    for (GridColumn* column : grid.ColumnsInOrder())
        column->SetMerge(merged.Of(column->DataField()).value_or(column->Merge()) != 0);
}

void ApplyColumnMerge(GridControl& grid, const QString& table) {
    // Grouped columns merge anyway.
    if (grid.Splits().size() == 1)
        LoadGridColMerge(
            grid, {.name = u"%1.%2.GridColMerge"_s.arg(CDb::Instance().UserID()).arg(table)});
}

int LoadGridRowHeight(GridControl& grid, const LayoutPlace& place) {
    const int height = TextToLong(TextOf(place, SavedName(grid, heightKey, place)));
    grid.SetRowHeight(height > 0 ? height : TextToLong(DefaultOfSetting(heightKey)));
    Remember(grid, heightKey, place, QString::number(grid.RowHeight()));
    return grid.RowHeight();
}

GridLayout GetGridLayout(const GridControl& grid) {
    return {.order = Order(grid), .visible = Visibility(grid), .widths = Widths(grid)};
}

bool ApplyGridLayout(GridControl& grid, const GridLayout& layout) {
    const GridLayout before = GetGridLayout(grid);
    const auto given = [](const QString& part, const QString& otherwise) {
        return LayoutPlace{.defaultText = part.isEmpty() ? otherwise : part};
    };
    LoadGridColOrder(grid, given(layout.order, before.order));
    LoadGridColVisible(grid, given(layout.visible, before.visible));
    // Without a column there would be no heading to open the menu on.
    if (HidesAllColumns(grid))
        LoadGridColVisible(grid, {.defaultText = before.visible});
    LoadGridColWidths(grid, given(layout.widths, before.widths));
    if (!layout.merge.isEmpty())
        LoadGridColMerge(grid, {.defaultText = layout.merge});
    // Loading has noted the layout as stored, which it is not yet.
    for (const QString& key : {orderKey, visibleKey, widthKey})
        Remember(grid, key, {}, {});
    return SaveGridColOrder(grid) && SaveGridColVisible(grid) && SaveGridColWidths(grid);
}
