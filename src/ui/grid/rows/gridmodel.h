#pragma once

#include "data/recordset.h"

#include <QAbstractTableModel>
#include <QVariant>

#include <memory>

struct GridParts;

/// The lines of a grid: the rows of its recordset, the new row while there is one, and the empty
/// line. Nothing is kept here, each value is read when it is drawn.
class GridModel : public QAbstractTableModel {
    Q_OBJECT

public:
    explicit GridModel(GridParts& parts);

    void Attach(std::shared_ptr<Recordset> rows);
    const std::shared_ptr<Recordset>& Rows() const { return m_rows; }
    bool IsOpen() const { return m_rows && m_rows->GetState() == Recordset::IsOpen; }

    int Records() const;
    /// -1 when there is none.
    int EmptyLine() const;
    /// Of the recordset's current row or new row, -1 when there is none.
    int CurrentLine() const;
    /// Of a field; nothing on the empty line and without such a field.
    QVariant Value(int line, int field) const;
    /// Null where there is no saved row.
    QVariant Bookmark(int line) const;

    /// The empty line may have come or gone.
    void Recount();
    void ColumnsChanged();

    // For the view and screen readers.
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

private:
    bool HasEmptyLine() const;
    int WantedLines() const;
    void StartAnew();
    void MoveRow();
    void ShowRow();
    void AddRow();
    void RemoveRow(qint64 position);
    void ShowOtherRows();

    GridParts& m_parts;
    std::shared_ptr<Recordset> m_rows;
    int m_lines = 0;
    int m_columns = 0;
};
