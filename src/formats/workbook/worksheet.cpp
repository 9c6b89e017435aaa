/*
 * Reads and changes the cells, layout and attachments of one sheet. The part is parsed into a tree
 * of the sheet's own: rows are handled through m_cells, column properties through m_columns, and
 * the rest is edited in the tree. A cell's content is empty, a new text, a new number, or the XML
 * node it had in the file, and the readers have to deal with each of these. Styles are numbers in
 * the workbook's shared StyleSheet, so a change of style means deriving another number. Store
 * settles row heights and table headings, then joins rows and tree into the part.
 */
#include "formats/workbook/worksheet.h"

#include "formats/workbook/columnfit.h"
#include "formats/workbook/sheetxml.h"
#include "formats/workbook/workbook.h"
#include "util/files/fileerror.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <cmath>

using namespace Qt::StringLiterals;
using namespace SheetXml;

namespace {

constexpr qsizetype MaxTextLength = 32'767;
constexpr double MaxRowHeight = 409;
constexpr double PointsPerDigit = 5.25;

/// Returns nothing for a day that Excel lacks or counts wrongly, as it does before March 1900.
std::optional<double> ToSerialDate(const QDateTime& date, bool countsFrom1904) {
    // Excel counts a 29 February 1900 that never was, so its day numbers agree with the calendar
    // from 61, 1 March 1900, onwards.
    constexpr double march1900 = 61;
    // 1 January 1904, which is day 0 in workbooks that count from 1904.
    constexpr double year1904 = 1462;
    const double days = Values::ToDayNumber(date);
    // A value below one is a time without a date and is the same in both systems: 0.75 is 18:00.
    if (days >= 0 && days < 1)
        return days;
    // Written as a negation so that NaN is turned away too. When counting from 1904, day 1462
    // becomes 0 and day 1461 gives nothing.
    if (!(days >= (countsFrom1904 ? year1904 : march1900)))
        return {};
    return countsFrom1904 ? days - year1904 : days;
}

std::optional<double> NumberOf(const SheetCells::Cell& cell) {
    if (const auto* number = std::get_if<double>(&cell.content))
        return *number;
    const auto* source = std::get_if<pugi::xml_node>(&cell.content);
    // A missing `t` means a number. Other types have to be excluded, because the `v` of a shared
    // string is its position in the list and would pass for a number.
    if (source && Child(*source, "v") && qstrcmp(source->attribute("t").as_string("n"), "n") == 0)
        return Child(*source, "v").text().as_double();
    return {};
}

/// Returns how many lines of that many letters the text takes when it is broken between words.
qsizetype CountLines(QStringView text, qsizetype letters) {
    // With 6 letters to a line, "aaa bbb cc" takes two lines: "aaa" and its space use 4, "bbb"
    // would make 7 and starts a new line, and "cc" then fills that one to exactly 6.
    qsizetype lines = 0;
    for (const QStringView paragraph : text.tokenize(u'\n')) {
        ++lines;
        qsizetype used = 0;
        for (const QStringView word : paragraph.tokenize(u' ')) {
            if (used > 0 && used + word.size() > letters) {
                ++lines;
                used = 0;
            }
            // A word longer than a line is broken inside: 14 letters at 6 to a line add two lines
            // and leave 2 letters used. `letters` must be at least 1, or this loop would not end.
            for (used += word.size(); used > letters; used -= letters)
                ++lines;
            // Counts the space behind the word.
            ++used;
        }
    }
    return lines;
}

}  // namespace

// Load fills the document that Root reads, so m_cells has to be initialised before m_columns, and
// m_document before both.
Worksheet::Worksheet(Workbook& book, const QString& name, const QString& part)
    : m_book(book), m_name(name), m_part(part), m_cells(Load()), m_columns(Root()) {}

// Writers call this before RowAt, so that a cell beyond the limits fails before a row is touched.
void Worksheet::CheckFits(CellAddress cell) {
    if (cell.row > MaxSheetRows)
        throw FileError(
            u"На листе Excel помещается не больше 1 048 576 строк. "
            u"Уменьшите число записей с помощью фильтра."_s);
    if (cell.column > MaxSheetColumns)
        throw FileError(u"На листе Excel помещается не больше 16 384 столбцов."_s);
}

/// Returns the element that holds the rows.
pugi::xml_node Worksheet::Load() {
    if (!Xml::Parse(m_document, m_book.m_package.Bytes(m_part)) || !Child(Root(), "sheetData"))
        m_book.m_package.FailAsDamaged();
    return Child(Root(), "sheetData");
}

QString Worksheet::Text(CellAddress address) const {
    const Cell* cell = m_cells.FindCell(address);
    return cell ? TextOf(*cell) : QString();
}

// New content is tried before the file's XML. Numbers from the file also go through NumberToText,
// so they read the same as new ones.
QString Worksheet::TextOf(const Cell& cell) const {
    if (const auto* text = std::get_if<QString>(&cell.content))
        return *text;
    if (const std::optional<double> number = NumberOf(cell))
        return Values::NumberToText(*number);
    const auto* source = std::get_if<pugi::xml_node>(&cell.content);
    if (!source)
        return {};
    if (const pugi::xml_node inlineString = Child(*source, "is"))
        return ReadCellString(inlineString);
    const pugi::xml_node value = Child(*source, "v");
    // A missing or unreadable position becomes -1, for which QStringList::value returns an empty
    // text, as it does for one past the end.
    return Get(*source, "t") == u"s" ? m_book.m_strings.value(value.text().as_int(-1))
                                     : SheetXml::Text(value);
}

std::optional<double> Worksheet::Number(CellAddress address) const {
    const Cell* cell = m_cells.FindCell(address);
    return cell ? NumberOf(*cell) : std::nullopt;
}

std::vector<CellAddress> Worksheet::FilledCells(int number) const {
    std::vector<CellAddress> filled;
    if (const SheetCells::Row* row = m_cells.FindRow(number)) {
        for (const Cell& cell : row->cells) {
            const auto* source = std::get_if<pugi::xml_node>(&cell.content);
            // A formula counts as filled although its result was dropped on opening. A cell that
            // has just a style does not count.
            if ((source && Child(*source, "f")) || !TextOf(cell).isEmpty())
                filled.push_back({number, cell.column});
        }
    }
    return filled;
}

Worksheet::Cell& Worksheet::CellAt(CellAddress address) {
    CheckFits(address);
    SheetCells::Row& row = m_cells.RowAt(address.row);
    // Style 0 stands for none. The row's style takes precedence over the column's, as it does in
    // Excel.
    return row.CellAt(address.column, row.style != 0 ? row.style : m_columns.Style(address.column));
}

void Worksheet::SetValue(CellAddress address, const CellValue& value) {
    Cell& cell = CellAt(address);
    if (const auto* text = std::get_if<QString>(&value.content)) {
        SetText(cell, *text);
        // A height that Excel worked out was that of the old text.
        if (SheetCells::Row& row = m_cells.RowAt(address.row); !row.hasFixedHeight)
            row.height = 0;
    } else if (const auto* number = std::get_if<double>(&value.content)) {
        SetNumber(cell, *number, *number, value.numberFormat);
    } else if (const auto* date = std::get_if<QDateTime>(&value.content)) {
        // A date that has no usable day number is written as text in the same format, for example
        // one in January 1900.
        if (const std::optional<double> days = ToSerialDate(*date, m_book.m_countsFrom1904))
            SetNumber(cell, *days, *date, value.numberFormat);
        else
            SetText(cell, FormatAsExcel(*date, value.numberFormat));
    } else {
        // Clears the content and leaves the style.
        cell.content = {};
    }
}

void Worksheet::SetText(Cell& cell, QString text) {
    if (text.contains(u'\r'))
        text.replace("\r\n"_L1, "\n"_L1).replace(u'\r', u'\n');
    // Cut after the line breaks are unified, so that a pair counts as one character towards the
    // limit.
    text.truncate(MaxTextLength);
    // Excel shows line breaks in a cell only when its text is wrapped.
    if (text.contains(u'\n'))
        cell.style = m_book.m_styles.Derive(cell.style, {.wrap = true});
    if (text.isEmpty())
        cell.content = {};
    else
        cell.content = std::move(text);
}

void Worksheet::SetNumber(Cell& cell, double number, const QVariant& shown, const QString& format) {
    const QString& ownFormat = m_book.m_styles.NumberFormatOf(cell.style);
    // In a cell that is formatted as text, a date would show as its day number.
    if (ownFormat == u"@")
        return SetText(cell, FormatAsExcel(shown, format));
    // A format that the cell already has wins over the one that comes with the value.
    if (ownFormat.isEmpty() && !format.isEmpty())
        cell.style = m_book.m_styles.Derive(cell.style, {.numberFormat = format});
    cell.content = number;
}

void Worksheet::SetStyle(CellAddress address, const CellStyle& style) {
    Cell& cell = CellAt(address);
    cell.style = m_book.m_styles.Derive(cell.style, style);
}

// Goes through CellAt for each address, so empty cells in the range get an entry that can carry
// the style.
void Worksheet::SetStyle(const CellRange& range, const CellStyle& style) {
    for (int row = range.first.row; row <= range.last.row; ++row) {
        for (int column = range.first.column; column <= range.last.column; ++column)
            SetStyle(CellAddress{row, column}, style);
    }
}

void Worksheet::SetRowStyle(int number, const CellStyle& style) {
    CheckFits({number, 1});
    SheetCells::Row& row = m_cells.RowAt(number);
    // A row's style hides that of a column, so the cell where they cross has to carry both.
    constexpr int lastCrossing = 256;
    // Crossing cells are needed only while the row has no style, since otherwise the columns'
    // styles are hidden already. The limit keeps a style that spans the whole sheet from filling
    // the row with 16 384 cells.
    for (int column = 1; column <= std::min(m_columns.LastStyled(), lastCrossing); ++column) {
        if (row.style == 0 && m_columns.Style(column) != 0)
            row.CellAt(column, m_columns.Style(column));
    }
    for (Cell& cell : row.cells)
        cell.style = m_book.m_styles.Derive(cell.style, style);
    // Must follow the loop over the columns, which tests whether the row still has no style.
    row.style = m_book.m_styles.Derive(row.style, style);
}

void Worksheet::SetColumnStyle(int column, const CellStyle& style) {
    CheckFits({1, column});
    for (const SheetCells::Row& row : m_cells.Rows()) {
        // Other rows need no cell here, as they take the style from the column. The rows visited
        // exist already, so SetStyle adds cells but no rows during the loop.
        if (row.style != 0 || m_cells.FindCell({row.number, column}))
            SetStyle(CellAddress{row.number, column}, style);
    }
    m_columns.SetStyle(column, m_book.m_styles.Derive(m_columns.Style(column), style));
}

void Worksheet::DrawFrame(const CellRange& range) {
    // Corner cells are styled twice: in B2:D5, B2 gets Top and then Left. The frame relies on
    // Derive keeping the sides set before.
    const auto [first, last] = range;
    SetStyle({first, {first.row, last.column}}, {.borders = CellStyle::Top});
    SetStyle({{last.row, first.column}, last}, {.borders = CellStyle::Bottom});
    SetStyle({first, {last.row, first.column}}, {.borders = CellStyle::Left});
    SetStyle({{first.row, last.column}, last}, {.borders = CellStyle::Right});
}

std::vector<CellRange> Worksheet::MergedRanges() const {
    std::vector<CellRange> ranges;
    for (const pugi::xml_node merge : Children(Child(Root(), "mergeCells"), "mergeCell")) {
        // An entry whose range cannot be read is left out.
        if (const auto range = CellRange::FromText(Get(merge, "ref")))
            ranges.push_back(*range);
    }
    return ranges;
}

void Worksheet::Unmerge(const CellRange& range) {
    for (const pugi::xml_node merge : Children(Child(Root(), "mergeCells"), "mergeCell")) {
        const auto merged = CellRange::FromText(Get(merge, "ref"));
        // An overlap of one cell is enough to dissolve the whole merge: B2 alone removes A1:C3.
        if (merged && merged->Intersects(range))
            RemoveEntry(merge);
    }
}

double Worksheet::RowHeight(int number) const {
    const SheetCells::Row* row = m_cells.FindRow(number);
    // A height of 0 means that none is set, which is also how SetValue discards an outdated one.
    // The sheet's default applies then, or 15 points.
    if (row && row->height > 0)
        return row->height;
    return Child(Root(), "sheetFormatPr").attribute("defaultRowHeight").as_double(15);
}

void Worksheet::SetRowHeight(int number, double height) {
    CheckFits({number, 1});
    SheetCells::Row& row = m_cells.RowAt(number);
    row.height = std::min(height, MaxRowHeight);
    // From now on SetValue keeps this height when the text changes.
    row.hasFixedHeight = true;
}

void Worksheet::WrapLongText(CellAddress address) {
    constexpr qsizetype longestLine = 60;
    // Looks at newly written text only. Text still held as the file's XML is left as it is.
    const auto* text = std::get_if<QString>(&CellAt(address).content);
    if (text && text->size() > longestLine)
        SetStyle(address, {.wrap = true});
}

void Worksheet::LetRowGrow(int number) {
    CheckFits({number, 1});
    // Only marks the row. GrowRows works out the height when the sheet is stored.
    m_cells.RowAt(number).mayGrow = true;
}

/// Returns 0 for a cell that holds no wrapped text.
double Worksheet::WrappedHeight(const Cell& cell) const {
    constexpr double digitsPerLetter = 1.1;
    constexpr double lineSpacing = 1.27;
    const StyleSheet& styles = m_book.m_styles;
    const auto* text = std::get_if<QString>(&cell.content);
    if (!text || !styles.Wraps(cell.style))
        return 0;
    // A column's width is counted in digits of the default font.
    const double size = std::max(styles.FontOf(cell.style).size, 1.0);
    // A larger font fits fewer letters. With width 11 and a default font of 11 points, a cell in
    // 11 points has 10 digits, and one in 22 points has 5.
    const double digits = (m_columns.Width(cell.column) - 1) * styles.FontOf(0).size / size;
    // Those 10 digits give int(10 / 1.1) = 9 letters to a line. Two such lines in 11 points need 2
    // * 11 * 1.27 = 27.94 points, which GrowRows rounds up to 28. The minimum of 1 is what
    // CountLines requires.
    return CountLines(*text, std::max(int(digits / digitsPerLetter), 1)) * size * lineSpacing;
}

/// Comes last, since fonts and widths may change until the sheet is stored. The heights are not
/// left to the reader: LibreOffice does not always work them out.
void Worksheet::GrowRows() {
    for (const SheetCells::Row& row : m_cells.Rows()) {
        if (!row.mayGrow)
            continue;
        for (const Cell& cell : row.cells) {
            // RowHeight already includes what earlier cells in the row asked for, so the tallest
            // one decides and a row never shrinks.
            if (const double height = WrappedHeight(cell);
                height > 0 && height > RowHeight(row.number))
                SetRowHeight(row.number, std::ceil(height));
        }
    }
}

double Worksheet::ColumnWidth(int column) const {
    // A width of 10 digits is 52.5 points.
    return m_columns.Width(column) * PointsPerDigit;
}

void Worksheet::FitColumn(int column, int firstRow) {
    const std::vector<CellRange> merged = MergedRanges();
    ColumnFit fit(m_book.m_styles);
    for (const SheetCells::Row& row : m_cells.Rows()) {
        // The search needs the cells of a row to be in ascending order of column. It may stop at a
        // later column, hence the comparison below.
        const auto cell = std::ranges::lower_bound(row.cells, column, {}, &Cell::column);
        const auto isMerged = [&](const CellRange& r) { return r.Contains({row.number, column}); };
        // Merged cells are skipped because their content can spread over several columns and says
        // little about this one.
        if (row.number < firstRow || cell == row.cells.end() || cell->column != column ||
            std::ranges::any_of(merged, isMerged))
            continue;
        if (const std::optional<double> number = NumberOf(*cell))
            fit.AddNumber(*number, cell->style);
        else if (const QString text = TextOf(*cell); !text.isEmpty())
            fit.AddText(text, cell->style, row.hasFixedHeight ? row.height : 0);
        else if (std::holds_alternative<pugi::xml_node>(cell->content))
            fit.AddUnknown(m_columns.Width(column));
    }
    // A column in which nothing was measured keeps its width.
    if (const double width = fit.Width(); width > 0)
        m_columns.SetWidth(column, width);
}

void Worksheet::WidenForNumbers(const CellRange& range) {
    const std::vector<CellRange> merged = MergedRanges();
    for (int column = range.first.column; column <= range.last.column; ++column) {
        ColumnFit fit(m_book.m_styles);
        for (CellAddress cell{range.first.row, column}; cell.row <= range.last.row; ++cell.row) {
            const auto isMerged = [cell](const CellRange& r) { return r.Contains(cell); };
            // Only numbers are measured, because Excel shows "####" for one that does not fit. A
            // number was found here, so FindCell below cannot return null.
            if (const auto number = Number(cell); number && std::ranges::none_of(merged, isMerged))
                fit.AddNumber(*number, m_cells.FindCell(cell)->style);
        }
        m_columns.Widen(column, fit.Width());
    }
}

void Worksheet::SetLandscape(bool landscape) {
    Set(Ensure(Root(), "pageSetup", SheetOrder), "orientation",
        landscape ? "landscape" : "portrait");
}

void Worksheet::EditHeadersAndFooters(const std::function<QString(const QString&)>& edit) {
    // Excel takes a file for damaged when such a text is longer.
    constexpr qsizetype longest = 255;
    for (const pugi::xml_node element : Child(Root(), "headerFooter").children()) {
        const QString text = SheetXml::Text(element);
        // The cut comes before the comparison, so an element is rewritten if either the edit or
        // the limit changed its text.
        if (const QString edited = edit(text).left(longest); edited != text)
            element.text() = edited.toUtf8().constData();
    }
}

void Worksheet::AddPicture(CellAddress cell, const EmbeddedPicture& picture) {
    CheckFits(cell);
    if (!m_drawing)
        m_drawing.emplace(m_book.m_package, m_part, Root());
    m_drawing->AddPicture(cell, picture);
}

void Worksheet::InsertRows(int row, int count) {
    if (count <= 0)
        return;
    // Rows with nothing but styles may be pushed off the sheet, so they do not count. Inserting 3
    // rows at row 5 with row 10 as the last filled one needs 13 rows. With nothing filled from row
    // 5 on, the last inserted row, 7, has to fit.
    int lastFilled = row - 1;
    for (const SheetCells::Row& below : m_cells.Rows()) {
        if (below.number >= row && !FilledCells(below.number).empty())
            lastFilled = below.number;
    }
    // Checked before the shift, so a failure leaves the workbook unchanged.
    CheckFits({lastFilled + count, 1});
    m_book.ShiftRows(*this, {row, count});
}

void Worksheet::DeleteRows(int row, int count) {
    // Deleting is a shift by a negative count: 2 rows from row 5 are {5, -2}.
    if (count > 0)
        m_book.ShiftRows(*this, {row, -count});
}

/// Excel takes a file for damaged when a table's column is not named like its heading cell.
void Worksheet::NameTableColumns() {
    Package& package = m_book.m_package;
    for (const PartRelationship& link : package.Relationships(m_part)) {
        if (link.type != u"table")
            continue;
        const pugi::xml_node table = package.Read(link.target);
        const auto range = CellRange::FromText(Get(table, "ref"));
        // A table without a heading row has no cells that its column names must match.
        if (!range || table.attribute("headerRowCount").as_int(1) == 0)
            continue;
        CellAddress heading = range->first;
        for (const pugi::xml_node column : Children(Child(table, "tableColumns"), "tableColumn")) {
            Cell& cell = CellAt(heading);
            // Headings still held as the file's XML were not rewritten and keep their names.
            if (!std::holds_alternative<pugi::xml_node>(cell.content)) {
                const QString text = TextOf(cell).simplified();
                // A heading must be text, so a number is converted as well. An empty one is named
                // by its column in the sheet: D gives "Столбец4".
                cell.content = text.isEmpty() ? u"Столбец%1"_s.arg(heading.column) : text;
                Set(column, "name", TextOf(cell));
                package.Edit(link.target);
            }
            ++heading.column;
        }
    }
}

void Worksheet::Store() {
    GrowRows();
    NameTableColumns();
    // Comes after NameTableColumns, which can add heading cells and so extend the used range.
    Set(Ensure(Root(), "dimension", SheetOrder), "ref", m_cells.UsedRange().ToText());

    pugi::xml_node sheetData = Child(Root(), "sheetData");
    // Marks where the rows belong and keeps `sheetData` from being written as an empty element
    // without a closing tag.
    sheetData.append_child(pugi::node_pi).set_name("rows");
    const QByteArray frame = Xml::Serialize(m_document);
    // Takes the mark out again, so that the next Store does not find an old one.
    sheetData.remove_children();

    constexpr QByteArrayView mark = "<?rows?>";
    // The mark cannot be confused with text of the sheet, in which "<" is escaped.
    const qsizetype place = frame.indexOf(mark);
    QByteArray xml = frame.first(place);
    // The rows are written as text between the two halves of the frame. They need the namespace
    // prefix of `sheetData`, or they would not belong to the same vocabulary.
    m_cells.WriteTo(xml, PrefixOf(sheetData));
    m_book.m_package.Put(m_part, xml.append(frame.sliced(place + mark.size())));
}
