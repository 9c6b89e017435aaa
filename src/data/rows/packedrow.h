#pragma once

#include <QByteArray>
#include <QVariant>

#include <string_view>
#include <vector>

class Statement;

/// One row as one piece of bytes: a million wide rows fit into memory, and only what is looked at
/// is converted. Copies share it.
class PackedRow {
public:
    /// A row that isn't there: deleted, also by another user.
    PackedRow() = default;
    /// The first columns of the row where the statement stands.
    PackedRow(const Statement& statement, int columns);
    explicit PackedRow(const std::vector<QVariant>& values);

    bool IsGone() const { return m_bytes.isEmpty(); }
    qsizetype Size() const { return m_bytes.size(); }

    /// The value as a column of that ADO type shows it.
    QVariant Value(int column, int type) const;
    bool IsNull(int column) const;
    /// For columns that hold keys.
    qint64 Whole(int column) const;
    /// Numbers, dates and yes/no as they lie there, and texts in UTF-8: for sorting, which looks at
    /// a million of them.
    double Number(int column) const;
    std::string_view Text(int column) const;

private:
    const char* Cell(int column) const;

    QByteArray m_bytes;
};
