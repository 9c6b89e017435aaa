/*
 * Stores integer keys of a fixed width in blocks, sorts them and finds rows by them. `Add` hands
 * out uninitialized space for one row, which its caller must fill completely. `KeyIndex` leaves
 * the keys where they are and sorts row numbers instead, so that `Find` can return the number that
 * a row had when the index was built.
 */
#include "data/rows/rowkeys.h"

#include "data/sqlite/statement.h"

#include <algorithm>
#include <numeric>

void RowKeys::Read(Statement& statement) {
    while (statement.Step()) {
        qint64* keys = Add();
        for (int i = 0; i < m_width; ++i) {
            keys[i] = statement.Int64(i);
            // Null is read as 0. The type is checked only for zeros, since this loop runs for a
            // million rows.
            if (keys[i] == 0 && statement.IsNull(i))
                keys[i] = none;
        }
    }
}

void RowKeys::Append(const std::vector<qint64>& keys) {
    std::copy(keys.begin(), keys.end(), Add());
}

qint64* RowKeys::Add() {
    const quint32 row = m_size++;
    // Row 4096 opens the second block. Full blocks are never moved, so pointers to earlier rows
    // stay valid.
    if (row % blockRows == 0)
        m_blocks.push_back(std::make_unique_for_overwrite<qint64[]>(size_t(blockRows) * m_width));
    return &m_blocks.back()[size_t(row % blockRows) * m_width];
}

void RowKeys::Sort() {
    if (m_width == 1 && (IsAscending() || SortDense()))
        return;
    RowKeys sorted(m_width);
    for (const quint32 row : Ascending())
        std::copy_n((*this)[row], m_width, sorted.Add());
    *this = std::move(sorted);
}

bool RowKeys::IsAscending() const {
    for (quint32 row = 1; row < m_size; ++row) {
        if (*(*this)[row] < *(*this)[row - 1])
            return false;
    }
    return true;
}

// The keys 7, 3 and 5 have a range of 4 and set the bits 0, 2 and 4, which are read back as 3, 5
// and 7. Equal keys share a bit, so the count is too low and the general sort must do it. `Sort`
// doesn't come here with an empty list, since that counts as ascending.
bool RowKeys::SortDense() {
    qint64 least = std::numeric_limits<qint64>::max(), greatest = none;
    for (quint32 row = 0; row < m_size; ++row) {
        least = std::min(least, *(*this)[row]);
        greatest = std::max(greatest, *(*this)[row]);
    }
    // Unsigned, since the distance can exceed a qint64, for example when `none` is among the keys.
    // The limit below also keeps `range + 1` from overflowing.
    const quint64 range = quint64(greatest) - quint64(least);
    if (range / 8 > m_size)
        return false;
    std::vector<bool> marks(range + 1);
    for (quint32 row = 0; row < m_size; ++row)
        marks[*(*this)[row] - least] = true;
    if (quint32(std::ranges::count(marks, true)) != m_size)
        return false;
    RowKeys sorted(1);
    for (quint64 i = 0; i <= range; ++i) {
        if (marks[i])
            *sorted.Add() = least + qint64(i);
    }
    *this = std::move(sorted);
    return true;
}

std::vector<quint32> RowKeys::Ascending() const {
    std::vector<quint32> rows(m_size);
    std::iota(rows.begin(), rows.end(), 0);
    const auto less = [this](quint32 left, quint32 right) { return Less(left, (*this)[right]); };
    if (!std::ranges::is_sorted(rows, less))
        std::ranges::sort(rows, less);
    return rows;
}

bool RowKeys::Equal(quint32 row, const qint64* keys) const {
    return std::equal(keys, keys + m_width, (*this)[row]);
}

bool RowKeys::Less(quint32 row, const qint64* keys) const {
    const qint64* own = (*this)[row];
    return std::lexicographical_compare(own, own + m_width, keys, keys + m_width);
}

KeyIndex::KeyIndex(RowKeys keys) : m_keys(std::move(keys)), m_ascending(m_keys.Ascending()) {}

quint32 KeyIndex::Find(const qint64* keys) const {
    const auto less = [this](quint32 row, const qint64* wanted) {
        return m_keys.Less(row, wanted);
    };
    // Rows are mostly looked up in the order of their keys, so the next one is at the same place as
    // the last one or directly behind it.
    const auto isHere = [&](size_t place) {
        // True for the place that lower_bound would return, so the shortcuts and the search agree
        // even on keys that occur twice or not at all.
        return place < m_ascending.size() && !less(m_ascending[place], keys) &&
               (place == 0 || less(m_ascending[place - 1], keys));
    };
    if (isHere(m_last + 1))
        ++m_last;
    else if (!isHere(m_last))
        m_last = std::lower_bound(m_ascending.begin(), m_ascending.end(), keys, less) -
                 m_ascending.begin();
    // After a miss, `m_last` is the place of the next higher key.
    const bool found = m_last < m_ascending.size() && m_keys.Equal(m_ascending[m_last], keys);
    return found ? m_ascending[m_last] : missing;
}
