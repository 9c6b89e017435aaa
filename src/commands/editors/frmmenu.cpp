/*
 * Lets the user edit the main menu as a list, one row per menu item. `m_menu` holds the edited
 * menu and its rules, and the list shows a copy of its rows. Typed cells flow from the list into
 * `m_menu` through `TakeTypedRows`; the buttons change `m_menu` first and then replace the rows of
 * the list. Both must therefore have the same rows in the same order. The changes stay in this
 * window until `StoreSetting` writes them.
 */
#include "commands/editors/frmmenu.h"

#include "commands/commandtable.h"
#include "commands/mainmenu.h"
#include "commands/usermenu.h"
#include "db/tables/tables.h"
#include "grid/columns/layoutstore.h"
#include "grid/dialogs/listeditor.h"
#include "grid/editing/rowactions.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/twips.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/text/listedtexts.h"

#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString nameField = u"Name"_s;
const QString captionField = u"Caption"_s;
const QString visibleField = u"Visible"_s;
const QString enabledField = u"Enabled"_s;
const QString commandField = u"Command"_s;
const QString parameterField = u"Parameter"_s;

// The order of the columns is that of the cells in `RowOf` and `MenuItemOf`, which go by position;
// a new or moved column must be changed in all three.
QList<ListColumn> Columns() {
    return {
        {.field = nameField,
         .caption = u"Внутреннее имя"_s,
         .width = 2250,
         .tip = u"Внутренний идентификатор пункта меню. Назначается автоматически"_s},
        {.field = captionField,
         .caption = u"Наименование"_s,
         .width = 3600,
         .tip = u"Наименование пункта меню, которое будет отображаться в программном меню. Для "
                u"разделителя используйте \"-\""_s},
        {.field = visibleField,
         .caption = u"Показывать"_s,
         .width = 1350,
         .kind = ListColumn::Check,
         .tip = u"Видимость/невидимость пункта меню"_s},
        {.field = enabledField,
         .caption = u"Доступен"_s,
         .width = 1150,
         .kind = ListColumn::Check,
         .tip = u"Доступность/недоступность пункта меню (блокировка)"_s},
        {.field = commandField,
         .caption = u"Команда"_s,
         .width = 2250,
         .tip = u"Имя встроенной команды или команда из ниспадающего списка, которая будет "
                u"выполняться при выборе пункта меню"_s},
        {.field = parameterField,
         .caption = u"Параметр"_s,
         .width = 2900,
         .items = WithNamesInFront(
             GetTablesCollection({}, TableItem::CaptionAndName, {u"tblSettings"_s})),
         .tip = u"Внутреннее имя таблицы, представления, отчета или файла (в зависимости от "
                u"команды)"_s},
    };
}

TextRow RowOf(const MenuItemRecord& record) {
    const auto yesNo = [](bool on) { return on ? u"1"_s : u"0"_s; };
    return {record.name,           record.caption, yesNo(record.visible),
            yesNo(record.enabled), record.command, record.parameter};
}

// The reverse of `RowOf`. A flag is on just for the text "1", so an empty cell means off. The
// command is trimmed because it can be typed by hand, and a stray space would keep it from being
// found.
MenuItemRecord MenuItemOf(const TextRow& row) {
    return {.name = row[0],
            .visible = row[2] == u"1",
            .enabled = row[3] == u"1",
            .caption = row[1],
            .command = row[4].trimmed(),
            .parameter = row[5]};
}

void OfferCommands(ValueItems& items) {
    items.SetTranslate(true);
    // The empty item lets the user take a command away again.
    items.Add(u""_s);
    for (const auto& [command, text] : {std::pair{u"OpenTable"_s, u"Показать таблицу"_s},
                                        std::pair{u"OpenReport"_s, u"Показать отчет"_s},
                                        std::pair{u"OpenFile"_s, u"Запустить файл"_s}}) {
        if (!IsCommandWithheld(command))
            items.Add(command, text);
    }
    // The administrator's default menu serves as the source of further command names. A name used
    // by several items, or offered above with a text, is added once; titles and withheld commands
    // fail `CanRunCommand`.
    for (const MenuItemRecord& item : GetDefaultMenu(CDb::administratorRole.toString())) {
        if (CanRunCommand(item.command) && items.Find(item.command) < 0)
            items.Add(item.command);
    }
}

/// Returns a transparent picture, which indents the text of a cell.
QIcon Indent() {
    // A new pixmap has undefined contents, so it must be filled before use.
    QPixmap blank(16, 16);
    blank.fill(Qt::transparent);
    return blank;
}

// Shared by `SetUpList` and `Unloading`, so that the widths are read from where they were saved.
LayoutPlace MenuWidthsPlace() {
    return {.name = u"frmMenu.GridColWidth"_s, .registry = true};
}

}  // namespace

void frmMenu::FormOpen(MainMenu& menu) {
    // An editor that is already open is closed first, so two windows don't edit the menu at once.
    CloseFormByName(u"frmMenu"_s);
    auto* window = new frmMenu(menu);
    if (!window->Start(window->MakeContent()))
        return;
    // The sizes are in twips. On a screen 28800 wide the default width is 20160; on one 15000
    // wide, 70 percent would be 10500, so 11300 is used.
    const QSize screen = ToTwips(window->screen()->size());
    window->SetFormMinSize(8400, 5600);
    LoadFormPosition(*window, {.defaultWidth = std::max(screen.width() * 70 / 100, 11300),
                               .defaultHeight = std::max(screen.height() * 72 / 100, 7770)});
    window->m_list->setFocus();
    window->Open();
}

frmMenu::frmMenu(MainMenu& menu)
    : UserSettingDialog(
          menu.window(),
          {.title = u"Копировать меню"_s,
           .subject = u"настройки меню"_s,
           .buttonTip = u"Копировать настройки меню от одного пользователя к другим"_s}),
      m_mainMenu(menu),
      m_list(new ListEditor("grdMain", u"Пункты меню"_s, Columns())),
      lblRecordsCount(Named<QLabel>("lblRecordsCount")) {
    setWindowTitle(u"Настройка основного меню программы"_s);
    SetUpList();
    QPushButton* reset = AddDefaultButton();
    reset->setToolTip(u"Обновить список и выставить видимость пунктов меню по умолчанию"_s);
    // This fills the list with the defaults for the edited user but stores nothing, so the user
    // can still leave the old menu in place.
    connect(reset, &QPushButton::clicked, this,
            [this] { Try([this] { ShowMenu(GetDefaultMenuOf(EditedUserId())); }); });
}

QLayout* frmMenu::MakeContent() {
    QPushButton* add = MakeButton("cmdAdd", u"Добавить пункт меню"_s, &MenuRowRules::canAddItem,
                                  [this](int row) { return m_menu.AddItem(row); });
    // Qt calls slots in the order of connection, so this runs after the handler from `MakeButton`
    // has added the row. The new item then opens for typing in its caption.
    connect(add, &QPushButton::clicked, this, [this] {
        m_list->Grid().SetCol(m_list->Column(captionField).ColIndex());
        m_list->Grid().SetEditActive(true);
    });
    auto* above = new QHBoxLayout;
    above->addWidget(Named<QLabel>("lbMenu", u"Список пунктов меню:"_s));
    above->addStretch(1);
    above->addWidget(lblRecordsCount);
    above->addWidget(add);
    above->addWidget(MakeButton("cmdAddSeparator", u"Добавить разделитель"_s,
                                &MenuRowRules::canAddSeparator,
                                [this](int row) { return m_menu.AddSeparator(row); }));
    above->addWidget(MakeButton("cmdDelete", u"Удалить"_s, &MenuRowRules::canDelete,
                                [this](int row) { return DeleteRows(row); }));
    above->addWidget(MakeButton("cmdMoveUp", u"Наверх"_s, &MenuRowRules::canMoveUp,
                                [this](int row) { return m_menu.Move(row, -1); }));
    above->addWidget(MakeButton("cmdMoveDown", u"Вниз"_s, &MenuRowRules::canMoveDown,
                                [this](int row) { return m_menu.Move(row, 1); }));
    auto* content = new QVBoxLayout;
    content->addLayout(above);
    content->addWidget(m_list, 1);
    return content;
}

/// Returns a button that is enabled while `rule` holds for the current row. `change` gets that row
/// and returns the one to go to.
QPushButton* frmMenu::MakeButton(const char* name, const QString& caption, bool MenuRowRules::*rule,
                                 const std::function<int(int row)>& change) {
    auto* button = Named<QPushButton>(name, caption);
    // Without focus on click, the button does not take the focus from the list when pressed with
    // the mouse.
    button->setFocusPolicy(Qt::TabFocus);
    // Reads the rules at the time of the call, so the same test serves when the current row
    // changes and when the button is pressed.
    const auto isAllowed = [=, this] { return m_menu.RulesOf(m_list->CurrentRow()).*rule; };
    connect(m_list, &ListEditor::CurrentChanged, button, [=] { button->setEnabled(isAllowed()); });
    connect(button, &QPushButton::clicked, this, [=, this] {
        m_list->setFocus();
        // A refused row stops the change. The rule is tested again after the commit, which may
        // have altered the record: a separator of mnuTables that was given a real caption can no
        // longer be deleted.
        if (!m_list->Commit() || !isAllowed())
            return;
        const int row = change(m_list->CurrentRow());
        // All rows are replaced, not just the changed one, because a change can renumber the names
        // of other items.
        m_list->ReplaceRows(ShownRows(), row);
    });
    return button;
}

void frmMenu::SetUpList() {
    GridControl& grid = m_list->Grid();
    // Rows added or deleted by the grid itself would bypass `m_menu` and its rules, so the buttons
    // are the way to do both.
    grid.SetAllowAddNew(false);
    grid.SetAllowDelete(false);
    grid.SetMarqueeStyle(GridControl::RowMarquee);
    for (GridColumn* column : grid.ColumnsInOrder())
        column->SetFetchStyle(true);
    // Names are assigned by `EditedMenu`, and typed ones would be lost at the next renumbering.
    m_list->Column(nameField).SetLocked(true);
    OfferCommands(m_list->Column(commandField).Items());
    m_list->Column(commandField).SetCompleteWhileTyping(true);
    LoadGridColWidths(grid, MenuWidthsPlace());

    connect(m_list, &ListEditor::CurrentChanged, this, &frmMenu::FollowRow);
    connect(m_list, &ListEditor::RowWritten, this, &frmMenu::TakeTypedRows);
    connect(m_list, &ListEditor::CellStyleWanted, this, &frmMenu::StyleCell);
    connect(m_list, &ListEditor::CellButtonClicked, this, &frmMenu::ChooseFile);
}

// The list.

void frmMenu::ShowMenu(const MenuRecords& menu) {
    // `FollowRow` and `StyleCell` read `m_menu`, so it must hold the new menu before the list gets
    // its rows.
    m_menu = EditedMenu(menu);
    m_list->SetRows(ShownRows());
}

TextRows frmMenu::ShownRows() const {
    TextRows rows;
    for (int row = 0; row < m_menu.RowCount(); ++row)
        rows += RowOf(m_menu.Row(row));
    return rows;
}

// Copies all rows back by position, which is right as long as the list has exactly the rows of
// `m_menu`. Names and shown positions are not renewed here.
void frmMenu::TakeTypedRows() {
    for (int row = 0; const TextRow& typed : m_list->Rows())
        m_menu.SetRow(row++, MenuItemOf(typed));
}

/// Returns the row that should be current afterwards.
int frmMenu::DeleteRows(int currentRow) {
    // When the user declines, the current row is returned unchanged, and the button's handler goes
    // back to it.
    const QList<int> rows = m_list->ChosenRows();
    return ConfirmDeletion(BuildDeleteConfirmation(m_list->Grid()), rows.size())
               ? m_menu.Delete(rows)
               : currentRow;
}

void frmMenu::FollowRow() {
    // Without a current row no rule holds, so all the columns below are locked.
    const MenuRowRules rules = m_menu.RulesOf(m_list->CurrentRow());
    m_list->Column(captionField).SetLocked(!rules.canEditCaption);
    m_list->Column(visibleField).SetLocked(!rules.canEditFlags);
    m_list->Column(enabledField).SetLocked(!rules.canEditFlags);

    GridColumn& command = m_list->Column(commandField);
    command.SetLocked(!rules.canEditCommand);
    command.Items().SetPresentation(rules.canEditCommand ? ValueItems::Combo : ValueItems::Plain);
    GridColumn& parameter = m_list->Column(parameterField);
    parameter.SetLocked(!rules.canEditCommand);
    // The parameter cell follows the command: OpenTable offers the list of tables, OpenFile a
    // button that leads to `ChooseFile`, and other commands plain text.
    const bool takesTable = rules.canEditCommand && command.Value() == u"OpenTable"_s;
    parameter.Items().SetPresentation(takesTable ? ValueItems::Combo : ValueItems::Plain);
    const bool takesFile = rules.canEditCommand && command.Value() == u"OpenFile"_s;
    // An empty icon still means a button; `nullopt` means none.
    parameter.SetCellButton(takesFile ? std::optional(QIcon()) : std::nullopt);
    lblRecordsCount->setText(u"всего %1"_s.arg(m_menu.RowCount()));
}

void frmMenu::StyleCell(const GridColumn& column, int row, GridStyle& style) const {
    // The grid may ask about a row that the menu does not have, and `Row` does not check its
    // index.
    if (row >= m_menu.RowCount())
        return;
    if (column.DataField() == nameField || column.DataField() == captionField) {
        if (m_menu.Row(row).IsTitle()) {
            // Lightness runs from 0 to 255. A white background gives 255 and so dark blue titles;
            // a background of 30 counts as dark and takes the palette's link colour, as dark blue
            // would be hard to read there.
            const bool isDark = palette().color(QPalette::Base).lightness() < 128;
            style.bold = true;
            style.foreColor = isDark ? palette().color(QPalette::Link) : QColor(0, 0, 96);
        } else {
            style.picture = Indent();
        }
    }
    // This comes last so that grey also replaces the title colour, as for the title of mnuHelp,
    // whose rows allow no editing.
    if (!m_menu.RulesOf(row).canEditFlags)
        style.foreColor = palette().color(QPalette::Disabled, QPalette::Text);
}

void frmMenu::ChooseFile(const GridColumn& column) {
    const QString path = ShowDialogOpen({.title = u"Выберите исполняемый файл"_s,
                                         .fileName = column.Text(),
                                         .filter = u"Все файлы (*.*)|*.*"_s});
    // An empty path means that the dialog was cancelled, and the cell keeps its text.
    if (!path.isEmpty())
        m_list->SetCell(parameterField, path);
}

// The setting.

void frmMenu::ShowSetting(int userId) {
    ShowMenu(GetUserMenu(userId));
}

void frmMenu::StoreSetting(int userId) {
    // Stores the whole menu and not the rows of the list, so that items with withheld commands
    // survive an edit in which they were not shown.
    StoreUserMenu(userId, m_menu.Records());
}

void frmMenu::CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) {
    CopyUserMenu(sourceUserId, targetUserIds);
}

void frmMenu::RefreshProgram() {
    // Makes the main menu that is already on screen take up the stored changes.
    m_mainMenu.ReviewMenuItems();
}

void frmMenu::Unloading() {
    // A row still being typed is dropped before the window goes. The widths must be read while the
    // grid exists, so the base class has its turn last.
    m_list->Grid().DiscardRow();
    SaveGridColWidths(m_list->Grid(), MenuWidthsPlace());
    UserSettingDialog::Unloading();
}
