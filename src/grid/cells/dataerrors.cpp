#include "grid/cells/dataerrors.h"

#include "db/tables/fields.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/values/date.h"
#include "util/values/number.h"

using namespace Qt::StringLiterals;

namespace {

/// Empty when it is not that.
QString WhatIsMistyped(const GridControl& grid) {
    if (grid.Col() < 0)
        return {};
    const GridColumn& column = grid.Columns(grid.Col());
    // What is not in its list the grid names.
    if (column.DropDownList() || column.Items().Translate())
        return {};
    const int type = GetFieldTypeInRecordset(grid.DataSource().get(), column.DataField());
    if (Ado::IsDate(type) && !Values::ReadDate(column.Text()))
        return u"Введенное значение не является датой!"_s;
    if (Ado::IsNumber(type) && !Values::ReadNumber(column.Text()))
        return u"Введенное значение не является числом!"_s;
    return {};
}

}  // namespace

void HandleGridDataError(GridControl& grid, const DbError& error, bool& shown) {
    Messages& messages = Messages::Installed();
    if (error.kind() == DbError::Kind::Duplicate) {
        messages.ShowErrorMessage({}, error);
        shown = true;
    } else if (error.kind() == DbError::Kind::ReadOnly) {
        messages.ShowNotice(u"Обновление в таблице невозможно."_s, 3);
        shown = true;
    } else if (error.kind() == DbError::Kind::Mismatch) {
        const QString mistyped = WhatIsMistyped(grid);
        if (mistyped.isEmpty())
            return;
        messages.ShowMessage(mistyped, Messages::Icon::Critical);
        shown = true;
    }
}
