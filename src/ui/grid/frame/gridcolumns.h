#pragma once

#include "ui/grid/gridcolumn.h"

#include <QList>

struct GridParts;
class Recordset;

/// Says what the grid must update after a column has changed.
enum GridChange : int {
    CellsChange = 1,
    HeadingChange = 2,
    FooterChange = 4,
    PlacesChange = 8,  ///< widths, order and visibility
    FieldChange = 16,
};

/// The columns of a grid, by index and in their order on screen.
class GridColumns {
public:
    explicit GridColumns(GridParts& parts);
    ~GridColumns();
    Q_DISABLE_COPY_MOVE(GridColumns)

    int Count() const { return int(m_columns.size()); }
    GridColumn& operator[](int index) const { return *m_columns[index]; }
    /// Returns -1 for a column that was removed.
    int IndexOf(const GridColumn& column) const { return int(m_columns.indexOf(&column)); }
    GridColumn* Find(const QString& key) const;
    static int FieldOf(const GridColumn& column) { return column.m_field.number; }
    static int TypeOf(const GridColumn& column) { return column.m_field.type; }

    const QList<GridColumn*>& InOrder() const { return m_order; }
    void Move(GridColumn& column, int order);
    const QList<GridColumn*>& Grouped() const { return m_grouped; }
    void Group(const QList<GridColumn*>& columns);
    /// Returns the columns in their order on screen, with the grouped ones first. Hidden columns
    /// are included.
    QList<GridColumn*> OnScreen() const;
    /// Returns the first column that the cursor can enter, beginning at `place` and going left or
    /// right by `step`. Returns null when there is none.
    GridColumn* FocusableFrom(qsizetype place, int step) const;

    /// Returns whether the grid has only the two columns that it shows without data.
    bool IsEmptyState() const;
    void Clear();
    GridColumn& Add(const QString& field, const QString& caption);
    void Remove(GridColumn& column);
    /// Creates a column for each field except pictures.
    void MakeFrom(Recordset& rows);
    /// Finds each column's field in the recordset, which may have changed.
    void Link(Recordset* rows);

private:
    GridColumn& Append(const QString& field, const QString& caption);
    void Retire(GridColumn& column);

    GridParts& m_parts;
    QList<GridColumn*> m_columns;
    QList<GridColumn*> m_order;
    QList<GridColumn*> m_grouped;
};
