#pragma once

#include <QtGlobal>

#include <limits>
#include <memory>
#include <vector>

class Statement;

/// The keys of many rows, with `width` numbers for each. They are stored in blocks, since a vector
/// needs twice the memory while it grows.
class RowKeys {
public:
    /// Stands for the key of a missing row in an outer join.
    static constexpr qint64 none = std::numeric_limits<qint64>::min();

    explicit RowKeys(int width) : m_width(width) {}

    /// Appends the keys of all rows that the statement returns.
    void Read(Statement& statement);
    void Append(const std::vector<qint64>& keys);
    /// Sorts by the first key, then by the next ones.
    void Sort();

    int Width() const { return m_width; }
    quint32 Size() const { return m_size; }
    const qint64* operator[](quint32 row) const {
        return &m_blocks[row / blockRows][size_t(row % blockRows) * m_width];
    }
    /// Returns the numbers of the rows in the order of their keys.
    std::vector<quint32> Ascending() const;
    /// Return whether the keys of a row are equal to `keys`, or less.
    bool Equal(quint32 row, const qint64* keys) const;
    bool Less(quint32 row, const qint64* keys) const;

private:
    static constexpr quint32 blockRows = 4096;

    qint64* Add();
    /// Returns whether the first keys are sorted already, as after a scan of the table.
    bool IsAscending() const;
    /// Sorts by setting one bit for each key, which takes only milliseconds for a million keys.
    /// Returns false when the keys have gaps that are too large for that.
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
    /// Returns the index of the row in the original list, or `missing`.
    quint32 Find(const qint64* keys) const;

private:
    RowKeys m_keys;
    std::vector<quint32> m_ascending;
    mutable size_t m_last = 0;  ///< an index of `m_ascending`
};
