#pragma once

#include "data/rows/queryreader.h"
#include "data/rows/rowstore.h"

#include <optional>

/// Read-only rows of a query. They are read when they are first needed, or just before this
/// connection changes one of their tables, and then stay as they are.
class SnapshotRows : public RowStore, private PendingRows {
public:
    explicit SnapshotRows(std::unique_ptr<QueryReader> reader);
    ~SnapshotRows() override;

    const RowColumns& Columns() const override { return m_reader->Columns(); }
    bool IsAlive() const override { return m_isLoaded || m_reader->IsAlive(); }
    bool IsUpToDate() const override;
    quint32 Size() override { return quint32(Loaded().size()); }
    PackedRow Row(quint32 row, const Neighbours&) override { return Loaded()[row]; }
    QVariant Value(const PackedRow& row, int column) override;

private:
    bool ComeFrom(const QString& table) const override;
    void LoadNow() override;
    const std::vector<PackedRow>& Loaded();
    void Load();

    std::unique_ptr<QueryReader> m_reader;
    /// True for rows with pictures. They are read by their keys, so that the pictures can be read
    /// later.
    bool m_byKeys = false;
    bool m_isLoaded = false;
    std::vector<PackedRow> m_rows;
    std::optional<DbError> m_failure;
};
