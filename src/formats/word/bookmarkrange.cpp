/*
 * Replaces what lies between the two marks of a Word bookmark with text, a picture or a table.
 * Each setter first calls Clear, which fits the range to table cells and whole fields, deletes the
 * covered runs, joins their paragraphs and leaves the end mark right behind the start mark. New
 * content then goes in before the end mark, and its runs join the set that the caller passes from
 * range to range, so that an overlapping bookmark filled later spares them. Positions follow
 * document order within one story: the body, a text box or the root of the part.
 */
#include "formats/word/bookmarkrange.h"

#include <algorithm>

namespace {

void MoveBefore(pugi::xml_node node, pugi::xml_node next) {
    next.parent().insert_move_before(node, next);
}

void MoveAfter(pugi::xml_node node, pugi::xml_node previous) {
    previous.parent().insert_move_after(node, previous);
}

/// A field of Word, as positions among the runs of its story.
struct FieldSpan {
    size_t begin = 0;
    size_t separator = SIZE_MAX;
    size_t end = 0;
    bool isFormField = false;
};

/// Inner fields come before those that hold them.
std::vector<FieldSpan> FindFields(const std::vector<pugi::xml_node>& runs,
                                  const Xml::Namespace& w) {
    std::vector<FieldSpan> open;
    std::vector<FieldSpan> fields;
    for (size_t i = 0; i < runs.size(); ++i) {
        for (const pugi::xml_node mark : w.Children(runs[i], "fldChar")) {
            const std::string_view type = w.Attribute(mark, "fldCharType").value();
            if (type == "begin") {
                open.push_back({.begin = i, .isFormField = bool(w.Child(mark, "ffData"))});
            } else if (!open.empty() && type == "separate") {
                open.back().separator = i;
            } else if (!open.empty()) {
                fields.emplace_back(open.back()).end = i;
                open.pop_back();
            }
        }
    }
    return fields;
}

}  // namespace

BookmarkRange::BookmarkRange(const WordPart& part, pugi::xml_node start, pugi::xml_node end)
    : m_part(part), w(part.w), m_start(start), m_end(end) {}

void BookmarkRange::SetText(const QString& text, WrittenRuns& written) {
    pugi::xml_document store;
    const pugi::xml_node look = Clear(written, store);
    // A link or a content control can't hold the end of a paragraph; there lines are only broken.
    const QStringList lines =
        w.Is(m_end.parent(), "p") ? SplitIntoParagraphs(text) : QStringList(text);
    for (qsizetype i = 0; i < lines.size(); ++i) {
        // For two lines A and B, the split moves the start mark and A to a new paragraph above; B
        // is then written before the end mark, which stays in the old paragraph.
        if (i > 0)
            SplitParagraph();
        const pugi::xml_node run = m_part.InsertBefore(m_end, "r");
        m_part.WriteText(run, lines[i], look);
        written.insert(run);
    }
}

void BookmarkRange::SetPicture(const EmbeddedPicture& picture, WrittenRuns& written) {
    pugi::xml_document store;
    Clear(written, store);
    const pugi::xml_node run = m_part.InsertBefore(m_end, "r");
    m_part.WritePicture(run, picture);
    written.insert(run);
    if (w.Is(m_end.parent(), "p"))
        SplitParagraph();
}

void BookmarkRange::SetTable(const WordTable& table, WrittenRuns& written) {
    pugi::xml_document store;
    const pugi::xml_node look = Clear(written, store);
    while (!w.Is(m_end.parent(), "p"))
        MoveAfter(m_end, m_end.parent());

    const pugi::xml_node paragraph = m_end.parent();
    bool textBefore = false;
    for (pugi::xml_node node = paragraph; node != m_end; node = Following(node, paragraph))
        textBefore |= w.Is(node, "r");
    pugi::xml_node above = paragraph.previous_sibling();
    while (above && !w.Is(above, "p") && !w.Is(above, "tbl"))
        above = above.previous_sibling();
    // Two tables without a paragraph between them would become one.
    if (textBefore || w.Is(above, "tbl"))
        SplitParagraph();

    // After a split this handle still means the paragraph with the end mark, as the earlier
    // content went to a new one. The table lands between the two.
    const pugi::xml_node element = m_part.InsertBefore(paragraph, "tbl");
    m_part.WriteTable(element, table, look);
    for (const pugi::xml_node run : w.Descendants(element, "r"))
        written.insert(run);
}

pugi::xml_node BookmarkRange::Clear(const WrittenRuns& written, pugi::xml_document& store) {
    m_part.MarkChanged();
    if (Story(m_start) != Story(m_end))
        MoveAfter(m_end, m_start);
    NarrowToColumns();
    WidenToWholeFields();
    // Collected before the start mark moves: the move may carry it past the end mark, and the walk
    // would then run on to the end of the story.
    const std::vector<pugi::xml_node> covered = CoveredRuns(written);
    MoveStartIntoParagraph(written);
    const pugi::xml_node look = store.append_copy(FindLook(covered));

    const pugi::xml_node last =
        covered.empty() ? pugi::xml_node() : w.Ancestor(covered.back(), "p");
    // RemoveRun keeps a link or content control that holds a mark, so the end mark has to leave
    // before the runs go.
    MoveAfter(m_end, m_start);
    for (const pugi::xml_node run : covered)
        RemoveRun(run);
    JoinParagraphs(w.Ancestor(m_start, "p"), last);

    // Word would show the control's prompt or its bound value in place of the text.
    pugi::xml_node control = w.Child(w.Ancestor(m_start, "sdt"), "sdtPr");
    for (const char* property : {"showingPlcHdr", "dataBinding"})
        control.remove_child(w.Child(control, property));
    return look;
}

// A bookmark on table cells starts in the first cell of the row and only names its columns.
void BookmarkRange::NarrowToColumns() {
    const pugi::xml_attribute firstColumn = w.Attribute(m_start, "colFirst");
    if (!firstColumn)
        return;
    pugi::xml_node row = w.Ancestor(m_start, "tr");
    for (pugi::xml_node node = m_start; node && !row; node = node.next_sibling())
        if (w.Is(node, "tr"))
            row = node;
    const std::vector<pugi::xml_node> cells = w.Children(row, "tc");
    // With colFirst 1 and colLast 2 in a row of four cells, the start mark goes to the front of
    // cells[1] and the end mark to the back of cells[2]. A missing colLast reads as 0 and is
    // raised to colFirst; one past the row is cut to its last cell.
    const size_t first = firstColumn.as_uint();
    const size_t last = std::max<size_t>(first, w.Attribute(m_start, "colLast").as_uint());
    // The marks now enclose the cells themselves. If the column numbers stayed, filling the range
    // again would move the marks once more.
    m_start.remove_attribute(firstColumn);
    m_start.remove_attribute(w.Attribute(m_start, "colLast"));
    if (first >= cells.size())
        return MoveAfter(m_end, m_start);
    MoveAfter(m_start, m_part.Properties(cells[first], "tcPr"));
    pugi::xml_node(cells[std::min(last, cells.size() - 1)]).append_move(m_end);
}

void BookmarkRange::WidenToWholeFields() {
    const pugi::xml_node story = Story(m_start);
    std::vector<pugi::xml_node> items;
    for (pugi::xml_node node = story; node; node = Following(node, story))
        if (node == m_start || node == m_end || (w.Is(node, "r") && w.Child(node, "fldChar")))
            items.push_back(node);
    size_t start = std::ranges::find(items, m_start) - items.begin();
    size_t end = std::ranges::find(items, m_end) - items.begin();
    if (end < start)
        return MoveAfter(m_end, m_start);

    // Inner fields come first: growing over one can make the range cut into the field around it,
    // which is then checked against the new positions.
    for (const FieldSpan& field : FindFields(items, w)) {
        // Take five items, 0 to 4. With begin 0, separator 1, marks at 2 and 3 and end 4, the
        // bookmark lies in the result alone and the field stays. With begin 0, start mark 1,
        // separator 2, end mark 3 and end 4, it cuts through the field and grows to cover it all.
        // A field without a separator has SIZE_MAX there and so never passes as result only; a
        // form field is always taken whole.
        const bool onlyInResult = field.separator < start && end < field.end && !field.isFormField;
        if (start > field.end || end < field.begin || onlyInResult)
            continue;
        if (field.begin < start)
            MoveBefore(m_start, items[start = field.begin]);
        if (field.end > end)
            MoveAfter(m_end, items[end = field.end]);
    }
}

std::vector<pugi::xml_node> BookmarkRange::CoveredRuns(const WrittenRuns& written) const {
    std::vector<pugi::xml_node> runs;
    const pugi::xml_node story = Story(m_start);
    // Runs with a mark inside, such as one that holds a text box, are left out, because other
    // ranges keep handles to those marks.
    for (pugi::xml_node node = m_start; node && node != m_end; node = Following(node, story))
        if (w.Is(node, "r") && !written.contains(node) && !HoldsMark(node))
            runs.push_back(node);
    return runs;
}

void BookmarkRange::MoveStartIntoParagraph(const WrittenRuns& written) {
    const pugi::xml_node story = Story(m_start);
    // A mark placed directly in a text box also has a paragraph above it, but that one belongs to
    // the outer story and doesn't count.
    if (const pugi::xml_node own = w.Ancestor(m_start, "p"); own && Story(own) == story)
        return;
    pugi::xml_node paragraph = m_start;
    while (paragraph && !w.Is(paragraph, "p"))
        paragraph = Following(paragraph, story);
    if (!paragraph) {
        const pugi::xml_node section = w.Child(story, "sectPr");
        paragraph = section ? m_part.InsertBefore(section, "p") : w.Append(story, "p");
    }
    pugi::xml_node previous = m_part.Properties(paragraph, "pPr");
    for (const pugi::xml_node child : paragraph)
        if (written.contains(child))
            previous = child;
    MoveAfter(m_start, previous);
}

// Prefers the first covered run with text, then the first covered run, then the nearest run before
// the start mark among its siblings, then the format of the paragraph mark. The result is null
// when the chosen one has no rPr.
pugi::xml_node BookmarkRange::FindLook(const std::vector<pugi::xml_node>& covered) const {
    for (const pugi::xml_node run : covered)
        if (w.Child(run, "t"))
            return w.Child(run, "rPr");
    if (!covered.empty())
        return w.Child(covered.front(), "rPr");
    for (pugi::xml_node node = m_start; node; node = node.previous_sibling())
        if (w.Is(node, "r"))
            return w.Child(node, "rPr");
    return w.Child(w.Child(w.Ancestor(m_start, "p"), "pPr"), "rPr");
}

// A link, simple field or content control goes with its last run.
void BookmarkRange::RemoveRun(pugi::xml_node run) const {
    pugi::xml_node wrapper = run;
    while (wrapper.parent() && !w.Is(wrapper.parent(), "p"))
        wrapper = wrapper.parent();
    // Of three covered runs alone in a link, the first two are removed singly; the third, by then
    // the only one, takes the link along. A run that stays, such as a newly written one, keeps the
    // count above one.
    const bool emptied = wrapper != run && wrapper.parent() && !HoldsMark(wrapper) &&
                         w.Descendants(wrapper, "r").size() == 1;
    Xml::Remove(emptied ? wrapper : run);
}

// Like typing over a selection, this deletes the ends of the paragraphs that were covered. Tables
// and section breaks stay, and so do the paragraphs round them.
void BookmarkRange::JoinParagraphs(pugi::xml_node first, pugi::xml_node last) const {
    // Ends under different parents, such as two table cells, are not joined, so each cell keeps
    // its paragraph.
    if (!last || first == last || first.parent() != last.parent())
        return;
    std::vector<pugi::xml_node> joined;
    for (pugi::xml_node node = first; node && (joined.empty() || joined.back() != last);
         node = node.next_sibling()) {
        if (w.Is(node, "tbl") || w.Is(node, "sdt") || w.Child(w.Child(node, "pPr"), "sectPr"))
            break;
        if (w.Is(node, "p"))
            joined.push_back(node);
    }
    for (size_t i = 1; i < joined.size(); ++i) {
        // Marks between the two paragraphs keep their order among the rest.
        while (first.next_sibling() != joined[i])
            first.append_move(first.next_sibling());
        Xml::Remove(w.Child(joined[i], "pPr"));
        while (joined[i].first_child())
            first.append_move(joined[i].first_child());
        Xml::Remove(joined[i]);
    }
}

void BookmarkRange::SplitParagraph() {
    const pugi::xml_node tail = m_end.parent();
    const pugi::xml_node properties = w.Child(tail, "pPr");
    pugi::xml_node head = m_part.InsertBefore(tail, "p");
    // A copied section break would end the section twice, and a page break left on the tail would
    // start another page.
    Xml::Remove(w.Child(head.append_copy(properties), "sectPr"));
    Xml::Remove(w.Child(properties, "pageBreakBefore"));
    for (pugi::xml_node next = tail.first_child(); next != m_end;)
        if (const pugi::xml_node node = std::exchange(next, next.next_sibling());
            node != properties)
            head.append_move(node);
}

bool BookmarkRange::HoldsMark(pugi::xml_node node) const {
    return node.find_node([&](pugi::xml_node inner) {
        return w.Is(inner, "bookmarkStart") || w.Is(inner, "bookmarkEnd");
    });
}

pugi::xml_node BookmarkRange::Story(pugi::xml_node node) const {
    while (node != m_part.Root() && !w.Is(node, "txbxContent") && !w.Is(node, "body"))
        node = node.parent();
    return node;
}

// Runs are not entered because a text box inside one is a story of its own. Climbing stops at the
// story, and null then ends the walk.
pugi::xml_node BookmarkRange::Following(pugi::xml_node node, pugi::xml_node story) const {
    if (node.first_child() && !w.Is(node, "r") && !w.Is(node, "pPr"))
        return node.first_child();
    while (node != story && !node.next_sibling())
        node = node.parent();
    return node == story ? pugi::xml_node() : node.next_sibling();
}
