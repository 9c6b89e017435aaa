#pragma once

#include "db/tableview.h"

class GridControl;
class GridColumn;
struct TableIdentity;

/// Gives formulas and other texts with field references access to the current record of a grid.
class GridRecordView : public TableView {
public:
    GridRecordView(const TableIdentity& table, GridControl& grid) : m_table(table), m_grid(grid) {}

    QString DbTable() const override;
    QString BaseDbTable() const override;
    Recordset* Rows() const override;
    QString MatchingSql() const override;
    bool IsAddingRow() const override;
    bool IsEditing() const override;
    bool HasFields() const override;
    QStringList DataFields() const override;
    std::optional<ViewField> FindField(const QString& dataField) const override;
    std::optional<ViewField> FindFieldByCaption(const QString& caption) const override;
    void ShowField(const QString& dataField) override;

    /// Must be called when the grid gets rows. An empty text stands for the query of these rows.
    void SetMatchingSql(const QString& sql) { m_matchingSql = sql; }

private:
    std::optional<ViewField> Find(const QString& text,
                                  QString (GridColumn::*property)() const) const;

    const TableIdentity& m_table;
    GridControl& m_grid;
    QString m_matchingSql;
};
