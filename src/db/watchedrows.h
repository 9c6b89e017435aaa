#pragma once

#include "data/recordset.h"

#include <memory>

/// The rows of a query, which know whether somebody has written since what they depend on.
class WatchedRows {
public:
    WatchedRows() = default;
    /// `dataVersion` is the connection's from before the rows were read.
    WatchedRows(std::shared_ptr<Recordset> rows, qint64 dataVersion)
        : m_rows(std::move(rows)), m_dataVersion(dataVersion) {}

    const std::shared_ptr<Recordset>& Rows() const { return m_rows; }
    /// Returns false when the query may give other rows or another order now, or other values when
    /// its rows are read-only. This program's own writes count only when they touched a table or
    /// field that the query depends on, and any write of others counts. Always returns false on a
    /// server, which doesn't tell of writes. Reads no rows.
    bool AreUpToDate() const;

private:
    std::shared_ptr<Recordset> m_rows;
    qint64 m_dataVersion = 0;
};
