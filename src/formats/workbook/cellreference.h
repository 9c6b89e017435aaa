#pragma once

#include <QString>

#include <optional>

constexpr int MaxSheetRows = 1'048'576;
constexpr int MaxSheetColumns = 16'384;

/// Returns "A" for 0 and 1, "AA" for 27, and an empty text for a negative number.
QString GetExcelColumnName(int column);
/// Returns 0 when the letters name no column.
int GetExcelColumnNumber(QStringView letters);

/// Rows and columns count from 1.
struct CellAddress {
    int row = 1;
    int column = 1;

    /// Reads "B7" and "$B$7".
    static std::optional<CellAddress> FromText(QStringView text);
    QString ToText() const;
    auto operator<=>(const CellAddress&) const = default;
};

struct CellRange {
    CellAddress first;
    CellAddress last;

    /// Reads "A1:B7", and "B7" as a range of one cell.
    static std::optional<CellRange> FromText(QStringView text);
    QString ToText() const;
    bool Contains(CellAddress cell) const { return Intersects({cell, cell}); }
    bool Intersects(const CellRange& other) const;
};

/// Says where rows end up when others are inserted or deleted.
struct RowShift {
    int row;    ///< The first row that is inserted or deleted.
    int count;  ///< Negative for deleted rows.

    struct Span {
        int first;
        int last;
    };

    /// A span across inserted rows grows. Returns nothing when all its rows are deleted.
    std::optional<Span> Apply(Span span) const;
    /// A deleted row gives the row that takes its place.
    int Apply(int oldRow) const;
};
