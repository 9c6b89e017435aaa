#include "ui/controls/value.h"
#include "ui/forms/requiredfields.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <QPointer>

using namespace Qt::StringLiterals;

bool CheckRequiredControls(GridControl& grid, const QString& message) {
    for (GridColumn* column : grid.ColumnsInOrder()) {
        // What the user can't fill, or must not even see, doesn't keep him from the other fields.
        if (!column->Required() || column->Access() != ColumnAccess::Full ||
            !column->Text().trimmed().isEmpty())
            continue;
        const QPointer<GridColumn> empty = column;
        Messages::Installed().ShowMessage(
            message + QuoteValue(column->Caption().remove(u':')) + u" !"_s, Messages::Icon::Warning,
            u"Обязательные поля!"_s);
        if (empty && empty->ColIndex() >= 0) {
            empty->SetVisible(true);
            grid.SetCol(empty->ColIndex());
            SetFocusSafe(&grid);
        }
        return false;
    }
    return true;
}
