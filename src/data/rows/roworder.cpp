/*
 * Translates between places, positions and row numbers. Without a list, a place is the row number
 * itself and the store's deleted rows are the empty places. With a list, deleted rows stay in
 * `m_rows` and their places are noted in `m_empty`, so the places of other rows don't shift.
 */
#include "data/rows/roworder.h"

#include <algorithm>

bool RowOrder::HasRow(qint64 place) const {
    return place >= 0 && place < Places() && !std::ranges::binary_search(Empty(), quint32(place));
}

std::optional<qint64> RowOrder::PlaceOf(quint32 row) const {
    if (!m_rows)
        return row;
    const auto found = std::ranges::find(*m_rows, row);
    return found == m_rows->end() ? std::nullopt : std::optional(found - m_rows->begin());
}

qint64 RowOrder::Position(qint64 place) const {
    const auto before = std::ranges::lower_bound(Empty(), quint32(place)) - Empty().begin();
    return place - before + 1;
}

// Reverses `Position`. With places 2 and 5 empty, position 5 is place 6: there are 2 and 4 rows
// before the empty places, both fewer than 5, so the result is 5 - 1 + 2.
qint64 RowOrder::PlaceAt(qint64 position) const {
    const std::vector<quint32>& empty = Empty();
    // The parameter must be a reference, since its address gives the index in `empty`.
    const auto comesBefore = [&](const quint32& place) {
        const qint64 emptyBefore = &place - empty.data();
        return place - emptyBefore < position;
    };
    const auto after = std::partition_point(empty.begin(), empty.end(), comesBefore);
    return position - 1 + (after - empty.begin());
}

std::optional<qint64> RowOrder::Find(qint64 from, int step,
                                     const std::function<bool(quint32)>& meets) const {
    const qint64 places = Places();
    from = step > 0 ? std::max(from, qint64(0)) : std::min(from, places - 1);
    for (qint64 place = from; place >= 0 && place < places; place += step) {
        // The test runs first, so it is also given the numbers of deleted rows.
        if (meets(Row(place)) && HasRow(place))
            return place;
    }
    return {};
}

std::vector<quint32> RowOrder::PageOf(qint64 place) const {
    constexpr qint64 pageRows = 100;
    const qint64 first = place - place % pageRows;
    std::vector<quint32> rows;
    for (qint64 i = first; i < std::min(first + pageRows, Places()); ++i) {
        if (HasRow(i))
            rows.push_back(Row(i));
    }
    return rows;
}

void RowOrder::Append(quint32 row) {
    if (m_rows)
        m_rows->push_back(row);
}

void RowOrder::Remove(quint32 row) {
    if (!m_rows)
        return;
    if (const auto place = PlaceOf(row))
        m_empty.insert(std::ranges::lower_bound(m_empty, quint32(*place)), quint32(*place));
}
