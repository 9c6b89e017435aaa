#include "grid/columns/gridrecordview.h"

#include "db/tables/fields.h"
#include "db/tables/tableidentity.h"
#include "grid/columns/columnstate.h"
#include "ui/grid/gridcontrol.h"

#include <algorithm>

QString GridRecordView::DbTable() const {
    return m_table.name;
}

QString GridRecordView::BaseDbTable() const {
    return m_table.baseTable;
}

Recordset* GridRecordView::Rows() const {
    return m_grid.DataSource().get();
}

QString GridRecordView::MatchingSql() const {
    const Recordset* rows = Rows();
    if (!rows || rows->GetState() != Recordset::IsOpen)
        return {};
    return m_matchingSql.isEmpty() ? rows->Source() : m_matchingSql;
}

bool GridRecordView::IsAddingRow() const {
    return m_grid.GetAddState() != GridControl::NotAdding;
}

bool GridRecordView::IsEditing() const {
    return m_grid.EditActive();
}

bool GridRecordView::HasFields() const {
    return m_grid.HasDataColumns();
}

QStringList GridRecordView::DataFields() const {
    QStringList fields;
    for (const GridColumn* column : m_grid.ColumnsInOrder())
        fields += column->DataField();
    fields.removeAll({});
    return fields;
}

std::optional<ViewField> GridRecordView::Find(const QString& text,
                                              QString (GridColumn::*property)() const) const {
    const QList<GridColumn*> columns = m_grid.ColumnsInOrder();
    const auto found = std::ranges::find_if(
        columns, [&](const GridColumn* column) { return (column->*property)() == text; });
    if (text.isEmpty() || found == columns.end())
        return {};
    const GridColumn& column = **found;
    return ViewField{.dataField = column.DataField(),
                     .caption = column.Caption(),
                     .value = column.Value(),
                     .type = GetFieldTypeInRecordset(Rows(), column.DataField()),
                     .footer = column.FooterValue()};
}

std::optional<ViewField> GridRecordView::FindField(const QString& dataField) const {
    return Find(dataField, &GridColumn::DataField);
}

std::optional<ViewField> GridRecordView::FindFieldByCaption(const QString& caption) const {
    return Find(caption, &GridColumn::Caption);
}

void GridRecordView::ShowField(const QString& dataField) {
    if (GridColumn* column = m_grid.FindColumn(dataField))
        SetColumnVisible(*column, true);
}
