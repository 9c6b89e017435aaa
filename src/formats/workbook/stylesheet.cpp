/*
 * Turns a wished change of a cell's look into the number of an entry in `cellXfs`, reusing entries
 * wherever it can. Derive remembers earlier answers and calls Add for new ones; Add copies the
 * style, and its helpers copy and alter the font, fill or border that it refers to. Each copy goes
 * through List::Keep, which drops it again if an equal entry exists. The remaining methods read
 * fonts, wrapping and number formats of a style. Entries are numbered by position, so the four
 * lists may only grow through Copy and Keep.
 */
#include "formats/workbook/stylesheet.h"

#include "formats/workbook/sheetxml.h"

using namespace Qt::StringLiterals;
using namespace SheetXml;

namespace {

constexpr const char* ListOrder[] = {"numFmts",      "fonts",   "fills",      "borders",
                                     "cellStyleXfs", "cellXfs", "cellStyles", "dxfs",
                                     "tableStyles",  "colors",  "extLst"};
constexpr const char* FontOrder[] = {"b",       "i",      "strike", "condense",  "extend",
                                     "outline", "shadow", "u",      "vertAlign", "sz",
                                     "color",   "name",   "family", "charset",   "scheme"};
constexpr const char* BorderOrder[] = {"left",     "right",    "top",       "bottom",
                                       "diagonal", "vertical", "horizontal"};
constexpr const char* StyleOrder[] = {"alignment", "protection", "extLst"};

/// Lower numbers are built into Excel.
constexpr int FirstOwnFormat = 164;

/// The built-in formats as a Russian Excel shows them.
QHash<int, QString> BuiltInFormats() {
    // The constructor lays the file's own formats over these, so a number declared there wins.
    return {{1, u"0"_s},           {2, u"0.00"_s},
            {3, u"#,##0"_s},       {4, u"#,##0.00"_s},
            {9, u"0%"_s},          {10, u"0.00%"_s},
            {14, u"dd.mm.yyyy"_s}, {20, u"h:mm"_s},
            {21, u"h:mm:ss"_s},    {22, u"dd.mm.yyyy h:mm"_s},
            {49, u"@"_s}};
}

void SetColor(pugi::xml_node element, QRgb color) {
    // A copied colour may be given by theme, index or tint, which must not remain beside the new
    // value.
    element.remove_attributes();
    // Setting the upper byte makes the colour opaque and always gives eight digits: 4472C4 becomes
    // FF4472C4.
    Set(element, "rgb", QString::number(color | 0xFF000000, 16).toUpper());
}

void SetFontFlag(pugi::xml_node font, const char* name, std::optional<bool> on) {
    if (!on)
        return;
    // The old element goes even when the flag is to be on, since it may say val="0" and Ensure
    // would return it unchanged.
    font.remove_child(Child(font, name));
    if (*on)
        Ensure(font, name, FontOrder);
}

// The texts are picked by the enumerators' integer values, so both arrays must keep the order of
// their enumerations. Whatever the change leaves unset keeps its copied attribute.
void SetAlignment(pugi::xml_node alignment, const CellStyle& change) {
    constexpr const char* horizontal[] = {"left", "center", "right"};
    constexpr const char* vertical[] = {"top", "center"};
    if (change.horizontal)
        Set(alignment, "horizontal", horizontal[int(*change.horizontal)]);
    if (change.vertical)
        Set(alignment, "vertical", vertical[int(*change.vertical)]);
    // The test asks whether a value is given, so a given false writes 0 and switches wrapping off.
    if (change.wrap)
        Set(alignment, "wrapText", int(*change.wrap));
}

}  // namespace

StyleSheet::List::List(pugi::xml_node root, const char* name)
    : m_element(Ensure(root, name, ListOrder)) {
    for (const pugi::xml_node entry : m_element.children()) {
        if (entry.type() != pugi::node_element)
            continue;
        // Entries are compared by their serialized text. Equal entries in a file all keep their
        // own numbers, and a later match gets the last of them.
        m_numbers.insert(Xml::Serialize(entry), int(m_entries.size()));
        m_entries.push_back(entry);
    }
}

// A number outside the list, negative ones included, falls back to entry 0, as the conversion to
// size_t makes a negative number huge. An empty list gives a null node.
pugi::xml_node StyleSheet::List::At(int number) const {
    if (m_entries.empty())
        return {};
    return m_entries[size_t(number) < m_entries.size() ? number : 0];
}

// The copy is in the document but has no number yet. It must be passed to Keep once its changes
// are complete, and before another copy is made in this list.
pugi::xml_node StyleSheet::List::Copy(int number) {
    return m_element.append_copy(At(number));
}

// The entry has to be the last one of its list, because its number is taken from the count so far.
// In a list of five, a new entry becomes number 5 and the count 6.
int StyleSheet::List::Keep(pugi::xml_node entry) {
    const QByteArray text = Xml::Serialize(entry);
    if (const auto equal = m_numbers.constFind(text); equal != m_numbers.cend()) {
        m_element.remove_child(entry);
        return *equal;
    }
    const int number = int(m_entries.size());
    m_entries.push_back(entry);
    m_numbers.insert(text, number);
    Set(m_element, "count", number + 1);
    return number;
}

StyleSheet::StyleSheet(pugi::xml_node root)
    : m_root(root),
      m_fonts(root, "fonts"),
      m_fills(root, "fills"),
      m_borders(root, "borders"),
      m_styles(root, "cellXfs"),
      m_numberFormats(BuiltInFormats()) {
    for (const pugi::xml_node format : Children(Child(root, "numFmts"), "numFmt"))
        m_numberFormats.insert(format.attribute("numFmtId").as_int(), Get(format, "formatCode"));
}

int StyleSheet::Derive(int style, const CellStyle& change) {
    // A writer makes a handful of different changes, each of them to a great many cells.
    auto known = std::ranges::find(m_changes, change, &Change::change);
    if (known == m_changes.end())
        known = m_changes.insert(known, {change, {}});
    // The second step of the lookup: for one change, each original style leads to its own result.
    // Add must leave m_changes alone, because `known` points into it.
    auto result = known->results.constFind(style);
    if (result == known->results.cend())
        result = known->results.insert(style, Add(style, change));
    return *result;
}

StyleSheet::Font StyleSheet::FontOf(int style) const {
    const pugi::xml_node font = m_fonts.At(m_styles.At(style).attribute("fontId").as_int());
    // The mere presence of the element means bold, and val="0" revokes it. A missing size reads as
    // 11.
    const pugi::xml_node bold = Child(font, "b");
    return {Get(Child(font, "name"), "val"), Child(font, "sz").attribute("val").as_double(11),
            bold && bold.attribute("val").as_bool(true)};
}

bool StyleSheet::Wraps(int style) const {
    return Child(m_styles.At(style), "alignment").attribute("wrapText").as_bool();
}

const QString& StyleSheet::NumberFormatOf(int style) const {
    // A new entry starts empty and is filled right away, so the XML is searched once for each
    // style.
    const auto [known, isNew] = m_formatsOfStyles.try_emplace(style);
    if (isNew)
        known->second = ReadNumberFormat(style);
    return known->second;
}

// An empty result stands for the general format, whether it comes from number 0 or from a code
// that says "General". A number that neither the table nor the file knows, such as 44, reads as
// "#,##0.00".
QString StyleSheet::ReadNumberFormat(int style) const {
    const int number = m_styles.At(style).attribute("numFmtId").as_int();
    if (number == 0)
        return {};
    // The rarer built-in formats are mostly amounts of money.
    const QString code = m_numberFormats.value(number, m_numberFormats[4]);
    return code.compare("General"_L1, Qt::CaseInsensitive) == 0 ? QString() : code;
}

int StyleSheet::Add(int style, const CellStyle& change) {
    // Starting from a copy carries over everything that the change doesn't mention.
    const pugi::xml_node entry = m_styles.Copy(style);
    // The flag goes with the number because it tells Excel that the style applies this property
    // itself.
    const auto apply = [entry](const char* flag, const char* attribute, int number) {
        Set(entry, attribute, number);
        Set(entry, flag, 1);
    };
    if (change.fontSize || change.bold || change.italic || change.underline || change.color)
        apply("applyFont", "fontId", AddFont(entry.attribute("fontId").as_int(), change));
    if (change.fill)
        apply("applyFill", "fillId", AddFill(*change.fill));
    if (change.borders != CellStyle::NoBorder) {
        apply("applyBorder", "borderId",
              AddBorder(entry.attribute("borderId").as_int(), change.borders));
    }
    if (!change.numberFormat.isEmpty())
        apply("applyNumberFormat", "numFmtId", AddNumberFormat(change.numberFormat));
    if (change.horizontal || change.vertical || change.wrap) {
        SetAlignment(Ensure(entry, "alignment", StyleOrder), change);
        Set(entry, "applyAlignment", 1);
    }
    // This must come last, since the comparison covers all attributes and children set above.
    return m_styles.Keep(entry);
}

int StyleSheet::AddFont(int font, const CellStyle& change) {
    // The copy keeps the typeface and whatever else the change leaves open.
    const pugi::xml_node entry = m_fonts.Copy(font);
    SetFontFlag(entry, "b", change.bold);
    SetFontFlag(entry, "i", change.italic);
    SetFontFlag(entry, "u", change.underline);
    if (change.fontSize)
        Set(Ensure(entry, "sz", FontOrder), "val", QString::number(*change.fontSize));
    if (change.color)
        SetColor(Ensure(entry, "color", FontOrder), *change.color);
    return m_fonts.Keep(entry);
}

int StyleSheet::AddFill(QRgb color) {
    // Excel ignores what the first two fills say, so ours must not be the second.
    if (m_fills.At(1) == m_fills.At(0)) {
        // At falls back to entry 0 for a missing number, so equal handles for 0 and 1 mean that
        // there is no second fill. The filler gets a pattern of its own, which makes it differ
        // from the first.
        const pugi::xml_node reserved = m_fills.Copy(0);
        Set(Child(reserved, "patternFill"), "patternType", "gray125");
        m_fills.Keep(reserved);
    }
    // The copy only supplies an element with the right name and prefix, so its content is thrown
    // away.
    pugi::xml_node entry = m_fills.Copy(0);
    entry.remove_children();
    const pugi::xml_node pattern = Append(entry, "patternFill");
    Set(pattern, "patternType", "solid");
    // In a solid pattern, the foreground colour is the one that fills the cell.
    SetColor(Append(pattern, "fgColor"), color);
    return m_fills.Keep(entry);
}

int StyleSheet::AddBorder(int border, int sides) {
    const pugi::xml_node entry = m_borders.Copy(border);
    // Bit n stands for the n-th name in BorderOrder, so 5 (1 + 4) means left and top. Sides whose
    // bit isn't set keep the line of the copied border.
    for (int side = 0; side < 4; ++side) {
        if (sides & (1 << side))
            Set(Ensure(entry, BorderOrder[side], BorderOrder), "style", "thin");
    }
    return m_borders.Keep(entry);
}

int StyleSheet::AddNumberFormat(const QString& code) {
    int number = FirstOwnFormat;
    // Goes up from 164 to the first free number and returns early on an equal code. With 164 and
    // 165 taken by other codes, the new format becomes 166. Built-in formats aren't searched, so a
    // code equal to one of them still gets its own number.
    for (; m_numberFormats.contains(number); ++number) {
        if (m_numberFormats[number] == code)
            return number;
    }
    // Recorded here as well, so that the next call and ReadNumberFormat know the format without
    // reading the XML again.
    m_numberFormats.insert(number, code);
    const pugi::xml_node list = Ensure(m_root, "numFmts", ListOrder);
    const pugi::xml_node entry = Append(list, "numFmt");
    Set(entry, "numFmtId", number);
    Set(entry, "formatCode", code);
    // This list isn't kept by a List, so its count is taken from the elements themselves.
    Set(list, "count", int(Children(list, "numFmt").size()));
    return number;
}
