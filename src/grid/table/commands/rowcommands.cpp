#include "grid/table/commands/rowcommands.h"

#include "db/rows/navigation.h"
#include "db/schema/views.h"
#include "db/users/rights.h"
#include "grid/cells/currentrow.h"
#include "grid/columns/columnlookup.h"
#include "grid/gridwindow.h"
#include "grid/table/mygrid.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

namespace {

/// A view that works something out by a query of its own can't be written through; a form writes
/// its table.
void OfferForm(MyGrid& grid, const QString& command) {
    const QString why =
        u"Обновление в таблице невозможно, %1 - необновляемое представление (поскольку содержит "
        "вычисляемые поля с подзапросом SELECT)"_s.arg(QuoteValue(grid.DbTable(), u'"'));
    Messages& messages = Messages::Installed();
    if (!HasGridWindow(command))
        return messages.ShowMessage(why + u'.', Messages::Icon::Information);
    if (messages.AskYesNo(why + u", но возможно через автоформу. Включить опцию "
                                "\"Редактирование в отдельной форме\"?"_s))
        grid.SetEditInForm(true);
}

/// True when a form does the rest, or nothing can be done.
bool IsDoneByForm(MyGrid& grid, const QString& command) {
    if (grid.IsReadOnlyQuery())
        return true;
    if (!grid.EditInForm() && grid.RecordsetUpdatable())
        return false;
    if (!grid.EditInForm())
        OfferForm(grid, command);
    if (grid.EditInForm())
        OpenGridWindow(command, GridWindowCall::AtCurrentColumn(grid, grid.MainGrid()));
    return true;
}

}  // namespace

void AddRow(MyGrid& grid) {
    if (IsDoneByForm(grid, u"Add"_s) || !StartNewRow(grid.MainGrid()))
        return;
    // Without it the new record would not show in this view.
    const std::optional<ViewDefault> wanted = GetQueryDefaultValue(grid.DbTable());
    GridColumn* column = wanted ? grid.MainGrid().FindColumn(wanted->field) : nullptr;
    if (column && column->SetText(wanted->value))
        grid.MainRecordset()->Fields(wanted->field).MarkAutomatic();
}

void EditRow(MyGrid& grid) {
    if (!IsDoneByForm(grid, u"Edit"_s))
        StartEditing(grid.MainGrid());
}

bool StartNewRow(GridControl& grid) {
    SetFocusSafe(&grid);
    if (!MayAdd(grid.Table().name)) {
        Messages::Installed().ShowNotice(u"Изменение запрещено"_s, 2);
        return false;
    }
    // The defaults show at once, and the row is kept even if nothing is typed.
    if (!grid.GoToNewLine() || !grid.StartRow())
        return false;
    grid.SetCol(GetFirstEditableColumnIndex(grid));
    grid.SetEditActive(true);
    return true;
}

void StartEditing(GridControl& grid) {
    if (RecordsetPosition(grid.DataSource().get()) == 0)
        return;
    SetFocusSafe(&grid);
    const bool isHere = grid.Col() >= 0 && IsColumnEditable(grid.Columns(grid.Col()));
    const int column = isHere ? grid.Col() : GetFirstEditableColumnIndex(grid);
    if (column < 0 || grid.Columns(column).Locked())
        return Messages::Installed().ShowMessage(
            u"Редактирование невозможно: нет полей доступных для редактирования!"_s,
            Messages::Icon::Critical);
    grid.SetCol(column);
    grid.SetEditActive(true);
}

namespace {

/// " из таблицы "Пациенты" (tblPatients)"; empty for a grid that shows none.
QString FromTable(const GridControl& grid, const QString& caption = {}) {
    const QString shown = grid.Table().caption;
    const QString table = grid.Table().name;
    if (shown.isEmpty())
        return {};
    return u" из таблицы "_s + QuoteValue(caption.isEmpty() ? shown : caption, u'"') +
           (table.isEmpty() ? QString() : u" (%1)"_s.arg(table));
}

QString CurrentRecord(const GridControl& grid) {
    return u"текущую запись "_s + GetRecordIdText(grid.DataSource().get(), {}, true);
}

}  // namespace

QString BuildDeleteConfirmation(const GridControl& grid, bool onlyLink, const QString& caption) {
    const qsizetype marked = grid.SelBookmarks().size();
    const QString which = marked > 0
                              ? u"выделенные записи (всего %1)"_s.arg(marked)
                              : CurrentRecord(grid) + (onlyLink ? u" - ссылку"_s : QString());
    return u"Удалить "_s + which + FromTable(grid, caption) + u'?';
}

QString BuildDuplicateConfirmation(const GridControl& grid) {
    return u"Дублировать "_s + CurrentRecord(grid) + FromTable(grid) + u'?';
}
