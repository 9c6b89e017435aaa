/*
 * Builds the menu of the current cell: first the items for the record, then those for a file or
 * folder that the cell names, and last those that depend on whether the grid is the main one or a
 * sub-table. MakeRecordMenu first makes sure that the row holds no unsaved changes and otherwise
 * returns an empty menu. On the empty line below the rows it stops after the record items. Adding,
 * changing and deleting take their state from the grid's own buttons, so the menu allows what the
 * buttons allow at the moment it is built.
 */
#include "db/rows/navigation.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "grid/cells/currentrow.h"
#include "grid/cells/recordcopy.h"
#include "grid/filters/filterbar.h"
#include "grid/gridhost.h"
#include "grid/table/commands/filecommands.h"
#include "grid/table/commands/gridcommands.h"
#include "grid/table/commands/recordcommands.h"
#include "grid/table/commands/shownrecords.h"
#include "grid/table/commands/showrecord.h"
#include "grid/table/menus/gridmenus.h"
#include "grid/table/menus/menuitems.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablepage.h"
#include "sql/fieldtypes.h"
#include "ui/services/shell.h"
#include "util/files/paths.h"

#include <QAction>
#include <QFileInfo>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

/// Returns an item that does what the grid's button "Add", "Edit" or "Delete" does.
PopupItem ButtonItem(MyGrid& owner, GridControl& grid, const QString& key, const QString& caption) {
    // The buttons of a sub-table are found by object name: the key "Add" leads to "cmdSubAdd". The
    // page must have a button for each key that is asked for.
    if (const SubTablePage* page = SubTablePage::Of(grid)) {
        auto* button = page->findChild<QPushButton*>(u"cmdSub"_s + key);
        return {key, caption, [button] { button->click(); }, button->isEnabled()};
    }
    // A missing, disabled or hidden toolbar button disables the item. The command keeps only the
    // key, not the action found here.
    const auto* button = owner.MainToolbar().findChild<QAction*>(key);
    return {key, caption, [&owner, key] { RunToolbarButton(owner, key); },
            button && button->isEnabled() && button->isVisible()};
}

void AddRecordItems(PopupMenu& menu, MyGrid& owner, GridControl& grid, bool isRecord) {
    // These are made before any is added, because their states also decide about clearing,
    // duplicating and pasting below.
    const PopupItem add = ButtonItem(owner, grid, u"Add"_s, u"Добавить"_s);
    const PopupItem edit = ButtonItem(owner, grid, u"Edit"_s, u"Изменить"_s);
    const PopupItem remove = ButtonItem(owner, grid, u"Delete"_s, u"Удалить"_s);
    const bool takesCopies = TakesCopies(owner, grid);
    // For a sub-table the state of "Add" decides, so no button "cmdSubDuplicate" is looked for
    // there.
    const bool mayDuplicate =
        isRecord && takesCopies &&
        (SubTablePage::Of(grid) ? add.enabled
                                : ButtonItem(owner, grid, u"Duplicate"_s, {}).enabled);

    menu.Add(add);
    menu.Add(edit);
    menu.Add(remove);
    // The commands with `[&]` may use only `owner` and `grid`, which refer to objects outside this
    // function. Locals such as `add` are gone when an item runs.
    menu.Add({.id = u"Clear"_s,
              .caption = u"Очистить"_s,
              .run = [&] { ClearCurrentRow(owner, grid); },
              .enabled = isRecord && edit.enabled && remove.enabled});
    menu.Add({.id = u"Duplicate"_s,
              .caption = u"Дублировать"_s,
              .run = [&] { DuplicateRecord(owner, grid); },
              .enabled = mayDuplicate});
    menu.Add({.id = u"DuplicateManyTimes"_s,
              .caption = u"Дублировать n раз..."_s,
              .run = [&] { DuplicateRecordManyTimes(owner, grid); },
              .enabled = mayDuplicate});
    menu.AddSeparator();
    menu.Add({.id = u"CopyRecord"_s,
              .caption = u"Копировать запись в буфер"_s,
              .run = [&] { CopyRecordToClipboard(grid); },
              .enabled = isRecord});
    menu.Add({.id = u"PasteRecord"_s,
              .caption = u"Вставить запись из буфера"_s,
              .run = [&] { PasteRecordFromClipboard(owner, grid); },
              .enabled = add.enabled && takesCopies && ClipboardHoldsRecord()});
}

/// Adds what can be done with the file or folder that the current cell names.
void AddFileItems(PopupMenu& menu, MyGrid& owner, GridColumn& column) {
    const QString text = column.Value().toString().trimmed();
    if (!IsAbsolutePath(text))
        return;
    GridControl& grid = column.Grid();
    const QString field = column.DataField();
    const QFileInfo file(FromStoredPath(text));
    // Marked rows win over what the current cell holds: with three rows marked, a cell that names
    // a folder still gives Marked. Without marks, a path that names an existing folder gives
    // CurrentFolder even if it is not written as one, and other paths give Current.
    const FileScope scope = !grid.SelBookmarks().isEmpty()               ? FileScope::Marked
                            : IsAbsoluteFolderPath(text) || file.isDir() ? FileScope::CurrentFolder
                                                                         : FileScope::Current;
    // A calculated field gets file items only for marked rows.
    if (scope != FileScope::Marked && IsCalcField(field))
        return;
    // Only a single file has to exist. Marked files and folders are not tested here, so their
    // items may be enabled although nothing is found on disk.
    const bool enabled = !IsGuest() && (scope != FileScope::Current || file.exists());
    const auto add = [&](const QString& id, const QString& caption, auto* command) {
        menu.Add(
            {id, caption, [=, &owner, &grid] { command(owner, grid, field, scope); }, enabled});
    };

    if (scope == FileScope::Marked) {
        add(u"CopyFiles"_s, u"Копировать отмеченные файлы..."_s, CopyFieldFiles);
        add(u"MoveFiles"_s, u"Переместить отмеченные файлы..."_s, MoveFieldFiles);
        add(u"DeleteFiles"_s, u"Удалить отмеченные файлы..."_s, DeleteFieldFiles);
        // Opening the containing folder is about the path in the current cell, so it is left out
        // for marked rows.
        return;
    }
    if (scope == FileScope::CurrentFolder) {
        add(u"CopyFolder"_s, u"Копировать папку..."_s, CopyFieldFiles);
        add(u"DeleteFolder"_s, u"Удалить папку..."_s, DeleteFieldFiles);
    } else {
        menu.Add({u"OpenFile"_s, u"Запустить файл..."_s,
                  [=] { OpenFileInShell(text, {.messageTitle = u"Запуск файла"_s}); }, enabled});
        add(u"CopyFile"_s, u"Копировать файл..."_s, CopyFieldFiles);
        add(u"MoveFile"_s, u"Переместить файл..."_s, MoveFieldFiles);
        add(u"DeleteFile"_s, u"Удалить файл..."_s, DeleteFieldFiles);
    }
    menu.Add({u"OpenFolder"_s, u"Открыть содержащую папку"_s,
              [=] { OpenFileInShell(GetFolderOfPath(text)); }, enabled});
}

void AddFilterItem(PopupMenu& menu, MyGrid& owner, const GridColumn& column) {
    // Long text, which ADO reports as one of these two types, gets no filter item.
    const int type = GetFieldTypeInRecordset(owner.MainRecordset().get(), column.DataField());
    if (type == Ado::LongVarChar || type == Ado::LongVarWChar)
        return;
    const auto filter = [&owner] {
        PressToolbarButton(owner, u"ShowFilters"_s);
        owner.Filters().FilterByCellValue();
    };
    menu.Add({u"FilterByText"_s, u"Фильтр по тексту"_s, filter, owner.ShowsOwnColumns()});
}

/// Adds an item for each other main tab that shows the current record too.
void AddTabItems(PopupMenu& menu, MyGrid& owner) {
    const QList<TabGrid> tabs = GridHost::Installed().TabGrids();
    // Records are matched across tabs by their ID, so a table with another key gets no such items.
    // Neither does a grid that is not itself on a main tab.
    if (owner.KeyField() != u"ID" || std::ranges::count(tabs, &owner, &TabGrid::grid) == 0)
        return;
    const qint64 key = owner.KeyFieldValue();
    const QString record = GetRecordIdText(owner.MainRecordset().get(), {}, true);
    for (const TabGrid& tab : tabs) {
        MyGrid* other = tab.grid;
        // The same ID in another base table would be a different record, so the tables are
        // compared before the other tab is asked for the key.
        if (other == &owner || other->BaseDbTable() != owner.BaseDbTable() ||
            !ShowsRecord(*other, key))
            continue;
        menu.AddSeparator();
        // The command copies the grid pointer and the key, since the list of tabs ends with this
        // function.
        menu.Add({.id = u"GoToTab."_s + other->DbTable(),
                  .caption = u"Перейти на запись во вкладке \"%1\" %2"_s.arg(tab.caption, record),
                  .run = [=] { ShowRecordOnTab(*other, key); },
                  .enabled = !IsGuest()});
    }
}

void AddMainGridItems(PopupMenu& menu, MyGrid& owner, const GridColumn& column) {
    AddFilterItem(menu, owner, column);
    menu.AddSeparator();
    if (owner.ShowsOwnRecords() && owner.BaseDbTable() == u"tblUsers")
        AddWindowItem(menu,
                      {.id = u"CopyUserSettings"_s,
                       .caption = u"Копировать настройки пользователя..."_s,
                       .enabled = IsAdministrator()},
                      {owner, owner.MainGrid()});
    AddTabItems(menu, owner);
}

void AddMainTableItem(PopupMenu& menu, GridControl& grid) {
    // The first column must show an ID, as there is no other key here to find the record by.
    const GridColumn& first = grid.Columns(0);
    if (ShownField::Of(grid, first.DataField()).field != u"ID")
        return;
    // The key is read once, so the caption and the jump concern the same record even if the
    // current row changes later.
    const qint64 key = first.Value().toLongLong();
    menu.Add({.id = u"GoToMainTable"_s,
              .caption = u"Перейти на запись в основной таблице (ID=%1)"_s.arg(key),
              .run = [key, table = grid.Table().name] { ShowRecordInMainWindow(table, key); },
              .enabled = !IsGuest()});
}

}  // namespace

PopupMenu MakeRecordMenu(MyGrid& owner, GridControl& grid) {
    PopupMenu menu;
    // The order matters: ending the edit can turn typed text into a change of the row, so
    // RowIsChanged is asked again afterwards. If the edit cannot be ended, the menu stays empty
    // too.
    if (!grid.DataSource() || grid.RowIsChanged() ||
        grid.GetAddState() == GridControl::NewRowPending ||
        (grid.EditActive() && (!grid.SetEditActive(false) || grid.RowIsChanged())))
        return menu;
    // The empty line below the rows has a menu too, so that a record can be pasted there.
    const bool isRecord = grid.GetAddState() == GridControl::NotAdding &&
                          RecordsetPosition(grid.DataSource().get()) > 0;
    AddRecordItems(menu, owner, grid, isRecord);
    // The items below need a record and a current cell; a negative column means that there is no
    // such cell.
    if (!isRecord || grid.Col() < 0)
        return menu;

    GridColumn& column = grid.Columns(grid.Col());
    menu.AddSeparator();
    AddFileItems(menu, owner, column);
    menu.AddSeparator();
    if (&grid == &owner.MainGrid())
        AddMainGridItems(menu, owner, column);
    else
        AddMainTableItem(menu, grid);
    return menu;
}
