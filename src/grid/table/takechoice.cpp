#include "grid/table/takechoice.h"

#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "grid/boxes/callingform.h"
#include "grid/cells/currentrow.h"
#include "grid/table/frmtable.h"
#include "grid/table/mygrid.h"
#include "sql/fieldtypes.h"
#include "ui/controls/find.h"
#include "ui/controls/problemtip.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "util/values/value.h"

#include <QLineEdit>
#include <QPlainTextEdit>

#include <algorithm>

namespace {

/// Returns whether the user went on behind a long text, and so wants to add to it. A box of one
/// line holds one value, which another choice replaces.
bool AddsToText(const QWidget& control) {
    const auto* memo = qobject_cast<const QPlainTextEdit*>(&control);
    return memo && !memo->textCursor().hasSelection() && memo->textCursor().atEnd();
}

void WriteInto(QWidget& control, const QString& value, const QString& delimiter) {
    const QString text = Values::ToText(GetControlText(&control));
    const bool adds = !text.isEmpty() && !delimiter.isEmpty() && AddsToText(control) &&
                      !IsCalcField(DataField(control));
    SetControlValue(&control, adds ? text + delimiter + value : value);
    // The choice stands for the text from now on, even if the user had typed the same.
    if (auto* line = qobject_cast<QLineEdit*>(&control))
        line->setModified(false);
    ProblemTip::Remove(*control.window());
    SetFocusSafe(&control, {.selectAll = true});
}

/// Of the chosen record, unless it is hidden from the user.
std::optional<QString> TextUnder(const MyGrid& grid, const QString& caption) {
    for (const GridColumn* column : grid.MainGrid().ColumnsInOrder()) {
        if (column->Caption() == caption && !IsFieldHidden(grid.DbTable(), column->DataField()))
            return Values::ToText(column->Value());
    }
    return {};
}

}  // namespace

QString TakeChoice(const MyGrid& grid, const TableWindow& options) {
    GridControl& rows = grid.MainGrid();
    const QString value = GetChosenValues(rows, {options.returnField, options.returnFieldType},
                                          options.multiselectDelimiter);
    if (!options.controlForChosen)
        return value;
    WriteInto(*options.controlForChosen, value, options.multiselectDelimiter);
    if (!options.callingForm)
        return value;
    CallingForm& form = *options.callingForm;
    const GridColumn* key = rows.FindColumn(options.otherTableKey);
    if (!options.foreignKey.isEmpty() && key)
        LinkToRecord(form, options.foreignKey, Values::ToText(key->Value()));
    if (!IsSameBaseTable(form.DbTable(), grid.DbTable()))
        CopyNamesakes(form, DataField(*options.controlForChosen),
                      [&](const QString& caption) { return TextUnder(grid, caption); });
    return value;
}
