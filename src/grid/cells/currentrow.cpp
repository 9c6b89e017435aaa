#include "grid/cells/currentrow.h"

#include "db/rows/navigation.h"
#include "db/schema/indexes.h"
#include "db/tables/fields.h"
#include "grid/cells/otherrecord.h"
#include "ui/grid/gridcontrol.h"
#include "util/text/patterns.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

GridColumn* FirstOnScreen(const GridControl& grid, bool onlyNumbers) {
    for (GridColumn* column : grid.ColumnsInOrder()) {
        const int type = GetFieldTypeInRecordset(grid.DataSource().get(), column->DataField());
        if (column->Visible() && (!onlyNumbers || IsNumericFieldType(type)))
            return column;
    }
    return nullptr;
}

const GridColumn& ColumnOf(const GridControl& grid, const ChosenField& field) {
    const GridColumn* column = nullptr;
    if (!field.name.isEmpty())
        column = grid.FindColumn(field.name);
    else if (field.forType <= 0)
        column = FirstOnScreen(grid, false);
    else if (IsNumericFieldType(field.forType, {.booleans = true}))
        column = FirstOnScreen(grid, true);
    else if (grid.Col() >= 0)
        column = &grid.Columns(grid.Col());
    return column ? *column : grid.Columns(0);
}

}  // namespace

QString GetChosenValues(GridControl& grid, const ChosenField& field, const QString& delimiter) {
    const GridColumn& column = ColumnOf(grid, field);
    const QList<QVariant> marked = grid.SelBookmarks();
    if (marked.isEmpty())
        return Values::ToText(column.Value());
    QString values;
    for (const QVariant& bookmark : marked) {
        if (!grid.SetBookmark(bookmark))
            continue;
        const QString value = Values::ToText(column.Value());
        values = values.isEmpty() || delimiter.isEmpty() ? value : values + delimiter + value;
    }
    return values;
}

QString GetRecordIdText(Recordset* rows, const QString& prefix, bool brackets) {
    if (RecordsetPosition(rows) == 0 || !RecordsetHasField(rows, u"ID"_s))
        return {};
    const QString text = prefix + u"ID="_s + Values::ToText(rows->Fields(u"ID"_s).Value());
    return brackets ? u'(' + text + u')' : text;
}

QString AppendRecordIdText(const QString& text, const GridControl& grid) {
    const QString caption = text.trimmed();
    const QString id = GetRecordIdText(grid.DataSource().get(), {}, true);
    return id.isEmpty() || IsLike(caption, u"* (*=#*)") ? caption : caption + u' ' + id;
}

void ClearEditableCells(GridControl& grid) {
    const QStringList unique = GetUniqueIndexFields(grid.Table().name);
    for (GridColumn* column : grid.ColumnsInOrder()) {
        if (!column->Visible() || column->Locked() || unique.contains(column->DataField()))
            continue;
        if (column->Items().GetPresentation() == ValueItems::CheckBox)
            column->SetValue(0);
        else
            column->SetText({});
        if (GridColumn* key = column->IsJoined() ? KeyColumnOf(*column) : nullptr)
            key->SetValue(Values::Null());
    }
}
