/*
 * Works out which fields, operators and values a condition can be offered, and puts them into the
 * drop-down lists of its grid. The operator and value lists start from the current row: `FieldOf`
 * turns its "Field" text into a field name, whose type selects the operators and whose stored
 * values fill the value list. `HasFilterValues` is asked before any values are queried. A column
 * that the grid lacks is passed over.
 */
#include "grid/filters/filterlists.h"

#include "db/queries/levelvalues.h"
#include "db/records/confidential.h"
#include "db/rows/navigation.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "sql/filters/filteroperator.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/pointer.h"
#include "util/text/dates.h"
#include "util/text/patterns.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int mostValues = 32767;

QString TextOf(const GridControl& grid, const QString& field) {
    const GridColumn* column = grid.FindColumn(field);
    return column ? column->Text() : QString();
}

QStringList StoredValues(const QString& table, const FieldShape& field) {
    const auto rows = GetRecordset(StoredValuesSql(table, field), {.cursor = Recordset::Static});
    QStringList values;
    // Empty texts are skipped and don't count towards the limit. A recordset that isn't open gives
    // an empty list.
    for (; RecordsetIsOpen(rows.get()) && !rows->Eof() && values.size() < mostValues;
         rows->MoveNext()) {
        const QString text = Values::ToText(rows->Fields(0).Value());
        if (!text.isEmpty())
            values += text;
    }
    return values;
}

void Offer(GridColumn& column, const QStringList& texts) {
    column.Items().Clear();
    for (const QString& text : texts)
        column.Items().Add(text);
}

}  // namespace

QString FilteredTable::FieldOf(const QString& captionOrName) const {
    if (captionOrName.isEmpty())
        return {};
    // The settings come first, then the columns of the grid. A text that neither knows is taken to
    // be a field name already.
    const QString field = CDb::Instance().GetFieldByCaption(name, captionOrName);
    if (!field.isEmpty())
        return field;
    const GridColumn* column = rows ? rows->FindColumn(captionOrName) : nullptr;
    return column ? column->DataField() : captionOrName;
}

QStringList FilteredTable::Captions() const {
    QStringList captions;
    for (int i = 0; rows && rows->HasDataColumns() && i < rows->ColumnCount(); ++i) {
        const GridColumn& column = rows->Columns(i);
        if (!IsFieldHidden(name, column.DataField()))
            captions += column.Caption();
    }
    return captions;
}

bool HasFilterValues(const QString& table, const QString& field) {
    const int type = GetFieldType(table, field).type;
    // Only memo fields are judged by name: "OrderNotes" as a memo gets no list, while a short text
    // field called "Description" does.
    const bool isNotes =
        IsMemoFieldType(type) && IsLikeAny(field, true, {u"Ad"_s, u"Description"_s, u"*Notes"_s});
    return type != 0 && type != Ado::LongVarBinary && !isNotes && !IsPasswordField(table, field) &&
           !IsFieldHidden(table, field) && !IsConfidentialField(table, field);
}

QStringList FilterValues(const QString& table, const QString& field) {
    if (!HasFilterValues(table, field))
        return {};
    const FieldShape shape = GetFieldType(table, field);
    if (shape.type == Ado::Boolean)
        return {u"Да"_s, u"Нет"_s};
    const QStringList phrases = IsDateFieldType(shape.type) ? DatePhraseTexts() : QStringList();
    // The blank entry lets the user pick an empty value. `StoredValues` drops empty texts, so it
    // doesn't add a second one.
    return QStringList{QString()} + phrases + StoredValues(table, shape);
}

void FillFilterFields(GridControl& conditions, const FilteredTable& table) {
    if (GridColumn* field = conditions.FindColumn(u"Field"_s))
        Offer(*field, table.Captions());
}

void FillFilterOperators(GridControl& conditions, const FilteredTable& table) {
    const QString field = table.FieldOf(TextOf(conditions, u"Field"_s));
    const int type = GetFieldType(table.name, field).type;
    if (GridColumn* op = conditions.FindColumn(u"Op"_s))
        Offer(*op, field.isEmpty() ? QStringList() : FilterOperator::WordsFor(type));
}

void FillFilterValueList(GridControl& conditions, const FilteredTable& table) {
    GridColumn* value = conditions.FindColumn(u"Value"_s);
    if (!value)
        return;
    // The earlier pointer is put back rather than the usual arrow, since a caller may be showing
    // an hourglass of its own.
    const Pointer before = GetPointer();
    SetPointer(Pointer::Hourglass);
    Offer(*value, FilterValues(table.name, table.FieldOf(TextOf(conditions, u"Field"_s))));
    SetPointer(before);
}

void CompleteDatePhrases(GridColumn& value, const QString& typed, int fieldType) {
    // Emptiness is tested before `front()`, which must not be called on an empty text.
    value.SetCompleteWhileTyping(IsDateFieldType(fieldType) && !typed.isEmpty() &&
                                 typed.front().isLetter());
}

void UpdateConjColumn(GridControl& conditions) {
    Recordset* rows = conditions.DataSource().get();
    GridColumn* link = conditions.FindColumn(u"Conj"_s);
    if (!link || !RecordsetIsOpen(rows))
        return;
    // A row being added is not among the records yet, so one stored record is enough to come
    // before it. A stored row must itself stand second or later.
    const bool isNew = conditions.GetAddState() != GridControl::NotAdding;
    link->SetAllowFocus(isNew ? CountRecords(rows) > 0 : RecordsetPosition(rows) > 1);
}
