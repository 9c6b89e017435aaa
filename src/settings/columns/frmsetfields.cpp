/*
 * Runs the dialog that edits one grid's columns, options and visibility rules for a chosen user.
 * Three panels hold the edited values, Edited gathers them into one ColumnSettings, and
 * ConfiguredGrid supplies the place under which they are loaded and stored. The overrides are the
 * steps that the base dialog calls for checking, showing, storing, copying and refreshing.
 * m_stored is the state to compare with when storing, so it is renewed whenever the panels are
 * filled by ShowSetting or their content has been stored.
 */
#include "settings/columns/frmsetfields.h"

#include "db/cdb.h"
#include "grid/columns/fieldsconfig.h"
#include "grid/dialogs/listeditor.h"
#include "grid/gridwindow.h"
#include "grid/table/mygrid.h"
#include "settings/columns/columnlistpanel.h"
#include "settings/columns/columnoptionspanel.h"
#include "settings/columns/visibilityrulespanel.h"
#include "ui/controls/listbox.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"

#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

/// Takes over what the file says of each column. The order stays as it is.
void TakeFromFile(ColumnSettingList& columns, const FieldsConfig& file) {
    const auto widths = ColumnNumbers::FromText(file.layout.widths);
    const auto shown = ColumnNumbers::FromText(file.layout.visible);
    const auto merged = ColumnNumbers::FromText(file.layout.merge);
    const auto backColours = ColumnNumbers::FromText(file.backColours);
    const auto foreColours = ColumnNumbers::FromText(file.foreColours);
    for (ColumnSetting& column : columns) {
        // A missing, zero or negative width leaves the column's own width in place.
        if (const int width = widths.Of(column.field).value_or(0); width > 0)
            column.width = width;
        // A field that the file doesn't mention keeps its present visibility, and likewise its
        // merging below.
        column.visible = shown.Of(column.field).value_or(column.visible) != 0;
        column.merge = merged.Of(column.field).value_or(column.merge) != 0;
        // Colours work differently from the numbers above. A file without any back colours changes
        // none, but once it has some, a field it leaves out loses its colour. If it colours A
        // alone, A takes that colour and B ends up with none.
        if (!backColours.IsEmpty())
            column.backColour = backColours.Of(column.field);
        if (!foreColours.IsEmpty())
            column.foreColour = foreColours.Of(column.field);
    }
}

// The main grid can show columns other than its table's own; a sub-table has to pass the first
// test alone.
bool ShowsTableColumns(const GridWindowCall& call) {
    return call.grid.HasDataColumns() &&
           (&call.grid != &call.owner.MainGrid() || call.owner.ShowsOwnColumns());
}

}  // namespace

void frmSetFields::FormOpen(const GridWindowCall& call) {
    if (!ShowsTableColumns(call)) {
        Messages::Installed().ShowMessage(
            u"Настроить поля можно, только когда на экране поля самой таблицы."_s,
            Messages::Icon::Information);
        return;
    }
    // Closing the earlier window first keeps to one dialog at a time, even when it was opened for
    // another grid.
    CloseFormByName(u"frmSetFields"_s);
    auto* window = new frmSetFields(ConfiguredGrid(call.owner, call.grid));
    if (!window->Start(window->MakeContent()))
        return;
    // Restores the widths that Unloading saved for the dialog's two lists.
    for (ListEditor* list : {&window->m_columns->List(), &window->m_rules->List()})
        LoadGridColWidths(list->Grid(), {.registry = true});
    window->SetFormMinSize(10700, 6040);
    LoadFormPosition(*window, {.defaultWidth = 13800, .defaultHeight = 9600});
    window->m_columns->List().setFocus();
    window->Open();
    // The page is looked up as the object name of a list box. A disabled one, such as the right
    // panel's fields while that panel is off, is passed over, and the focus stays on the column
    // list.
    auto* list = call.page.isEmpty() ? nullptr : window->findChild<ListBox*>(call.page);
    if (list && list->isEnabled()) {
        list->SetListIndex(0);
        SetFocusSafe(list);
    }
}

// Keeps its own copy of the grid link, as the one made in FormOpen is a temporary. The panels are
// created without a parent and get one when the layout from MakeContent is installed.
frmSetFields::frmSetFields(const ConfiguredGrid& grid)
    : UserSettingDialog(
          FindWindow(u"frmMain"_s),
          {.title = u"Копировать настройки полей"_s,
           .subject = u"настройки полей таблицы '%1'"_s.arg(grid.Caption()),
           .buttonTip = u"Копировать настройки полей от одного пользователя к другим"_s}),
      m_grid(grid),
      m_columns(new ColumnListPanel),
      m_options(new ColumnOptionsPanel(grid.IsMainGrid())),
      m_rules(new VisibilityRulesPanel(grid.Place().table)) {
    setWindowTitle(
        u"Настройка полей таблицы \"%1\" (%2)"_s.arg(grid.Caption(), grid.Place().table));
    connect(m_columns, &ColumnListPanel::LoadWanted, this, &frmSetFields::LoadFile);
    connect(m_columns, &ColumnListPanel::SaveWanted, this, &frmSetFields::SaveFile);
}

QLayout* frmSetFields::MakeContent() {
    auto* content = new QVBoxLayout;
    content->addWidget(m_columns, 1);
    content->addWidget(m_options);
    content->addWidget(m_rules);
    return content;
}

ColumnSettings frmSetFields::Edited() const {
    return {m_columns->Columns(), m_options->Options(), m_rules->Rules()};
}

void frmSetFields::LoadFile() {
    const std::optional<FieldsConfig> file = ChooseFieldsConfig(m_grid.Place().table);
    if (!file)
        return;
    Try([&] {
        // The file is laid over the edited user's stored columns, not over what the list shows, so
        // unsaved changes in the list are replaced. Options and rules stay as they are, and
        // nothing is stored yet.
        ColumnSettingList columns = LoadColumnSettings(m_grid.Place(), EditedUserId()).columns;
        TakeFromFile(columns, *file);
        m_columns->Show(columns);
    });
}

void frmSetFields::SaveFile() {
    // Check takes in the cell still being edited; without it the file would miss the last entry.
    if (m_columns->Check())
        SaveFieldsConfig({m_grid.Place().table, LayoutOf(m_columns->Columns())}, m_grid.Caption());
}

bool frmSetFields::CheckSetting() {
    return m_columns->Check();
}

void frmSetFields::ShowSetting(int userId) {
    // Must come before loading, so that changes made by hand in the grid are among the settings
    // read.
    m_grid.SaveLiveLayout();
    const ColumnSettings settings = LoadColumnSettings(m_grid.Place(), userId);
    m_columns->Show(settings.columns);
    m_options->Show(settings.options, settings.columns);
    m_rules->Show(settings.rules);
    // Taken from the panels and not from the loaded settings, because a panel may give back
    // something else: moving columns is cleared when sorting is off. Such a difference would
    // otherwise look like an edit.
    m_stored = Edited();
}

void frmSetFields::StoreSetting(int userId) {
    const ColumnSettings settings = Edited();
    m_grid.SaveLiveLayout();
    StoreColumnSettings(m_grid.Place(), userId, settings, m_stored);
    // Set after storing, so that an exception on the way leaves the earlier state for comparison.
    m_stored = settings;
    Messages::Installed().ShowNotice(u"Сохранено"_s, 0.8);
}

void frmSetFields::CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) {
    CopyColumnSettings(m_grid.Place(), sourceUserId, targetUserIds);
}

void frmSetFields::RefreshProgram() {
    // The edited user decides the right panel alone; the columns shown are those of the signed-in
    // user.
    m_grid.Refresh(EditedUserId());
}

void frmSetFields::Unloading() {
    // The widths are read from the lists' grids, so they are saved before the base class goes on
    // with unloading.
    for (ListEditor* list : {&m_columns->List(), &m_rules->List()})
        SaveGridColWidths(list->Grid(), {.registry = true});
    UserSettingDialog::Unloading();
}
