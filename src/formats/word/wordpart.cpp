/*
 * Builds the XML of runs, tables, pictures and bookmarks inside one part of a Word document. New
 * elements go straight into the parsed tree, and the node to be filled must already hang in it,
 * since RoomAt climbs from that node to learn how much width cells, text boxes, columns and the
 * page leave. WriteTable takes that room and the font size from FontSizeOf, has LayOutTable share
 * out the columns, and then writes rows through WriteRow, which uses ApplyFont and WriteText.
 * Drawings and bookmarks draw their ids from one counter that is shared by reference with whoever
 * created the part.
 */
#include "formats/word/wordpart.h"

using namespace Qt::StringLiterals;

namespace {

// An inch is 914400 EMU or 1440 twips, and 914400 / 1440 = 635.
constexpr int EmuPerTwip = 635;
// Left and right margins of a cell together, in twips; WriteTable writes half of it to each side,
// so 108.
constexpr int CellMargins = 216;
constexpr int NarrowCellMargins = 60;
/// Of a letter in a wide font, for each point of its size.
constexpr double LetterWidth = 14;
// Above this size only the letters shrink; from here on the cell margins are narrowed first.
constexpr double SmallFont = 8;
// LayOutTable stops shrinking here, even if the words still don't fit.
constexpr double SmallestFont = 5.5;
/// A longer word may be broken.
constexpr qsizetype LongestWord = 20;
// In twips. Keeps the room positive in very narrow cells or boxes, so that column widths and
// picture scales can't become zero or negative.
constexpr int MinRoom = 500;

// The orders in which the schema wants these properties.
// clang-format off
constexpr std::string_view RunOrder[] = {
    "rStyle", "rFonts", "b", "bCs", "i", "iCs", "caps", "smallCaps", "strike", "dstrike",
    "outline", "shadow", "emboss", "imprint", "noProof", "snapToGrid", "vanish", "webHidden",
    "color", "spacing", "w", "kern", "position", "sz", "szCs", "highlight", "u", "effect", "bdr",
    "shd", "fitText", "vertAlign", "rtl", "cs", "em", "lang", "eastAsianLayout", "specVanish",
    "oMath", "ligatures", "rPrChange"};
constexpr std::string_view ParagraphOrder[] = {
    "pStyle", "keepNext", "keepLines", "pageBreakBefore", "framePr", "widowControl", "numPr",
    "suppressLineNumbers", "pBdr", "shd", "tabs", "suppressAutoHyphens", "kinsoku", "wordWrap",
    "overflowPunct", "topLinePunct", "autoSpaceDE", "autoSpaceDN", "bidi", "adjustRightInd",
    "snapToGrid", "spacing", "ind", "contextualSpacing", "mirrorIndents", "suppressOverlap", "jc",
    "textDirection", "textAlignment", "textboxTightWrap", "outlineLvl", "divId", "cnfStyle",
    "rPr", "sectPr", "pPrChange"};
constexpr std::string_view SectionOrder[] = {
    "headerReference", "footerReference", "footnotePr", "endnotePr", "type", "pgSz", "pgMar",
    "paperSrc", "pgBorders", "lnNumType", "pgNumType", "cols", "formProt", "vAlign", "noEndnote",
    "titlePg", "textDirection", "bidi", "rtlGutter", "docGrid", "printerSettings", "sectPrChange"};
// clang-format on

/// The arguments are width, height, the drawing's id and the id of the picture's relationship.
const QString DrawingXml =
    uR"(<wp:inline xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing")"
    uR"( xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main")"
    uR"( xmlns:pic="http://schemas.openxmlformats.org/drawingml/2006/picture")"
    uR"( xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships")"
    uR"( distT="0" distB="0" distL="0" distR="0"><wp:extent cx="%1" cy="%2"/>)"
    uR"(<wp:docPr id="%3" name="Рисунок %3"/><a:graphic>)"
    uR"(<a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/picture"><pic:pic>)"
    uR"(<pic:nvPicPr><pic:cNvPr id="0" name="Рисунок %3"/><pic:cNvPicPr/></pic:nvPicPr>)"
    uR"(<pic:blipFill><a:blip r:embed="%4"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>)"
    uR"(<pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="%1" cy="%2"/></a:xfrm>)"
    uR"(<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr>)"
    uR"(</pic:pic></a:graphicData></a:graphic></wp:inline>)"_s;

/// The lengths of a column's longest word and longest line.
struct ColumnNeed {
    // Starting at 2 gives a column of empty cells some width too.
    qsizetype word = 2;
    qsizetype text = 2;
};

// Measures captions, totals and records together, so the result has as many columns as the longest
// of these lists. Text is counted in UTF-16 units, not in real glyph widths.
std::vector<ColumnNeed> ColumnNeeds(const WordTable& table) {
    std::vector<ColumnNeed> needs;
    // With `wraps` off the whole line counts as one word, again up to LongestWord: "1 234 567"
    // needs 9 letters in a totals row but only 3 in a record. This matches the noWrap that
    // WriteRow gives to totals.
    const auto measure = [&](const QStringList& cells, bool wraps) {
        needs.resize(std::max(needs.size(), size_t(cells.size())));
        for (qsizetype i = 0; i < cells.size(); ++i) {
            for (const QString& line : SplitIntoParagraphs(cells[i])) {
                needs[i].text = std::max(needs[i].text, line.size());
                for (const QStringView word : QStringView(line).tokenize(u' '))
                    needs[i].word = std::max(
                        needs[i].word, std::min(wraps ? word.size() : line.size(), LongestWord));
            }
        }
    };
    measure(table.captions, true);
    measure(table.totals, false);
    for (const QStringList& row : table.rows)
        measure(row, true);
    return needs;
}

// The result of LayOutTable: widths and margins in twips, with one width for each column of the
// grid.
struct TableLayout {
    /// Word fits the widths again; other readers don't.
    std::vector<int> widths = {};
    int margins = CellMargins;
    /// 0 when the table keeps the size of the text around it.
    double fontSize = 0;
};

/// Each column gets its longest word first; what is left goes to the texts that would wrap. Where
/// the words don't fit side by side, margins and letters get smaller, so that no word is broken.
TableLayout LayOutTable(const WordTable& table, int room, double fontSize) {
    // Example with a room of 9638 at 10 points: columns with word 5, text 5 and word 10, text 40
    // need 5 * 140 + 216 = 916 and 1616. The 7106 left over are split by wishes of 1 and 31, which
    // gives widths of 1138 and 8499.
    const std::vector<ColumnNeed> needs = ColumnNeeds(table);
    // The cap of 60 stops one very long text from taking nearly all the spare room. The added 1
    // gives each column a share and keeps the sum of wishes above zero for the division below.
    const auto wish = [](ColumnNeed need) {
        return std::min<qint64>(need.text - need.word, 60) + 1;
    };
    qint64 letters = 0;
    qint64 wishes = 0;
    for (const ColumnNeed& need : needs) {
        letters += need.word;
        wishes += wish(need);
    }

    TableLayout layout;
    // Captures by reference, so each call sees the current font size and margins. A negative
    // result is the width that is lacking.
    const auto spare = [&] {
        return room - letters * fontSize * LetterWidth - std::ssize(needs) * layout.margins;
    };
    // From 10 points the order is: letters down to 8 in steps of 0.5, then margins from 216 to 60,
    // then letters down to 5.5. Each pass changes one thing and measures again, so the table
    // shrinks no more than it has to.
    while (spare() < 0 && fontSize > SmallestFont) {
        if (fontSize <= SmallFont && layout.margins != NarrowCellMargins)
            layout.margins = NarrowCellMargins;
        else
            layout.fontSize = fontSize -= 0.5;
    }
    for (const ColumnNeed& need : needs) {
        const double least = need.word * fontSize * LetterWidth + layout.margins;
        // If the smallest size is still too wide, `room - spare()` is the sum of all least widths,
        // so each column is cut in the same proportion and the total comes back to `room`.
        layout.widths.push_back(int(spare() < 0 ? least * room / (room - spare())
                                                : least + spare() * wish(need) / wishes));
    }
    return layout;
}

}  // namespace

// Bundles the arguments of one WriteRow call. It holds references, so it must not outlive the
// table and layout it was made from.
struct WordPart::TableRow {
    enum class Kind { Captions, Record, Totals };

    const QStringList& cells;
    Kind kind;
    const std::vector<Qt::Alignment>& alignments;
    const TableLayout& layout;
    pugi::xml_node look;
};

// Keeps pointers to the package and the id counter, so both must outlive the part. Parts that are
// given the same counter never hand out the same id twice.
WordPart::WordPart(Package& package, const QString& name, int& lastId)
    : w(package.Read(name), WordUri),
      m_package(&package),
      m_name(name),
      m_root(package.Read(name)),
      m_lastId(&lastId) {}

pugi::xml_node WordPart::InsertBefore(pugi::xml_node next, std::string_view local) const {
    return next.parent().insert_child_before(w.Name(local).c_str(), next);
}

pugi::xml_node WordPart::Properties(pugi::xml_node element, std::string_view local) const {
    const pugi::xml_node properties = w.Child(element, local);
    return properties ? properties : element.prepend_child(w.Name(local).c_str());
}

// Adds the paragraph's `pPr` too if there is none, so a mere look at a property should go through
// ValueOf or w.Child, which leave the document as it is.
pugi::xml_node WordPart::ParagraphProperty(pugi::xml_node paragraph, std::string_view local) const {
    return w.Ensure(Properties(paragraph, "pPr"), local, ParagraphOrder);
}

pugi::xml_node WordPart::SectionProperty(pugi::xml_node section, std::string_view local) const {
    return w.Ensure(section, local, SectionOrder);
}

// The view points into the XML tree, so it must be used or copied before the attribute changes or
// goes away.
std::string_view WordPart::ValueOf(pugi::xml_node parent, std::string_view child) const {
    return w.Attribute(w.Child(parent, child), "val").value();
}

void WordPart::SetValue(pugi::xml_node element, const char* value) const {
    w.EnsureAttribute(element, "val") = value;
}

// Only adds or overwrites: an unset name or color, a size of 0 and false flags leave what `look`
// already has. A record's cell thus stays bold if the look it copies is bold.
void WordPart::ApplyFont(pugi::xml_node look, const WordFont& font) const {
    const auto set = [&](std::string_view property, const QByteArray& value) {
        SetValue(w.Ensure(look, property, RunOrder), value.constData());
    };
    if (!font.name.isEmpty())
        for (const char* script : {"ascii", "hAnsi", "cs"})
            w.EnsureAttribute(w.Ensure(look, "rFonts", RunOrder), script) =
                Xml::SafeText(font.name).constData();
    if (font.bold)
        set("b", "1");
    if (font.italic)
        set("i", "1");
    // The mask drops the alpha byte, and the padding restores leading zeros: 0xFF000080 becomes
    // "000080" instead of "80".
    if (font.color)
        set("color",
            QByteArray::number(*font.color & 0xFFFFFF, 16).toUpper().rightJustified(6, '0'));
    // Word counts in half points, so 10.5 points are written as 21.
    if (font.size > 0)
        set("sz", QByteArray::number(qRound(font.size * 2)));
    if (font.underline)
        set("u", "single");
}

// Copies the look first and applies `font` on top of it, then cuts the text at tabs and line ends,
// which need elements of their own. The run must be empty because `rPr` has to be its first child.
void WordPart::WriteText(pugi::xml_node run, QStringView text, pugi::xml_node look,
                         const WordFont& font) const {
    pugi::xml_node properties = look ? run.append_copy(look) : w.Append(run, "rPr");
    // Marks of tracked changes belong to the place that the look was taken from.
    for (const char* mark : {"ins", "del", "moveFrom", "moveTo", "rPrChange"})
        properties.remove_child(w.Child(properties, mark));
    ApplyFont(properties, font);
    if (!properties.first_child())
        run.remove_child(properties);

    qsizetype from = 0;
    // Runs one step past the end, so that the last piece is written by the same code. For "a\r\nb"
    // it writes text, one break, text.
    for (qsizetype i = 0; i <= text.size(); ++i) {
        const QChar c = i < text.size() ? text[i] : QChar();
        if (i < text.size() && c != u'\t' && c != u'\r' && c != u'\n')
            continue;
        if (i > from)
            Xml::SetText(w.Append(run, "t"), text.mid(from, i - from));
        // The CR of a CR LF pair writes nothing; the LF that follows it writes the single break.
        if (i < text.size() && !text.mid(i).startsWith(u"\r\n"))
            w.Append(run, c == u'\t' ? "tab" : "br");
        from = i + 1;
    }
}

// Returns the section properties that govern the node, or a null node if there are none; RoomAt
// then falls back on its default page.
pugi::xml_node WordPart::SectionOf(pugi::xml_node node) const {
    pugi::xml_node body = w.Ancestor(node, "body");
    // Headers and footers have no body above them, so the last section of the main document stands
    // in for theirs.
    if (!body) {
        const pugi::xml_node document = m_package->Read(m_package->MainPart());
        return w.Child(w.Child(document, "body"), "sectPr");
    }
    // Climbs to the direct child of the body, because only there can siblings be walked to the end
    // of the section.
    while (node.parent() != body)
        node = node.parent();
    // A section's properties stand at its end.
    for (; node; node = node.next_sibling()) {
        if (w.Is(node, "sectPr"))
            return node;
        // Every section but the last keeps its properties in its final paragraph; those of the
        // last stand directly in the body.
        if (const pugi::xml_node section = w.Child(w.Child(node, "pPr"), "sectPr"))
            return section;
    }
    return {};
}

// Starts with a text column of the page and narrows the width by each cell or text box around the
// node. The height is that of the page between its margins, whatever the node stands in.
QSize WordPart::RoomAt(pugi::xml_node node) const {
    const pugi::xml_node section = SectionOf(node);
    // Each missing value falls back on its own default, which together make A4 with margins of
    // 1134: 11906 - 2 * 1134 = 9638. Negative margins count by their size.
    const auto number = [&](std::string_view child, std::string_view attribute, int otherwise) {
        return std::abs(w.Attribute(w.Child(section, child), attribute).as_int(otherwise));
    };
    int width =
        number("pgSz", "w", 11906) - number("pgMar", "left", 1134) - number("pgMar", "right", 1134);
    // A count below 1 would break the division. Two columns with a gap of 708 on that page get
    // (9638 - 708) / 2 = 4465 each.
    const int columns = std::max(number("cols", "num", 1), 1);
    width = (width - (columns - 1) * number("cols", "space", 708)) / columns;
    const int height =
        number("pgSz", "h", 16838) - number("pgMar", "top", 1134) - number("pgMar", "bottom", 1134);

    // Begins at the parent, so a run passed by WritePicture isn't taken for one that holds a text
    // box. Nested tables are handled from the inside out, and the smallest width wins.
    for (pugi::xml_node above = node.parent(); above; above = above.parent()) {
        if (w.Is(above, "tc")) {
            const pugi::xml_node size = w.Child(w.Child(above, "tcPr"), "tcW");
            const bool inTwips = w.Attribute(size, "type").value() == std::string_view("dxa");
            // Widths in percent or "auto" can't be read as twips, so the cell is taken as an equal
            // share of its row.
            const int cell = inTwips ? w.Attribute(size, "w").as_int()
                                     : width / int(w.Children(above.parent(), "tc").size());
            width = std::min(width, cell - CellMargins);
        } else if (w.Is(above, "r")) {  // The run that holds a text box.
            // The extent belongs to the drawing namespace and not to that of `w`, so it is found
            // by its local name. Its `cx` is in EMU.
            const pugi::xml_node extent =
                above.find_node([](pugi::xml_node n) { return Xml::LocalName(n) == "extent"; });
            if (extent)
                width = std::min(width, extent.attribute("cx").as_int() / EmuPerTwip - CellMargins);
        }
    }
    return {std::max(width, MinRoom), std::max(height, MinRoom)};
}

// The look wins if it names a size. Otherwise the document defaults are read and the default
// paragraph style after them, so that the style overrides: with 22 and 28 half points the result
// is 14 points.
double WordPart::FontSizeOf(pugi::xml_node look) const {
    constexpr int unsetHalfPoints = 20;
    int halfPoints = w.Attribute(w.Child(look, "sz"), "val").as_int();
    const QString part = m_package->TargetOfType(m_package->MainPart(), u"styles"_s);
    if (halfPoints <= 0 && m_package->Has(part)) {
        const pugi::xml_node styles = m_package->Read(part);
        const Xml::Namespace s(styles, WordUri);
        const auto take = [&](pugi::xml_node owner) {
            // The fallback argument keeps the size found so far when this owner has none.
            halfPoints =
                s.Attribute(s.Child(s.Child(owner, "rPr"), "sz"), "val").as_int(halfPoints);
        };
        take(s.Child(s.Child(styles, "docDefaults"), "rPrDefault"));
        for (const pugi::xml_node style : s.Children(styles, "style")) {
            if (s.Attribute(style, "default").as_bool() &&
                s.Attribute(style, "type").value() == std::string_view("paragraph"))
                take(style);
        }
    }
    return (halfPoints > 0 ? halfPoints : unsetHalfPoints) / 2.0;
}

// The run must already be in its place in the document, since the room depends on what surrounds
// it.
void WordPart::WritePicture(pugi::xml_node run, const EmbeddedPicture& picture) const {
    const QSizeF room = QSizeF(RoomAt(run)) * EmuPerTwip;
    // One factor for both sides keeps the proportions, and the 1.0 prevents enlarging. A picture
    // twice as wide as the room gets 0.5, or less if its height demands it.
    const double scale =
        std::min({1.0, room.width() / picture.width, room.height() / picture.height});
    // Each `arg` fills every occurrence of the lowest marker left, so the calls must stay in the
    // order %1 to %4.
    const QByteArray xml = DrawingXml.arg(qint64(picture.width * scale))
                               .arg(qint64(picture.height * scale))
                               .arg(NewId())
                               .arg(m_package->AddPicture(m_name, picture))
                               .toUtf8();
    w.Append(run, "drawing").append_buffer(xml.constData(), xml.size());
}

// The order of the statements is the order in the file: the schema wants `tblPr`, `tblGrid` and
// then the rows, and the children of `tblPr` in the sequence used here.
void WordPart::WriteTable(pugi::xml_node element, const WordTable& table,
                          pugi::xml_node look) const {
    const TableLayout layout = LayOutTable(table, RoomAt(element).width(), FontSizeOf(look));
    const pugi::xml_node properties = w.Append(element, "tblPr");
    const pugi::xml_node size = w.Append(properties, "tblW");
    w.EnsureAttribute(size, "w") = 5000;  // Fiftieths of a percent.
    w.EnsureAttribute(size, "type") = "pct";
    const pugi::xml_node borders = w.Append(properties, "tblBorders");
    for (const char* side : {"top", "left", "bottom", "right", "insideH", "insideV"}) {
        const pugi::xml_node border = w.Append(borders, side);
        SetValue(border, "single");
        // Eighths of a point, so the lines are half a point thick.
        w.EnsureAttribute(border, "sz") = 4;
        w.EnsureAttribute(border, "color") = "202020";
    }
    w.EnsureAttribute(w.Append(properties, "tblLayout"), "type") = "autofit";
    const pugi::xml_node margins = w.Append(properties, "tblCellMar");
    for (const char* side : {"left", "right"}) {
        const pugi::xml_node margin = w.Append(margins, side);
        w.EnsureAttribute(margin, "w") = layout.margins / 2;
        w.EnsureAttribute(margin, "type") = "dxa";
    }

    const pugi::xml_node grid = w.Append(element, "tblGrid");
    for (const int width : layout.widths)
        w.EnsureAttribute(w.Append(grid, "gridCol"), "w") = width;

    // An empty list writes no row, so a table without captions or totals simply lacks them.
    const auto write = [&](const QStringList& cells, TableRow::Kind kind) {
        if (!cells.isEmpty())
            WriteRow(w.Append(element, "tr"), {cells, kind, table.alignments, layout, look});
    };
    write(table.captions, TableRow::Kind::Captions);
    for (const QStringList& row : table.rows)
        write(row, TableRow::Kind::Record);
    write(table.totals, TableRow::Kind::Totals);
}

// Makes one cell for each column of the layout, not for each text, so every row matches the grid.
void WordPart::WriteRow(pugi::xml_node element, const TableRow& row) const {
    const pugi::xml_node properties = w.Append(element, "trPr");
    w.Append(properties, "cantSplit");
    // Word repeats such a row at the top of each page that the table reaches.
    if (row.kind == TableRow::Kind::Captions)
        w.Append(properties, "tblHeader");
    for (size_t column = 0; column < row.layout.widths.size(); ++column) {
        const pugi::xml_node cell = w.Append(element, "tc");
        if (row.kind == TableRow::Kind::Totals)
            w.Append(w.Append(cell, "tcPr"), "noWrap");
        const pugi::xml_node paragraph = w.Append(cell, "p");
        // The spacing and indent of the document's ordinary text would look wrong in a cell.
        w.EnsureAttribute(ParagraphProperty(paragraph, "spacing"), "after") = 0;
        w.EnsureAttribute(ParagraphProperty(paragraph, "ind"), "firstLine") = 0;
        const Qt::Alignment alignment =
            column < row.alignments.size() ? row.alignments[column] : Qt::AlignLeft;
        SetValue(ParagraphProperty(paragraph, "jc"), alignment & Qt::AlignRight     ? "right"
                                                     : alignment & Qt::AlignHCenter ? "center"
                                                                                    : "left");
        // The paragraph's mark would keep the lines as high as those of the ordinary text.
        if (row.layout.fontSize > 0)
            ApplyFont(ParagraphProperty(paragraph, "rPr"), {.size = row.layout.fontSize});
        // `value` gives an empty text past the end of a short row. A font size of 0 means that the
        // layout didn't shrink the letters, and the look's size stays.
        WriteText(w.Append(paragraph, "r"), row.cells.value(qsizetype(column)), row.look,
                  {.size = row.layout.fontSize, .bold = row.kind != TableRow::Kind::Record});
    }
}

// The shared id is what ties the end to its start; only the start carries the name.
void WordPart::WriteBookmark(pugi::xml_node start, pugi::xml_node end, const char* name) const {
    const int id = NewId();
    w.EnsureAttribute(start, "id") = id;
    w.EnsureAttribute(start, "name") = name;
    w.EnsureAttribute(end, "id") = id;
}

// CR LF must be replaced first, or it would count as two line ends. An empty text still gives one
// empty line, so the result is never empty.
QStringList SplitIntoParagraphs(const QString& text) {
    return QString(text).replace(u"\r\n"_s, u"\n"_s).replace(u'\r', u'\n').split(u'\n');
}

QString WordContentType(const QString& kind) {
    return u"application/vnd.openxmlformats-officedocument.wordprocessingml.%1+xml"_s.arg(kind);
}
