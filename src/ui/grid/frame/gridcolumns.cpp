#include "ui/grid/frame/gridcolumns.h"

#include "ui/grid/gridparts.h"
#include "util/values/adotype.h"

#include <algorithm>

GridColumns::GridColumns(GridParts& parts) : m_parts(parts) {}

GridColumns::~GridColumns() {
    qDeleteAll(m_columns);
}

GridColumn* GridColumns::Find(const QString& key) const {
    for (const auto property : {&GridColumn::DataField, &GridColumn::Caption}) {
        const auto found = std::ranges::find_if(
            m_columns, [&](const GridColumn* column) { return (column->*property)() == key; });
        if (found != m_columns.end() && !key.isEmpty())
            return *found;
    }
    return nullptr;
}

void GridColumns::Move(GridColumn& column, int order) {
    const int from = column.Order();
    const int to = std::clamp(order, 0, Count() - 1);
    if (from < 0 || from == to)
        return;
    m_order.move(from, to);
    m_parts.Changed(column, PlacesChange);
}

void GridColumns::Group(const QList<GridColumn*>& columns) {
    if (columns == m_grouped)
        return;
    m_grouped = columns;
    m_parts.Changed(*m_columns.front(), PlacesChange);
}

QList<GridColumn*> GridColumns::OnScreen() const {
    QList<GridColumn*> columns = m_grouped;
    std::ranges::copy_if(m_order, std::back_inserter(columns),
                         [&](GridColumn* column) { return !m_grouped.contains(column); });
    return columns;
}

GridColumn* GridColumns::FocusableFrom(qsizetype place, int step) const {
    const QList<GridColumn*> columns = OnScreen();
    for (; place >= 0 && place < columns.size(); place += step) {
        if (columns[place]->Visible() && columns[place]->AllowFocus())
            return columns[place];
    }
    return nullptr;
}

bool GridColumns::IsEmptyState() const {
    return Count() == 2 && std::ranges::all_of(m_columns, [](const GridColumn* column) {
               return column->DataField().isEmpty();
           });
}

void GridColumns::Clear() {
    while (!m_columns.isEmpty())
        Retire(*m_columns.last());
    Append({}, {});
    Append({}, {});
    m_parts.Changed(*m_columns.front(), PlacesChange | FieldChange);
}

GridColumn& GridColumns::Append(const QString& field, const QString& caption) {
    auto* column = new GridColumn(m_parts);
    column->setObjectName(field);
    column->SetCaption(caption);
    column->setParent(&m_parts.grid);
    m_columns.append(column);
    m_order.append(column);
    return *column;
}

GridColumn& GridColumns::Add(const QString& field, const QString& caption) {
    // The first column replaces the two empty ones.
    if (IsEmptyState()) {
        Retire(*m_columns[1]);
        Retire(*m_columns[0]);
    }
    GridColumn& column = Append(field, caption.isEmpty() ? field : caption);
    m_parts.Changed(column, PlacesChange | FieldChange);
    return column;
}

void GridColumns::Remove(GridColumn& column) {
    if (Count() == 1)
        return Clear();
    Retire(column);
    m_parts.Changed(*m_columns.front(), PlacesChange | FieldChange);
}

void GridColumns::Retire(GridColumn& column) {
    for (QList<GridColumn*>* list : {&m_columns, &m_order, &m_grouped})
        list->removeOne(&column);
    column.setParent(nullptr);
    m_parts.KeepForHandlers(std::shared_ptr<GridColumn>(&column));
}

void GridColumns::MakeFrom(Recordset& rows) {
    QList<GridColumn*> unused = m_columns;
    for (int i = 0; i < rows.FieldCount(); ++i) {
        if (rows.Fields(i).Type() != Ado::LongVarBinary)
            Append(rows.Fields(i).Name(), rows.Fields(i).Name());
    }
    if (Count() == unused.size())
        return;
    for (GridColumn* column : unused)
        Retire(*column);
    m_parts.Changed(*m_columns.front(), PlacesChange | FieldChange);
}

void GridColumns::Link(Recordset* rows) {
    for (GridColumn* column : m_columns) {
        const int number = rows ? rows->FieldIndex(column->DataField()) : -1;
        column->m_field = {number, number < 0 ? 0 : rows->Fields(number).Type()};
    }
}
