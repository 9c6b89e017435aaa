#pragma once

#include "data/rows/rowstore.h"

#include <optional>
#include <vector>

/// The rows that one recordset shows, in its order: all rows of the store, or a list of them when
/// they are filtered or sorted.
///
/// Places count from 0 and include deleted rows, so that a recordset whose current row was deleted
/// can go on from there. Positions are for callers: they count from 1 and leave out deleted rows.
class RowOrder {
public:
    RowOrder() = default;
    explicit RowOrder(RowStore& store) : m_store(&store) {}
    RowOrder(RowStore& store, std::vector<quint32> rows)
        : m_store(&store), m_rows(std::move(rows)) {}

    qint64 Count() const { return Places() - qint64(Empty().size()); }
    bool HasRow(qint64 place) const;
    quint32 Row(qint64 place) const { return m_rows ? (*m_rows)[place] : quint32(place); }
    std::optional<qint64> PlaceOf(quint32 row) const;

    /// For a deleted row it returns the position that the row had.
    qint64 Position(qint64 place) const;
    qint64 PlaceAt(qint64 position) const;
    /// Returns the first place whose row passes the test, or null. `step` is 1 or -1.
    std::optional<qint64> Find(qint64 from, int step,
                               const std::function<bool(quint32)>& meets) const;
    /// Returns the rows that should be read together with the one at that place.
    std::vector<quint32> PageOf(qint64 place) const;

    /// Called when the store has a new row, or has lost one.
    void Append(quint32 row);
    void Remove(quint32 row);

private:
    qint64 Places() const { return m_rows ? qint64(m_rows->size()) : m_store->Size(); }
    const std::vector<quint32>& Empty() const { return m_rows ? m_empty : m_store->Deleted(); }

    RowStore* m_store = nullptr;
    std::optional<std::vector<quint32>> m_rows;
    std::vector<quint32> m_empty;  ///< places of deleted rows in the list, ascending
};
