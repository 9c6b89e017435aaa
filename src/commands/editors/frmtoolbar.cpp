#include "commands/editors/frmtoolbar.h"

#include "commands/editors/editedtoolbar.h"
#include "commands/editors/toolbarcolumns.h"
#include "db/choices.h"
#include "db/host.h"
#include "db/tables/tables.h"
#include "grid/columns/layoutstore.h"
#include "grid/table/commands/toolbarmenu.h"
#include "grid/table/mygrid.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/twips.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"
#include "util/text/listedtexts.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QVBoxLayout>

#include <algorithm>
#include <ranges>

using namespace Qt::StringLiterals;

namespace {

const QString copyTitle = u"Копировать настройки панели инструментов"_s;

LayoutPlace ToolbarWidthsPlace() {
    return {.name = u"frmToolbar.GridColWidth"_s, .registry = true};
}

}  // namespace

void frmToolbar::FormOpen(const MyGrid& grid, const std::optional<ToolbarButtonRecord>& newButton) {
    CloseFormByName(u"frmToolbar"_s);
    auto* window = new frmToolbar(grid);
    if (!window->Start(window->MakeContent()))
        return;
    const int screenWidth = ToTwips(window->screen()->size()).width();
    window->SetFormMinSize(10800, 5040);
    LoadFormPosition(
        *window, {.defaultWidth = std::min(14445, screenWidth * 9 / 10), .defaultHeight = 8400});
    window->m_list->setFocus();
    window->Open();
    if (newButton)
        window->AddButton(*newButton);
}

frmToolbar::frmToolbar(const MyGrid& grid)
    : UserSettingDialog(
          FindWindow(u"frmMain"_s),
          {.title = copyTitle,
           .subject = u"настройки панели инструментов таблицы '%1'"_s.arg(grid.TableCaption()),
           .buttonTip =
               u"Копировать настройки панели инструментов от одного пользователя к другим"_s}),
      m_table(grid.DbTable()),
      m_tableCaption(grid.TableCaption()),
      m_gridButtons(ToolbarFromText(BuildToolbarFullString(grid.MainToolbar()))),
      m_list(new ListEditor("grdButtons", u"Кнопки"_s, ToolbarColumns::All())),
      cboToolbarCaptionsVisible(Named<ComboBox>("cboToolbarCaptionsVisible")) {
    setWindowTitle(
        u"Настройка панели инструментов таблицы %1 (\"%2\")"_s.arg(m_table, m_tableCaption));
    cboToolbarCaptionsVisible->addItems({u"Отключены"_s, u"Снизу"_s, u"Справа"_s});
    SetUpList();
    connect(AddDefaultButton(), &QPushButton::clicked, this, &frmToolbar::ResetToolbars);
}

QLayout* frmToolbar::MakeContent() {
    QPushButton* remove = MakeButton("cmdDelete", u"Удалить"_s, [this] { DeleteRows(); });
    connect(m_list, &ListEditor::CurrentChanged, remove,
            [=, this] { remove->setEnabled(IsDeletableKey(CurrentKey())); });
    QPushButton* copy = MakeButton("cmdCopyToOtherTables", u"В другие таблицы..."_s,
                                   [this] { CopyToOtherTables(); });
    copy->setToolTip(
        u"Копировать текущую настройку данной панели инструментов для других таблиц"_s);

    auto* above = new QHBoxLayout;
    above->addWidget(Named<QLabel>("lbMenu", u"Список кнопок:"_s));
    above->addStretch(1);
    above->addWidget(MakeButton("cmdAdd", u"Добавить кнопку"_s, [this] { AddButton({}); }));
    above->addWidget(MakeButton("cmdAddSeparator", u"Добавить разделитель"_s,
                                [this] { AddRow(u"Separator"_s); }));
    above->addWidget(remove);
    for (const auto direction : {ListEditor::Button::MoveUp, ListEditor::Button::MoveDown}) {
        QWidget* move = m_list->MakeButton(direction);
        move->setToolTip(
            u"Меняет порядок добавленных кнопок. Встроенные кнопки всегда стоят на "
            u"своих местах, перед добавленными"_s);
        above->addWidget(move);
    }
    above->addWidget(copy);

    auto* label = Named<QLabel>("lblToolbarCaptionsVisible", u"Подписи к кнопкам:"_s);
    label->setToolTip(ToolbarColumns::captionsTip);
    label->setBuddy(cboToolbarCaptionsVisible);
    auto* below = new QHBoxLayout;
    below->addWidget(label);
    below->addWidget(cboToolbarCaptionsVisible);
    below->addStretch(1);

    auto* content = new QVBoxLayout;
    content->addLayout(above);
    content->addWidget(m_list, 1);
    content->addLayout(below);
    return content;
}

QPushButton* frmToolbar::MakeButton(const char* name, const QString& caption,
                                    const std::function<void()>& run) {
    auto* button = Named<QPushButton>(name, caption);
    button->setFocusPolicy(Qt::TabFocus);
    connect(button, &QPushButton::clicked, this, [=, this] {
        m_list->setFocus();
        run();
    });
    return button;
}

void frmToolbar::SetUpList() {
    GridControl& grid = m_list->Grid();
    grid.SetAllowAddNew(false);
    grid.SetAllowDelete(false);
    grid.SetMarqueeStyle(GridControl::RowMarquee);
    grid.SetHeadLines(2);
    m_list->Column(ToolbarColumns::keyField).SetLocked(true);
    LoadGridColWidths(grid, ToolbarWidthsPlace());

    connect(m_list, &ListEditor::CurrentChanged, this, &frmToolbar::FollowRow);
    connect(m_list, &ListEditor::CellChanged, this, &frmToolbar::ChooseImageFile);
    connect(m_list, &ListEditor::CellButtonClicked, this, &frmToolbar::ChooseParameterFile);
}

// The list.

QString frmToolbar::CurrentKey() const {
    return m_list->Column(ToolbarColumns::keyField).Text();
}

void frmToolbar::FollowRow() {
    const auto open = [this](const QString& field, bool isOpen) {
        GridColumn& column = m_list->Column(field);
        column.SetLocked(!isOpen);
        if (column.Items().Count() > 0)
            column.Items().SetPresentation(isOpen ? ValueItems::Combo : ValueItems::Plain);
    };
    for (const QString& field :
         {ToolbarColumns::captionField, ToolbarColumns::tipField, ToolbarColumns::imageField,
          ToolbarColumns::parameterField, ToolbarColumns::hotKeyField})
        open(field, !IsSeparatorKey(CurrentKey()));
    open(ToolbarColumns::commandField, IsOwnButtonKey(CurrentKey()));
    const QVariant command = m_list->Column(ToolbarColumns::commandField).Value();
    GridColumn& parameter = m_list->Column(ToolbarColumns::parameterField);
    parameter.Items().SetPresentation(command == u"OpenTable"_s ? ValueItems::Combo
                                                                : ValueItems::Plain);
    parameter.SetCellButton(command == u"OpenFile"_s ? std::optional(QIcon()) : std::nullopt);
}

/// Returns false when the open cell was refused.
bool frmToolbar::AddRow(const QString& keyPrefix) {
    if (!m_list->Commit())
        return false;
    TextRows rows = m_list->Rows();
    rows += ToolbarToRows({{.key = GetNextButtonKey(rows, keyPrefix), .image = u"UNDEFINED"_s}});
    m_list->ReplaceRows(rows, int(rows.size()) - 1);
    return true;
}

void frmToolbar::AddButton(const ToolbarButtonRecord& button) {
    if (!AddRow(u"UDB"_s))
        return;
    for (const auto& [field, text] :
         {std::pair{ToolbarColumns::tipField, button.toolTipText},
          std::pair{ToolbarColumns::imageField, button.image},
          std::pair{ToolbarColumns::commandField, button.command},
          std::pair{ToolbarColumns::parameterField, button.parameter}}) {
        if (!text.isEmpty())
            m_list->SetCell(field, text);
    }
    m_list->Grid().SetCol(m_list->Column(ToolbarColumns::tipField).ColIndex());
}

void frmToolbar::DeleteRows() {
    if (!m_list->Commit())
        return;
    TextRows rows = m_list->Rows();
    const QList<int> chosen = m_list->ChosenRows();
    for (const int row : chosen | std::views::reverse) {
        if (IsDeletableKey(rows.value(row).value(0)))
            rows.removeAt(row);
    }
    m_list->ReplaceRows(rows, chosen.value(0));
}

void frmToolbar::ChooseImageFile(const GridColumn& column) {
    if (column.DataField() != ToolbarColumns::imageField ||
        column.Text() != ToolbarColumns::imageFileItem)
        return;
    m_list->SetCell(ToolbarColumns::imageField, {});
    m_list->SetCell(ToolbarColumns::imageField,
                    ShowDialogOpen({.title = u"Выбор файла ICO"_s,
                                    .filter = u"Все файлы (*.*)|*.*|Файлы ICO (*.ico)|*.ico"_s,
                                    .filterIndex = 2}));
}

void frmToolbar::ChooseParameterFile() {
    const QString path =
        ShowDialogOpen({.title = u"Выбор файла"_s, .filter = u"Все файлы (*.*)|*.*"_s});
    if (!path.isEmpty())
        m_list->SetCell(ToolbarColumns::parameterField, path);
}

/// Ctrl+Alt+Shift with any key in the list lets an expert repair the keys of the buttons.
bool frmToolbar::KeyDown(QKeyEvent& event) {
    GridColumn& keys = m_list->Column(ToolbarColumns::keyField);
    if (event.modifiers() != (Qt::ControlModifier | Qt::AltModifier | Qt::ShiftModifier) ||
        !m_list->isAncestorOf(focusWidget()) || !keys.Locked())
        return false;
    keys.SetLocked(false);
    Messages::Installed().ShowMessage(u"Key column unlocked."_s, Messages::Icon::Information);
    return true;
}

// The setting.

UserToolbar frmToolbar::Edited() const {
    return {ToolbarFromRows(m_list->Rows(), m_loaded), cboToolbarCaptionsVisible->ListIndex()};
}

void frmToolbar::ShowSetting(int userId) {
    const UserToolbar stored = GetUserToolbar(userId, m_table);
    // A single record is the rest of a damaged text, which the grid ignores too.
    m_loaded = stored.buttons.size() < 2 ? m_gridButtons : CompleteToolbar(stored.buttons);
    m_list->SetRows(ToolbarToRows(m_loaded));
    const bool isListed = stored.captions >= 0 && stored.captions <= 2;
    cboToolbarCaptionsVisible->SetListIndex(isListed ? stored.captions : 1);
}

void frmToolbar::StoreSetting(int userId) {
    StoreUserToolbar(userId, {m_table}, Edited());
}

void frmToolbar::CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) {
    CopyUserToolbar(sourceUserId, targetUserIds, m_table, Edited().captions);
}

void frmToolbar::RefreshProgram() {
    RebuildAllToolbars();
}

void frmToolbar::ResetToolbars() {
    if (!Try([this] { DeleteStoredToolbars(m_table); }))
        return;
    cboToolbarCaptionsVisible->SetListIndex(0);
    if (Messages::Installed().AskYesNo(u"Для вступления в силу изменений необходим перезапуск "
                                       u"программы. Выйти из программы сейчас?"_s) &&
        Host::Installed().CommitAllGrids())
        Host::Installed().ExitApp(true);
}

void frmToolbar::CopyToOtherTables() {
    if (!Apply())
        return;
    const QStringList tables =
        GetTablesCollection({}, TableItem::CaptionAndName, {u"tblSettings"_s});
    const std::optional<Checked> chosen = Host::Installed().ChooseChecked(
        {.title = copyTitle,
         .descriptions = {u"Выберите другие таблицы, для которых копировать настройку панели "
                          u"инструментов текущей таблицы:"_s,
                          u"Список целевых таблиц:"_s},
         .items = tables});
    if (!chosen || chosen->items.empty())
        return;
    QStringList targets;
    for (const int item : chosen->items)
        targets += NameInItem(tables.at(item));
    if (!Try([&] { StoreUserToolbar(EditedUserId(), targets, Edited()); }))
        return;
    RefreshProgram();
    const QString user =
        CDb::Instance().Multiuser() ? u" пользователя '%1'"_s.arg(EditedUserName()) : QString();
    Messages::Installed().ShowMessage(
        u"Настройка панели инструментов таблицы '%1'%2 была успешно откопирована для выбранных "
        u"таблиц."_s.arg(m_tableCaption, user),
        Messages::Icon::Information);
}

void frmToolbar::Unloading() {
    m_list->Grid().DiscardRow();
    SaveGridColWidths(m_list->Grid(), ToolbarWidthsPlace());
    UserSettingDialog::Unloading();
}
