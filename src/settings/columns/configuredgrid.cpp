/*
 * Links a settings dialog to a live grid: it records which table, layout and columns the grid has,
 * saves the layout the user made by hand, and shows stored settings in the grid again. The
 * recorded place is kept apart from the grid, so it stays usable after the grid has gone.
 * SaveLiveLayout and Refresh first ask IsShown and do nothing when the grid is closed or shows
 * something else. Both read the columns anew, so the place follows the grid as long as it is
 * there.
 */
#include "settings/columns/configuredgrid.h"

#include "db/cdb.h"
#include "grid/cells/visibilityrules.h"
#include "grid/columns/columnstate.h"
#include "grid/columns/layoutstore.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablepage.h"
#include "ui/looks/colours.h"

using namespace Qt::StringLiterals;

namespace {

// A missing number stays a missing colour and is not turned into black.
std::optional<QColor> ColourOf(std::optional<qint64> number) {
    return number ? std::optional(ToColor(*number)) : std::nullopt;
}

void ShowLooks(GridColumn& column, const ColumnSetting& setting, const ColumnOptions& options) {
    column.SetCaption(setting.caption);
    column.SetMerge(setting.merge);
    column.SetAllowSizing(options.allowColSizing);
    column.SetHeadSort(options.allowSort);
    // The style is copied, changed and set back, so its other properties survive. A setting
    // without a colour resets one that the column had before.
    GridStyle style = column.Style();
    style.backColor = ColourOf(setting.backColour);
    style.foreColor = ColourOf(setting.foreColour);
    column.SetStyle(style);
}

void ShowColumns(GridControl& grid, const ColumnSettings& settings) {
    // Order, visibility and widths are passed as default texts to the same loaders that restore a
    // saved layout.
    const GridLayout layout = LayoutOf(settings.columns);
    LoadGridColOrder(grid, {.defaultText = layout.order});
    LoadGridColVisible(grid, {.defaultText = layout.visible});
    LoadGridColWidths(grid, {.defaultText = layout.widths});
    for (const ColumnSetting& setting : settings.columns) {
        // A setting may name a field for which the grid has no column; it is skipped.
        if (GridColumn* column = FindFieldColumn(grid, setting.field))
            ShowLooks(*column, setting, settings.options);
    }
    grid.SetAllowColMove(settings.options.allowColMove);
}

}  // namespace

ConfiguredGrid::ConfiguredGrid(MyGrid& owner, GridControl& grid)
    : m_owner(&owner), m_grid(&grid), m_caption(owner.GetGridCaption(grid)) {
    const SubTablePage* page = SubTablePage::Of(grid);
    m_place = {.table = grid.Table().name,
               .layoutName = GetGridSettingName(grid, u"GridColWidth"_s).section(u'.', 1, -2),
               .linkTable = page ? page->LinkTable() : QString()};
    ReadColumns();
}

bool ConfiguredGrid::IsMainGrid() const {
    // Needs a living owner. Within the class it is called after m_owner has been checked.
    return m_grid == &m_owner->MainGrid();
}

bool ConfiguredGrid::IsShown() const {
    // The guarded pointers turn null when their objects are destroyed, so they are tested before
    // anything is read through them. The table name is compared because the same grid object may
    // have moved on to another table.
    return m_owner && m_grid && m_grid->HasDataColumns() && m_grid->Table().name == m_place.table &&
           (!IsMainGrid() || m_owner->ShowsOwnColumns());
}

void ConfiguredGrid::ReadColumns() {
    // This text ignores what a rule has hidden or shown for the current record.
    const auto shown = ColumnNumbers::FromText(GetGridLayout(*m_grid).visible);
    m_place.columns.clear();
    for (int i = 0; i < m_grid->ColumnCount(); ++i) {
        const GridColumn& column = m_grid->Columns(i);
        if (!IsColumnForbidden(column))
            m_place.columns.push_back({.field = column.DataField(),
                                       .width = column.Width(),
                                       .visible = shown.Of(column.DataField()) != 0});
    }
}

void ConfiguredGrid::SaveLiveLayout() {
    if (!IsShown())
        return;
    SaveGridColOrder(*m_grid);
    SaveGridColVisible(*m_grid);
    SaveGridColWidths(*m_grid);
    // Brings the recorded widths and visibility up to what was just saved.
    ReadColumns();
}

void ConfiguredGrid::Refresh(int panelUserId) {
    if (!IsShown())
        return;
    ReadColumns();
    // Loaded before the grid is changed, so if this throws, the grid keeps its look.
    const ColumnSettings settings = LoadColumnSettings(m_place, CDb::Instance().UserID());
    m_owner->RefreshSettings();
    ShowColumns(*m_grid, settings);
    if (IsMainGrid()) {
        m_owner->SetConditionalVisibility(VisibilityRulesToText(settings.rules));
        ApplyConditionalVisibility(*m_grid, settings.rules);
        // The columns follow the signed-in user, but the right panel follows panelUserId, hence a
        // second load when the two may differ.
        const ColumnOptions panel = LoadColumnSettings(m_place, panelUserId).options;
        m_owner->SetRightPanelFields(panel.rightPanelFields.join(u';'));
        m_owner->SetRightPanelVisible(panel.rightPanelVisible);
    }
    SetExtendRightColumn(*m_grid, false);
}
