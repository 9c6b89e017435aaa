#pragma once

#include "ui/grid/gridcolumn.h"

#include <QList>

struct GridParts;
class Recordset;

/// What a change of a column asks the grid to do.
enum GridChange : int {
    CellsChange = 1,
    HeadingChange = 2,
    FooterChange = 4,
    PlacesChange = 8,  ///< widths, order, visible ones
    FieldChange = 16,
};

/// The columns of a grid, by their index and in their order on screen.
class GridColumns {
public:
    explicit GridColumns(GridParts& parts);
    ~GridColumns();
    Q_DISABLE_COPY_MOVE(GridColumns)

    int Count() const { return int(m_columns.size()); }
    GridColumn& operator[](int index) const { return *m_columns[index]; }
    /// -1 once it is removed.
    int IndexOf(const GridColumn& column) const { return int(m_columns.indexOf(&column)); }
    GridColumn* Find(const QString& key) const;
    static int FieldOf(const GridColumn& column) { return column.m_field.number; }
    static int TypeOf(const GridColumn& column) { return column.m_field.type; }

    const QList<GridColumn*>& InOrder() const { return m_order; }
    void Move(GridColumn& column, int order);
    const QList<GridColumn*>& Grouped() const { return m_grouped; }
    void Group(const QList<GridColumn*>& columns);
    /// As they stand on screen: the grouped ones first. Hidden ones are in their places.
    QList<GridColumn*> OnScreen() const;
    /// The first the cursor can stand on from that place on screen; nothing when there is none.
    GridColumn* FocusableFrom(qsizetype place, int step) const;

    bool IsEmptyState() const;
    void Clear();
    GridColumn& Add(const QString& field, const QString& caption);
    void Remove(GridColumn& column);
    /// One for each field but pictures.
    void MakeFrom(Recordset& rows);
    /// Finds the fields of the recordset, which may be other ones now.
    void Link(Recordset* rows);

private:
    GridColumn& Append(const QString& field, const QString& caption);
    void Retire(GridColumn& column);

    GridParts& m_parts;
    QList<GridColumn*> m_columns;
    QList<GridColumn*> m_order;
    QList<GridColumn*> m_grouped;
};
