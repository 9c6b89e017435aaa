#pragma once

#include "db/recordview.h"

class GridControl;
class GridColumn;
struct TableIdentity;

/// Gives formulas and other texts with field references access to the current record of a grid.
class GridRecordView : public RecordView {
public:
    GridRecordView(const TableIdentity& table, GridControl& grid) : m_table(table), m_grid(grid) {}

    QString DbTable() const override;
    QString BaseDbTable() const override;
    Recordset* Rows() const override;
    bool IsAddingRow() const override;
    bool IsEditing() const override;
    bool HasFields() const override;
    QStringList DataFields() const override;
    std::optional<ViewField> FindField(const QString& dataField) const override;
    std::optional<ViewField> FindFieldByCaption(const QString& caption) const override;
    void ShowField(const QString& dataField) override;

private:
    std::optional<ViewField> Find(const QString& text,
                                  QString (GridColumn::*property)() const) const;

    const TableIdentity& m_table;
    GridControl& m_grid;
};
