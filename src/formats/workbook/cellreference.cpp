/*
 * Converts between cell addresses as text and as numbers, and moves row numbers when rows are
 * inserted or deleted. Ranges are read and written through CellAddress, which relies on the two
 * column functions.
 */
#include "formats/workbook/cellreference.h"

#include <algorithm>

QString GetExcelColumnName(int column) {
    QString letters;
    // Letters count from 1 with no zero digit, hence `rest - 1`: 28 gives B, then 27 / 26 = 1
    // gives A, so "AB".
    for (int rest = column == 0 ? 1 : column; rest > 0; rest = (rest - 1) / 26)
        letters.prepend(QChar(u'A' + (rest - 1) % 26));
    return letters;
}

int GetExcelColumnNumber(QStringView letters) {
    int column = 0;
    for (const QChar character : letters) {
        const char16_t letter = character.toUpper().unicode();
        column = column * 26 + (letter - u'A' + 1);
        // Checking at each letter keeps long input from overflowing. "XFD" gives 16384, the last
        // column allowed.
        if (letter < u'A' || letter > u'Z' || column > MaxSheetColumns)
            return 0;
    }
    return column;
}

std::optional<CellAddress> CellAddress::FromText(QStringView text) {
    const QString plain = text.toString().remove(u'$');
    const auto digits = std::ranges::find_if(plain, [](QChar c) { return c.isDigit(); });
    const CellAddress cell{QStringView(digits, plain.end()).toInt(),
                           GetExcelColumnNumber(QStringView(plain.begin(), digits))};
    // `toInt` gives 0 for missing or malformed digits, so "B" and "B7x" fail here, as does "7"
    // without letters.
    if (cell.row < 1 || cell.row > MaxSheetRows || cell.column == 0)
        return {};
    return cell;
}

QString CellAddress::ToText() const {
    return GetExcelColumnName(column) + QString::number(row);
}

std::optional<CellRange> CellRange::FromText(QStringView text) {
    const qsizetype colon = text.indexOf(u':');
    const auto first = CellAddress::FromText(colon < 0 ? text : text.first(colon));
    // Without a colon the index is -1, so the slice is the whole text and both corners are equal.
    const auto last = CellAddress::FromText(text.sliced(colon + 1));
    if (!first || !last)
        return {};
    return CellRange{*first, *last};
}

QString CellRange::ToText() const {
    return first == last ? first.ToText() : first.ToText() + u':' + last.ToText();
}

// Expects `first` to be the upper left corner in both ranges.
bool CellRange::Intersects(const CellRange& other) const {
    return first.row <= other.last.row && other.first.row <= last.row &&
           first.column <= other.last.column && other.first.column <= last.column;
}

// With rows 5 to 7 deleted, 3–6 becomes 3–4 and 6–9 becomes 5–6. For 5–7 the ends cross as 5 and
// 4, so nothing is left.
std::optional<RowShift::Span> RowShift::Apply(Span span) const {
    const bool lastIsDeleted = span.last >= row && span.last < row - count;
    // A span down to the sheet's last row means "all the rest" and keeps that end.
    const int last = span.last == MaxSheetRows ? MaxSheetRows
                     : lastIsDeleted           ? row - 1
                                               : Apply(span.last);
    const int first = Apply(span.first);
    if (first > last)
        return {};
    return Span{first, last};
}

int RowShift::Apply(int oldRow) const {
    // The lower bound catches deleted rows, the upper one rows pushed off the sheet.
    return oldRow < row ? oldRow : std::clamp(oldRow + count, row, MaxSheetRows);
}
