#pragma once

#include "data/rows/rowstore.h"

/// Rows that exist only in memory and can be changed there. Texts may be longer than the size of
/// their column.
class ListRows : public RowStore {
public:
    explicit ListRows(RowColumns columns, std::vector<PackedRow> rows = {})
        : m_columns(std::move(columns)), m_rows(std::move(rows)) {}

    const RowColumns& Columns() const override { return m_columns; }
    quint32 Size() override { return quint32(m_rows.size()); }
    PackedRow Row(quint32 row, const Neighbours&) override { return m_rows[row]; }

    bool IsUpdatable() const override { return true; }
    bool IsWritable(int, const PackedRow&) const override { return true; }
    void Save(quint32 row, const PackedRow& read, const RowChanges& changes,
              const SaveHooks& hooks) override;
    quint32 Add(const RowChanges& changes, const SaveHooks& hooks) override;
    void Delete(quint32 row) override;

private:
    PackedRow Changed(const PackedRow& row, const RowChanges& changes) const;

    RowColumns m_columns;
    std::vector<PackedRow> m_rows;
};
