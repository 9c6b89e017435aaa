/*
 * Gives a list editor the cells of a condition: a field, an operator and a value. The static
 * methods describe the columns for building the list, and an instance attached to the finished
 * list then keeps their choices current. The fields offered depend on the table, and the operators
 * and values are filled for the current condition as a cell opens. Changing the field also puts
 * right an operator that no longer fits.
 */
#include "settings/conditioncells.h"

#include "db/rows/choicelists.h"
#include "db/settings/tablesettings.h"
#include "grid/cells/listgrid.h"
#include "grid/columns/columnlookup.h"
#include "grid/dialogs/listeditor.h"
#include "grid/filters/filterlists.h"
#include "ui/grid/griddropdown.h"

using namespace Qt::StringLiterals;

namespace {

const QString fieldField = u"Field"_s;
const QString opField = u"Op"_s;
const QString valueField = u"Value"_s;
const QString usualOp = u"="_s;

}  // namespace

ListColumn ConditionCells::FieldColumn() {
    return {.field = fieldField, .caption = u"Поле"_s, .width = 2250};
}

ListColumn ConditionCells::OpColumn() {
    return {.field = opField,
            .caption = u"Условие"_s,
            .width = 1950,
            .onlyListed = true,
            .defaultValue = usualOp};
}

ListColumn ConditionCells::ValueColumn() {
    return {.field = valueField, .caption = u"Значение"_s, .width = 2400};
}

// The list becomes the parent and so the owner. The table is passed as a function, asked anew at
// each use, so the list may turn to another table in the meantime.
ConditionCells::ConditionCells(ListEditor& list, std::function<QString()> table)
    : QObject(&list), m_list(list), m_table(std::move(table)), m_fields(new GridDropDown(this)) {
    // The list may have been built without a value column.
    if (GridColumn* value = FindFieldColumn(list.Grid(), valueField)) {
        value->SetDataWidth(255);
        if (IsOnForUser(u"FilterLookups"_s))
            value->Items().SetPresentation(ValueItems::Combo);
    }
    connect(&list, &ListEditor::CurrentChanged, this, &ConditionCells::OfferFields);
    connect(&list, &ListEditor::CellOpening, this, &ConditionCells::FillList);
    connect(&list, &ListEditor::CellChanged, this, &ConditionCells::FollowChange);
}

void ConditionCells::OfferFields() {
    const QString table = m_table();
    // Binding is repeated only for another table. The test of the data source makes sure that the
    // first call binds.
    if (table == m_offeredTable && m_fields->DataSource())
        return;
    m_offeredTable = table;
    BindDropDownToRecordset(
        m_list.Column(fieldField), *m_fields,
        GetFieldCaptionsRecordset(table,
                                  {.text = true, .numeric = true, .boolean = true, .date = true}));
}

void ConditionCells::FillList(GridColumn& column) {
    if (column.DataField() == opField)
        FillFilterOperators(m_list.Grid(), {.name = m_table()});
    else if (column.DataField() == valueField && column.Items().IsCombo())
        FillFilterValueList(m_list.Grid(), {.name = m_table()});
}

void ConditionCells::FollowChange(const GridColumn& column) {
    OfferFields();
    GridColumn* op = FindFieldColumn(m_list.Grid(), opField);
    if (!op || column.DataField() != fieldField)
        return;
    // The operators must be refilled before the search below, which would otherwise look through
    // the previous field's list.
    FillList(*op);
    // An operator that is also listed for the new field is kept. If it isn't found, Find gives a
    // negative index and the cell falls back to the equals sign.
    if (op->Items().Find(op->Value()) < 0)
        op->SetValue(usualOp);
}
