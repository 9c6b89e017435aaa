#pragma once

#include "data/recordset.h"
#include "db/recordview.h"

/// Gives formulas and conditions the current row of a recordset where no window shows it.
class StoredRecord final : public RecordView {
public:
    StoredRecord(const QString& table, Recordset& rows) : m_table(table), m_rows(rows) {}

    QString DbTable() const override { return m_table; }
    QString BaseDbTable() const override;
    Recordset* Rows() const override { return &m_rows; }
    bool IsAddingRow() const override { return false; }
    bool HasFields() const override { return true; }
    std::optional<ViewField> FindField(const QString& dataField) const override;
    std::optional<ViewField> FindFieldByCaption(const QString& caption) const override;

private:
    const QString m_table;
    Recordset& m_rows;
};
