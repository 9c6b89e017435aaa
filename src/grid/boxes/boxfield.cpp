#include "grid/boxes/boxfield.h"

#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "grid/columns/columnlookup.h"
#include "ui/grid/gridcontrol.h"

using namespace Qt::StringLiterals;

namespace {

void ReadColumn(BoxField& field, const GridColumn& column) {
    const bool isMasked = column.NumberFormat() == u"FormatText Event";
    field.caption = column.Caption();
    field.format = isMasked ? QString() : column.NumberFormat();
    field.editMask = column.EditMask();
    field.confidential |= isMasked;
    field.emptyIsNull |= column.ConvertEmptyCell();
    field.link = LinkKindOf(column);
    field.join = column.Join();
    field.backColor = column.Style().backColor.value_or(QColor());
    field.foreColor = column.Style().foreColor.value_or(QColor());
}

void ReadShape(BoxField& field, Recordset* rows) {
    if (RecordsetHasField(rows, field.name)) {
        const Field& shown = rows->Fields(field.name);
        field.type = shown.Type();
        field.password = IsPasswordField(shown);
        if (IsTextFieldType(field.type) && !IsMemoFieldType(field.type) && !field.password)
            field.maxLength = shown.DefinedSize();
    } else {
        field.type = GetFieldType(field.table, field.name).type;
    }
    field.emptyIsNull = !IsTextFieldType(field.type);
}

bool IsWritable(const BoxField& field, const TableSettings& settings) {
    if (field.IsJoined())
        return settings.IsFieldOn(field.name, u"OtherTableFieldInput"_s) &&
               MayChangeField(field.table, field.name);
    return !IsCalcField(field.name) && field.name != u"ID" &&
           MayChangeField(field.table, field.name);
}

}  // namespace

BoxField BoxField::Of(const BoxSource& source) {
    const TableSettings& settings = *source.settings;
    BoxField field{.table = settings.Table(), .name = source.field};
    ReadShape(field, source.grid->DataSource().get());
    field.description = settings.FieldValue(field.name, u"Description"_s).trimmed();
    field.confidential = field.password || settings.IsFieldOn(field.name, u"Confidential"_s);
    const GridColumn* column = FindFieldColumn(*source.grid, field.name);
    field.required =
        settings.IsFieldOn(field.name, u"Required"_s) || (column && column->Required());
    if (column)
        ReadColumn(field, *column);
    else
        field.caption = settings.Value(field.name + u".Caption"_s, field.name);

    // A joined box stands for its foreign key.
    field.required |= field.IsJoined() && settings.IsFieldOn(field.join.foreignKey, u"Required"_s);
    if (field.IsJoined())
        field.lookup = {.table = field.join.table, .field = field.join.field, .onlyListed = true};
    else
        field.lookup = LookupSource::Of(field.name, settings);
    // An empty list would tell nobody why it is empty.
    if (field.lookup.IsSecret(settings))
        field.lookup = {};
    // A cell is locked where the record above gives the value, or a confidential list has nothing
    // to offer. The form must not be a way round that.
    field.writable =
        !source.onlyView && IsWritable(field, settings) && !(column && column->Locked());
    return field;
}

MyBox::Type BoxField::EditorType(bool onlyView) const {
    // Nothing is chosen from a list for a field that is only shown.
    const bool offersList = !onlyView && !IsCalcField(name) && !password;
    if (type == Ado::LongVarBinary)
        return MyBox::Picture;
    if (password)
        return MyBox::Text;
    if (lookup.multiple)
        return offersList ? MyBox::CheckedList : MyBox::Memo;
    if (offersList && (!lookup.texts.isEmpty() || !lookup.query.isEmpty()))
        return MyBox::DropDown;
    if (IsMemoFieldType(type) || name == u"Ad" || name == u"Context")
        return MyBox::Memo;
    if (IsJoined() && writable)
        return MyBox::Text;
    if (type == Ado::Boolean)
        return MyBox::CheckBox;
    return IsDateFieldType(type) && !onlyView ? MyBox::Date : MyBox::Text;
}

Values::TypedField BoxField::Typed() const {
    // A joined box shows the name of another record.
    if (IsJoined())
        return {.caption = caption};
    return {.type = type,
            .size = maxLength,
            .format = format,
            .mask = editMask,
            .hasLines = EditorType(false) == MyBox::Memo || IsMemoFieldType(type),
            .caption = caption,
            .isSecret = confidential};
}
