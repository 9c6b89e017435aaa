#pragma once

#include "data/recordset.h"

#include <QAbstractTableModel>
#include <QVariant>

#include <memory>

struct GridParts;

/// The lines of a grid: the rows of its recordset, a new row while there is one, and the empty
/// line. Stores no values: each is read when it is painted.
class GridModel : public QAbstractTableModel {
    Q_OBJECT

public:
    explicit GridModel(GridParts& parts);

    void Attach(std::shared_ptr<Recordset> rows);
    const std::shared_ptr<Recordset>& Rows() const { return m_rows; }
    bool IsOpen() const { return m_rows && m_rows->GetState() == Recordset::IsOpen; }

    int Records() const;
    /// Returns -1 when there is none.
    int EmptyLine() const;
    /// Returns the line of the recordset's current or new row, or -1 when there is none.
    int CurrentLine() const;
    /// Returns the value of a field, or Empty on the empty line and for an unknown field.
    QVariant Value(int line, int field) const;
    /// Returns Null when the line has no saved row.
    QVariant Bookmark(int line) const;

    /// Must be called when the empty line may have appeared or disappeared.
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
