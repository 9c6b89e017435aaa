#pragma once

#include "data/rows/rowstore.h"

#include <optional>
#include <vector>

/// The rows that one recordset shows, in its order: all of the store, or a list when they are
/// filtered or sorted.
///
/// Places count from 0. A deleted row leaves its place empty, so whoever stands there goes on from
/// it. Positions are what callers see: from 1, without the empty places.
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

    /// Of an empty place: the position that its row had.
    qint64 Position(qint64 place) const;
    qint64 PlaceAt(qint64 position) const;
    /// The first place from there on, one `step` after the other, whose row meets the test.
    std::optional<qint64> Find(qint64 from, int step,
                               const std::function<bool(quint32)>& meets) const;
    /// The rows that are read together with the one at that place.
    std::vector<quint32> PageOf(qint64 place) const;

    /// The store has a new row, or one less.
    void Append(quint32 row);
    void Remove(quint32 row);

private:
    qint64 Places() const { return m_rows ? qint64(m_rows->size()) : m_store->Size(); }
    const std::vector<quint32>& Empty() const { return m_rows ? m_empty : m_store->Deleted(); }

    RowStore* m_store = nullptr;
    std::optional<std::vector<quint32>> m_rows;
    std::vector<quint32> m_empty;  ///< places of the list, ascending
};
