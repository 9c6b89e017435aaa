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
    if (column.IsPassword())
        return {};
    const bool isPlain = column.IsJoined() || value.typeId() == QMetaType::Bool;
    if (column.Items().Translate())
        return ShownText(column, value);
    return isPlain ? CellText(value) : TextToEdit(value, TypedFieldOf(column));
}

std::optional<QVariant> ListedValue(const GridColumn& column, const QString& text) {
    const int item = column.Items().FindByText(text);
    return item < 0 ? std::nullopt : std::optional(column.Items()[item].value);
}

QVariant EmptyValue(const GridColumn& column) {
    const int type = GridColumns::TypeOf(column);
    const bool isText = type == Ado::Unknown || Ado::IsText(type);
    return isText && !column.ConvertEmptyCell() ? QVariant(QString()) : Values::Null();
}

Values::TypedField TypedFieldOf(const GridColumn& column) {
    // A joined column takes any text by which the other record is found.
    if (column.IsJoined())
        return {.caption = column.Caption()};
    const int type = GridColumns::TypeOf(column);
    const QString format = column.NumberFormat();
    return {.type = type,
            .size = column.DataWidth(),
            .format = format == u"FormatText Event" ? QString() : format,
            .mask = column.EditMask(),
            .hasLines = column.WrapText() || type == Ado::LongVarWChar || type == Ado::LongVarChar,
            .caption = column.Caption(),
            .isSecret = column.Confidential()};
}

QVariant HostValue(const QVariant& value) {
    return value.typeId() == QMetaType::Bool ? QVariant(value.toBool() ? -1 : 0) : value;
}

bool IsTicked(const QVariant& value) {
    return Values::Convert(value, Ado::Boolean).value_or(false).toBool();
}
