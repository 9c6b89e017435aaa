/*
 * Turns the rows of a sheet from an XML tree into sorted vectors, lets them be looked up, added
 * and shifted, and writes them back as text. The constructor moves the elements into a tree of its
 * own. Rows and cells keep handles into it, so a cell that nobody replaced is written from its
 * element, with its present address and style put in by `RowWriter`. Lookups are binary searches,
 * so rows must stay sorted by number and cells by column.
 */
#include "formats/workbook/sheetcells.h"

#include "formats/workbook/sheetxml.h"

#include <QRegularExpression>

#include <charconv>

using namespace Qt::StringLiterals;
using namespace SheetXml;

namespace {

using Cell = SheetCells::Cell;
using Row = SheetCells::Row;

/// How a workbook spells a character by its code.
const QRegularExpression& CharacterCode() {
    static const QRegularExpression code(u"_x([0-9A-Fa-f]{4})_"_s);
    return code;
}

Row ReadRow(pugi::xml_node element, int defaultNumber) {
    // A row's `s` counts only together with `customFormat`. A row without `r` gets the number
    // after that of the row before it.
    Row row{
        .number = element.attribute("r").as_int(defaultNumber),
        .style = element.attribute("customFormat").as_bool() ? element.attribute("s").as_int() : 0,
        .height = element.attribute("ht").as_double(),
        .hasFixedHeight = element.attribute("customHeight").as_bool(),
        .source = element};
    // Apart from `spans`, these are written from the fields of `Row` and would appear twice if the
    // element kept them. `spans` is an optional hint that added cells could make wrong.
    for (const char* name : {"r", "s", "customFormat", "ht", "customHeight", "spans"})
        element.remove_attribute(name);

    int column = 0;
    for (const pugi::xml_node source : Children(element, "c")) {
        const auto address = CellAddress::FromText(Get(source, "r"));
        // A cell without an address follows the one before it: after C comes D, and the first is
        // in A.
        column = address ? address->column : column + 1;
        Cell& cell = row.CellAt(column, source.attribute("s").as_int());
        if (source.first_child())
            cell.content = source;
    }
    return row;
}

// The number 0 is a placeholder that `Shift` replaces. A height that is not fixed is left out, as
// the new row lacks the model's contents.
Row EmptyRowLike(const Row& model) {
    Row row{.number = 0,
            .style = model.style,
            .height = model.hasFixedHeight ? model.height : 0,
            .hasFixedHeight = model.hasFixedHeight};
    for (const Cell& cell : model.cells) {
        if (cell.style != 0)
            row.cells.push_back({cell.column, cell.style});
    }
    return row;
}

/// Writes rows as text. It runs for every cell of a large export, so it builds no tree.
class RowWriter {
public:
    explicit RowWriter(const std::string& prefix) : m_prefix(prefix) {}

    /// The result is valid until the next call.
    QByteArrayView ToXml(const Row& row) {
        m_xml.clear();
        Open("row");
        Attribute("r", row.number);
        if (row.style != 0) {
            Attribute("s", row.style);
            Attribute("customFormat", 1);
        }
        if (row.height > 0)
            Attribute("ht", row.height);
        if (row.hasFixedHeight)
            Attribute("customHeight", 1);
        for (const pugi::xml_attribute kept : row.source.attributes()) {
            m_xml.append(" ").append(kept.name()).append("=\"");
            Append(Xml::Escaped(QString::fromUtf8(kept.value())));
            m_xml.append("\"");
        }
        m_xml.append(">");
        for (const Cell& cell : row.cells)
            Write(cell, row.number);
        Close("row");
        return m_xml;
    }

private:
    void Write(const Cell& cell, int row) {
        // The row may have been moved and the style changed since the element was read, so both
        // are brought up to date here.
        if (const auto* source = std::get_if<pugi::xml_node>(&cell.content)) {
            Set(*source, "r", CellAddress{row, cell.column}.ToText());
            Set(*source, "s", cell.style);
            Append(Xml::Serialize(*source));
            return;
        }
        Open("c");
        m_xml.append(" r=\"");
        Append(ColumnName(cell.column));
        Number(row);
        m_xml.append("\"");
        if (cell.style != 0)
            Attribute("s", cell.style);
        if (const auto* text = std::get_if<QString>(&cell.content)) {
            m_xml.append(" t=\"inlineStr\">");
            InlineString(*text);
        } else if (const auto* number = std::get_if<double>(&cell.content)) {
            m_xml.append(">");
            Open("v").append(">");
            Number(*number);
            Close("v");
        } else {
            m_xml.append(">");
        }
        Close("c");
    }

    void InlineString(QString text) {
        Open("is").append(">");
        Open("t").append(Xml::HasOuterBlanks(text) ? " xml:space=\"preserve\">" : ">");
        if (text.contains("_x"_L1)) {
            // Text that looks like a code must not be read as one: `_x0041_` is written as
            // `_x005F_x0041_`, where `_x005F_` is the underscore. The lookahead takes just the
            // underscore, so in `_x0041_x0042_` both codes are caught.
            static const QRegularExpression codeStart(u"_(?=x[0-9A-Fa-f]{4}_)"_s);
            text.replace(codeStart, u"_x005F_"_s);
        }
        Append(Xml::Escaped(text));
        Close("t");
        Close("is");
    }

    void Append(const QByteArray& bytes) { m_xml.append(bytes.constData(), bytes.size()); }

    std::string& Open(std::string_view name) {
        return m_xml.append("<").append(m_prefix).append(name);
    }
    void Close(std::string_view name) {
        m_xml.append("</").append(m_prefix).append(name).append(">");
    }

    // `std::to_chars` ignores the locale and gives the shortest text that reads back as the same
    // double, which fits well into 32 characters.
    void Number(auto number) {
        char digits[32];
        m_xml.append(digits, std::to_chars(digits, std::end(digits), number).ptr - digits);
    }

    void Attribute(std::string_view name, auto number) {
        m_xml.append(" ").append(name).append("=\"");
        Number(number);
        m_xml.append("\"");
    }

    const QByteArray& ColumnName(int column) {
        while (m_columnNames.size() < column)
            m_columnNames.append(GetExcelColumnName(int(m_columnNames.size()) + 1).toLatin1());
        return m_columnNames.at(column - 1);
    }

    std::string m_xml;
    std::string m_prefix;
    QByteArrayList m_columnNames;
};

}  // namespace

// `newStyle` does not touch a cell that exists. The reference is good until another cell is
// inserted into the row.
Cell& Row::CellAt(int column, int newStyle) {
    const auto cell = std::ranges::lower_bound(cells, column, {}, &Cell::column);
    if (cell != cells.end() && cell->column == column)
        return *cell;
    return *cells.insert(cell, {column, newStyle});
}

SheetCells::SheetCells(pugi::xml_node sheetData) {
    // The copy must come before the removal, and `m_sources` must live as long as the handles in
    // the cells.
    const pugi::xml_node sources = m_sources.append_copy(sheetData);
    sheetData.remove_children();
    int number = 0;
    for (const pugi::xml_node element : Children(sources, "row")) {
        Row row = ReadRow(element, number + 1);
        number = row.number;
        // When two rows have the same number, the later one replaces the earlier.
        RowAt(number) = std::move(row);
    }
}

const Row* SheetCells::FindRow(int number) const {
    const auto row = std::ranges::lower_bound(m_rows, number, {}, &Row::number);
    return row != m_rows.end() && row->number == number ? &*row : nullptr;
}

const Cell* SheetCells::FindCell(CellAddress address) const {
    const Row* row = FindRow(address.row);
    if (!row)
        return nullptr;
    const auto cell = std::ranges::lower_bound(row->cells, address.column, {}, &Cell::column);
    return cell != row->cells.end() && cell->column == address.column ? &*cell : nullptr;
}

Row& SheetCells::RowAt(int number) {
    // Asking for the last row again, as when its cells are filled one by one, takes no search.
    if (!m_rows.empty() && m_rows.back().number == number)
        return m_rows.back();
    const auto row = std::ranges::lower_bound(m_rows, number, {}, &Row::number);
    if (row != m_rows.end() && row->number == number)
        return *row;
    const size_t expectedCells = row == m_rows.begin() ? 0 : std::prev(row)->cells.size();
    Row& added = *m_rows.insert(row, {number});
    added.cells.reserve(expectedCells);
    return added;
}

void SheetCells::Shift(RowShift shift) {
    // With `row` 5 and `count` -3, rows 5 to 7 go. With a positive `count` the first test matches
    // nothing, and the second drops rows that would be pushed past the end of the sheet.
    std::erase_if(m_rows, [shift](const Row& row) {
        return (row.number >= shift.row && row.number < shift.row - shift.count) ||
               (row.number >= shift.row && row.number + shift.count > MaxSheetRows);
    });
    for (Row& row : m_rows)
        row.number = shift.Apply(row.number);

    // Without a row above there is no look to copy, so the new rows are just a gap in the numbers.
    const Row* above = FindRow(shift.row - 1);
    if (shift.count <= 0 || !above)
        return;
    // The insertion makes `above` invalid, so its position is worked out and its copy made first.
    const auto below = m_rows.begin() + (above - m_rows.data()) + 1;
    const auto added = m_rows.insert(below, shift.count, EmptyRowLike(*above));
    for (int i = 0; i < shift.count; ++i)
        added[i].number = shift.row + i;
}

CellRange SheetCells::UsedRange() const {
    CellRange range;
    for (const Row& row : m_rows) {
        // Rows are sorted, so the last one with cells gives the bottom, while the column is the
        // greatest of them all. Cells that only have a look count too.
        if (!row.cells.empty())
            range.last = {row.number, std::max(range.last.column, row.cells.back().column)};
    }
    return range;
}

void SheetCells::WriteTo(QByteArray& xml, const std::string& prefix) const {
    // Growing would copy the text again and again, while room that stays unused costs nothing.
    constexpr qsizetype bytesPerCell = 100;
    qsizetype size = xml.size();
    for (const Row& row : m_rows)
        size += qsizetype(row.cells.size() + 1) * bytesPerCell;
    xml.reserve(size);

    RowWriter writer(prefix);
    for (const Row& row : m_rows)
        xml.append(writer.ToXml(row));
}

QString ReadCellString(pugi::xml_node string) {
    QString stored = Text(Child(string, "t"));
    for (const pugi::xml_node run : Children(string, "r"))
        stored += Text(Child(run, "t"));

    QString text;
    qsizetype copied = 0;
    // Codes are decoded in one pass, so `_x005F_x0041_` gives the text `_x0041_`, which undoes
    // what `InlineString` wrote.
    for (const QRegularExpressionMatch& code : CharacterCode().globalMatch(stored)) {
        text += QStringView(stored).sliced(copied, code.capturedStart() - copied);
        text += QChar(code.capturedView(1).toUShort(nullptr, 16));
        copied = code.capturedEnd();
    }
    return text + stored.sliced(copied);
}
