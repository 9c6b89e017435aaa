#include "ui/grid/celltext.h"

#include "ui/grid/frame/gridcolumns.h"
#include "util/values/adotype.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

QString ShownText(const GridColumn& column, const QVariant& value) {
    const ValueItems& items = column.Items();
    if (const int item = items.Translate() ? items.Find(value) : -1; item >= 0)
        return items.ShownText(item);
    return column.Formatted(value);
}

QString EditedText(const GridColumn& column, const QVariant& value) {
    const int type = GridColumns::TypeOf(column);
    if (column.Items().Translate())
        return ShownText(column, value);
    if (Ado::IsDate(type) && Values::HasValue(value)) {
        const QString shown = ShownText(column, value);
        if (Values::Convert(shown, type))
            return shown;
    }
    return CellText(value);
}

QVariant TypedValue(const GridColumn& column, const QString& text) {
    const int type = GridColumns::TypeOf(column);
    if (text.isEmpty()) {
        const bool isText = type == Ado::Unknown || Ado::IsText(type);
        return isText && !column.ConvertEmptyCell() ? QVariant(QString()) : Values::Null();
    }
    const ValueItems& items = column.Items();
    const int item = items.Translate() || column.DropDownList() ? items.FindByText(text) : -1;
    return item >= 0 ? items[item].value : text;
}

QVariant HostValue(const QVariant& value) {
    return value.typeId() == QMetaType::Bool ? QVariant(value.toBool() ? -1 : 0) : value;
}

bool IsTicked(const QVariant& value) {
    return Values::Convert(value, Ado::Boolean).value_or(false).toBool();
}
