/*
 * Builds the menu of a column heading: commands that suit the kind of field, the configuration of
 * all fields, and the items for adding, deleting and describing fields and the table.
 * MakeHeadingMenu puts the list of columns before or after these, and AddCommands assembles the
 * rest. CallFor resolves once which table and field the column really shows, and the items that
 * open windows for the field share that result. Items capture the grid and names instead of the
 * column object, so they do not depend on the column still being there when they run.
 */
#include "db/users/rights.h"
#include "grid/boxes/fieldlink.h"
#include "grid/columns/fieldsconfig.h"
#include "grid/menus/columnitems.h"
#include "grid/menus/quickload.h"
#include "grid/table/commands/filecommands.h"
#include "grid/table/commands/recordcommands.h"
#include "grid/table/commands/shownrecords.h"
#include "grid/table/menus/gridmenus.h"
#include "grid/table/menus/menuitems.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablepage.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

/// Old databases mark phone numbers and addresses as file links too.
bool NamesFiles(const GridColumn& column) {
    // The pattern may match anywhere in the name and ignores case: "HomePhone" and "website" both
    // count as addresses, and `E.*mail` accepts "Email" as well as "E-mail".
    static const QRegularExpression address(u"Phone|Fax|E.*mail|URL|HTTP|Web"_s,
                                            QRegularExpression::CaseInsensitiveOption);
    return LinkKindOf(column) == LinkKind::File && !column.DataField().contains(address);
}

void AddTickItems(PopupMenu& menu, MyGrid& owner, GridColumn& column) {
    GridControl& grid = column.Grid();
    const QString field = column.DataField();
    const ShownField shown = ShownField::Of(grid, field);
    // The rights are asked for the table and field behind the column, which need not belong to the
    // grid's own table. They are looked up only if the grid offers changes at all.
    const bool mayChange =
        OffersChanges(owner, grid) && MayOffer([&] {
            return MayChange(shown.table) && MayChangeField(shown.table, shown.field);
        });
    const auto add = [&](const QString& id, const QString& caption, bool value) {
        // The field name and the value are copied into the command, because these locals are gone
        // by the time the item runs.
        menu.Add({.id = id,
                  .caption = caption,
                  .run = [=, &owner, &grid] { SetFieldForAllRecords(owner, grid, field, value); },
                  .enabled = mayChange});
    };
    add(u"TickAll"_s, u"Отметить все..."_s, true);
    add(u"UntickAll"_s, u"Снять все отметки..."_s, false);
}

void AddAllFilesItems(PopupMenu& menu, MyGrid& owner, GridColumn& column) {
    GridControl& grid = column.Grid();
    const QString field = column.DataField();
    const auto add = [&](const QString& id, const QString& caption, auto* command) {
        menu.Add({.id = id,
                  .caption = caption,
                  .run = [=, &owner, &grid] { command(owner, grid, field, FileScope::AllShown); },
                  .enabled = !IsGuest()});
    };
    add(u"CopyFiles"_s, u"Копировать все файлы в папку..."_s, CopyFieldFiles);
    add(u"MoveFiles"_s, u"Переместить все файлы в папку..."_s, MoveFieldFiles);
    add(u"DeleteFiles"_s, u"Удалить все файлы..."_s, DeleteFieldFiles);
    menu.Add({.id = u"CheckFiles"_s,
              .caption = u"Проверить существование файлов"_s,
              .run = [=, &grid] { CheckFilesExistence(grid, field); }});
}

void AddConfigItems(PopupMenu& menu, const GridWindowCall& call) {
    MyGrid& owner = call.owner;
    GridControl& grid = call.grid;
    const bool enabled = !IsGuest();
    // Serves both the load item, which passes an empty path, and the quick-load list, which passes
    // the chosen one. If a pending row cannot be saved, nothing is loaded.
    const auto load = [&owner, &grid](const QString& path) {
        if (owner.CommitPending())
            LoadFieldsConfig(grid, path);
    };
    AddWindowItem(
        menu, {.id = u"SetFields"_s, .caption = u"Настройка полей..."_s, .enabled = enabled}, call);
    menu.Add({.id = u"LoadFieldsConfig"_s,
              .caption = u"Загрузить настройку полей..."_s,
              .run = [load] { load({}); },
              .enabled = enabled});
    menu.Add({.id = u"SaveFieldsConfig"_s,
              .caption = u"Сохранить настройку полей..."_s,
              .run = [&owner, &grid] { SaveFieldsConfig(grid, owner.GetGridCaption(grid)); },
              .enabled = enabled});
    AddQuickLoadItems(menu, grid.Table().name + u".LastFieldsConfigs"_s, load);
}

/// Under a many-to-many sub-table a new field describes the link, so it goes to the link table.
void AddNewFieldItem(PopupMenu& menu, MyGrid& owner, GridControl& grid) {
    // An empty link table means that the new field goes to the grid's own table, and the caption
    // then names no table.
    const SubTablePage* page = SubTablePage::Of(grid);
    const QString linkTable = page ? page->LinkTable() : QString();
    AddWindowItem(
        menu,
        {.id = u"FieldAdd"_s,
         .caption = linkTable.isEmpty() ? u"Добавить поле..."_s
                                        : u"Добавить поле в таблицу \"%1\"..."_s.arg(linkTable),
         .enabled = IsAdministrator()},
        {.owner = owner, .grid = grid, .linkTable = linkTable});
}

GridWindowCall CallFor(MyGrid& owner, GridColumn& column) {
    GridControl& grid = column.Grid();
    const ShownField shown = ShownField::Of(grid, column.DataField());
    // `linkTable` is filled only for a column from another table. In a grid on "Goods", a column
    // that shows "OrderGoods.Amount" gives the field "Amount" and the link table "OrderGoods"; a
    // column of "Goods" itself gives an empty one.
    return {.owner = owner,
            .grid = grid,
            .field = shown.field,
            .linkTable = shown.table == grid.Table().name ? QString() : shown.table};
}

void AddCommands(PopupMenu& menu, MyGrid& owner, GridColumn& column) {
    GridControl& grid = column.Grid();
    const GridWindowCall call = CallFor(owner, column);
    // At most one of these groups is added, and ID is tested first. The field behind the column is
    // compared, so the ID of a link table gets the item too, with `linkTable` set.
    if (call.field == u"ID")
        AddWindowItem(menu,
                      {.id = u"MakeSequential"_s,
                       .caption = u"Сделать все значения ID последовательными..."_s,
                       .enabled = IsAdministrator()},
                      call);
    else if (column.Items().GetPresentation() == ValueItems::CheckBox)
        AddTickItems(menu, owner, column);
    else if (NamesFiles(column))
        AddAllFilesItems(menu, owner, column);
    menu.AddSeparator();
    AddConfigItems(menu, call);
    menu.AddSeparator();
    AddNewFieldItem(menu, owner, grid);
    // A heading may hold line breaks; simplified() turns them and runs of blanks into single
    // spaces for the caption of the item.
    AddFieldItems(menu, call, column.Caption().simplified());
    menu.AddSeparator();
    // This call carries neither field nor link table, since the item concerns the whole table of
    // the grid.
    AddTablePropertiesItem(menu,
                           {.id = u"TableProp"_s,
                            .caption = u"Свойства таблицы \"%1\"..."_s.arg(grid.Table().caption),
                            .enabled = IsAdministrator()},
                           {owner, grid});
}

}  // namespace

PopupMenu MakeHeadingMenu(MyGrid& owner, GridColumn& column) {
    GridControl& grid = column.Grid();
    const ColumnItems columns{.changed = [&grid] { SaveGridColVisible(grid); }};
    // A long list of columns goes last, so that it does not push the commands down.
    const bool columnsGoLast = HasManyColumns(grid);
    PopupMenu menu;
    if (!columnsGoLast)
        AddColumnItems(menu, grid, columns);
    menu.AddSeparator();
    AddCommands(menu, owner, column);
    menu.AddSeparator();
    if (columnsGoLast)
        AddColumnItems(menu, grid, columns);
    return menu;
}
