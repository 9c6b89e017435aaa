/*
 * Adds the items that open a grid window. Whether the window is installed is tested while the menu
 * is built, but whether the owner is still open and its pending row can be saved only when the
 * item is chosen.
 */
#include "grid/table/menus/menuitems.h"

#include "db/users/rights.h"
#include "grid/table/frmtable.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"

using namespace Qt::StringLiterals;

namespace {

const QString tableProperties = u"TableProp"_s;

void OpenTableProperties(const GridWindowCall& call) {
    if (&call.grid == &call.owner.MainGrid())
        return OpenGridWindow(tableProperties, call);
    // The call is built anew, because owner and grid must be those of the new window; only the
    // page carries over. Without a window nothing more happens.
    if (const frmTable* window = OpenTableWindow({.dbTable = call.grid.Table().name}))
        OpenGridWindow(
            tableProperties,
            {.owner = window->Grid(), .grid = window->Grid().MainGrid(), .page = call.page});
}

bool IsReady(MyGrid& owner) {
    return !owner.IsClosed() && owner.CommitPending();
}

}  // namespace

void AddWindowItem(PopupMenu& menu, PopupItem item, const GridWindowCall& call) {
    if (!HasGridWindow(item.id))
        return;
    // Replaces any command the caller has set. The id is copied, because the item itself is moved
    // into the menu below.
    item.run = [key = item.id, call] {
        if (IsReady(call.owner))
            OpenGridWindow(key, call);
    };
    menu.Add(std::move(item));
}

void AddTablePropertiesItem(PopupMenu& menu, PopupItem item, const GridWindowCall& call) {
    if (!HasGridWindow(tableProperties))
        return;
    item.run = [call] {
        if (IsReady(call.owner))
            OpenTableProperties(call);
    };
    menu.Add(std::move(item));
}

void AddFieldItems(PopupMenu& menu, const GridWindowCall& call, const QString& caption) {
    AddWindowItem(menu,
                  {.id = u"FieldDelete"_s,
                   .caption = u"Удалить поле \"%1\"..."_s.arg(caption),
                   .enabled = IsAdministrator() && call.field != u"ID"},
                  call);
    AddWindowItem(
        menu, {.id = u"FieldProp"_s, .caption = u"Свойства поля \"%1\"..."_s.arg(caption)}, call);
}
