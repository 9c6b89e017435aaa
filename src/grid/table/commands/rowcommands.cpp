#include "grid/table/commands/rowcommands.h"

#include "db/schema/views.h"
#include "grid/editing/rowactions.h"
#include "grid/gridwindow.h"
#include "grid/table/mygrid.h"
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
