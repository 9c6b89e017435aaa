#pragma once

#include <QtGlobal>

#include <limits>
#include <memory>
#include <vector>

class Statement;

/// The keys of many rows, `width` numbers each, in blocks: a list that doubles while it grows would
/// need the memory twice.
class RowKeys {
public:
    /// The key where an outer join found no row.
    static constexpr qint64 none = std::numeric_limits<qint64>::min();

    explicit RowKeys(int width) : m_width(width) {}

    /// Appends the keys that the statement gives, to its end.
    void Read(Statement& statement);
    void Append(const std::vector<qint64>& keys);
    /// Ascending by the first key, then by the next ones.
    void Sort();

    int Width() const { return m_width; }
    quint32 Size() const { return m_size; }
    const qint64* operator[](quint32 row) const {
        return &m_blocks[row / blockRows][size_t(row % blockRows) * m_width];
    }
    /// The rows in the order of their keys.
    std::vector<quint32> Ascending() const;
    /// Whether the keys of a row equal, or come before, those others.
    bool Equal(quint32 row, const qint64* keys) const;
    bool Less(quint32 row, const qint64* keys) const;

private:
    static constexpr quint32 blockRows = 4096;

    qint64* Add();
    /// Returns whether the first keys are in order already, as they are when the table was scanned.
    bool IsAscending() const;
    /// Counters leave few gaps: marked on a strip of bits, a million keys are sorted in
    /// milliseconds. False when the keys lie too far apart for that.
    bool SortDense();

    int m_width;
    quint32 m_size = 0;
    std::vector<std::unique_ptr<qint64[]>> m_blocks;
};

/// Finds rows among many by their keys.
class KeyIndex {
public:
    static constexpr quint32 missing = std::numeric_limits<quint32>::max();

    explicit KeyIndex(RowKeys keys);

    quint32 Size() const { return m_keys.Size(); }
    /// The place in the list that the index was made of, or `missing`.
    quint32 Find(const qint64* keys) const;

private:
    RowKeys m_keys;
    std::vector<quint32> m_ascending;
    mutable size_t m_last = 0;  ///< in `m_ascending`
};
