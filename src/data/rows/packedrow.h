#pragma once

#include <QByteArray>
#include <QVariant>

#include <string_view>
#include <vector>

class Statement;

/// One row in a single block of bytes, so that a million wide rows fit into memory. Values are
/// converted only when they are needed. Copies share the block.
class PackedRow {
public:
    /// Creates an empty row, which stands for a deleted one.
    PackedRow() = default;
    /// Takes the first columns of the statement's current row.
    PackedRow(const Statement& statement, int columns);
    explicit PackedRow(const std::vector<QVariant>& values);

    bool IsGone() const { return m_bytes.isEmpty(); }
    qsizetype Size() const { return m_bytes.size(); }

    /// Returns the value as the given ADO type requires.
    QVariant Value(int column, int type) const;
    bool IsNull(int column) const;
    /// Returns a whole number. Only for columns that contain keys.
    qint64 Whole(int column) const;
    /// These return numbers, dates and yes/no values as they are stored, and texts in UTF-8.
    /// Sorting uses them, since converting a million values would take too long.
    double Number(int column) const;
    std::string_view Text(int column) const;

private:
    const char* Cell(int column) const;

    QByteArray m_bytes;
};
