#include "formats/word/wordbookmarks.h"

#include <algorithm>

namespace {

struct Marks {
    std::string name;
    pugi::xml_node start;
    pugi::xml_node end = {};
};

/// Pairs an end with the nearest start of its id: both forms of a text box may use the same ids.
std::vector<Marks> FindMarks(const WordPart& part, pugi::xml_node scope) {
    const Xml::Namespace& w = part.w;
    std::vector<Marks> found;
    std::map<std::string_view, size_t> open;
    for (pugi::xml_node node = scope; node; node = Xml::Next(node, scope)) {
        if (w.Is(node, "bookmarkStart")) {
            open[w.Attribute(node, "id").value()] = found.size();
            found.push_back({w.Attribute(node, "name").value(), node});
        } else if (w.Is(node, "bookmarkEnd")) {
            if (const auto start = open.extract(w.Attribute(node, "id").value()))
                found[start.mapped()].end = node;
        }
    }
    return found;
}

bool HasWholeBookmark(const std::vector<Marks>& all, std::string_view name) {
    return std::ranges::any_of(all, [&](const Marks& m) { return m.end && m.name == name; });
}

/// Mends what the conversion of a .doc file leaves: starts without an end, mostly beside a whole
/// bookmark of the same name, and form fields without their bookmark. Returns whether there were
/// any.
bool Mend(const WordPart& part, pugi::xml_node scope, const std::vector<Marks>& all) {
    const Xml::Namespace& w = part.w;
    bool mended = false;
    std::set<std::string> ended;
    for (const Marks& marks : all) {
        if (marks.end)
            continue;
        pugi::xml_node parent = marks.start.parent();
        if (HasWholeBookmark(all, marks.name) || !ended.insert(marks.name).second)
            parent.remove_child(marks.start);
        else
            part.WriteBookmark(
                marks.start, parent.insert_child_after(w.Name("bookmarkEnd").c_str(), marks.start),
                marks.name.c_str());
        mended = true;
    }
    for (const pugi::xml_node field : w.Descendants(scope, "ffData")) {
        const std::string name(part.ValueOf(field, "name"));
        pugi::xml_node run = w.Ancestor(field, "r");
        if (name.empty() || !w.Child(field, "textInput") || HasWholeBookmark(all, name) ||
            ended.contains(name))
            continue;
        part.WriteBookmark(part.InsertBefore(run, "bookmarkStart"),
                           run.parent().insert_child_after(w.Name("bookmarkEnd").c_str(), run),
                           name.c_str());
        mended = true;
    }
    return mended;
}

/// LibreOffice may save a bookmark over several paragraphs as two empty ones of the same name, at
/// its two ends. Makes one of them again, and returns whether there were any.
bool JoinHalves(const WordPart& part, const std::vector<Marks>& all) {
    const Xml::Namespace& w = part.w;
    const auto isEmpty = [&](const Marks& marks) {
        pugi::xml_node next = marks.start.next_sibling();
        while (next != marks.end && (w.Is(next, "bookmarkStart") || w.Is(next, "bookmarkEnd")))
            next = next.next_sibling();
        return marks.end && next == marks.end;
    };
    // The two forms of a text box repeat a name too, but each in a story of its own.
    std::map<std::pair<std::string_view, pugi::xml_node>, std::vector<const Marks*>> namesakes;
    for (const Marks& marks : all)
        namesakes[{marks.name, w.Ancestor(marks.start, "txbxContent")}].push_back(&marks);

    bool joined = false;
    for (const auto& [key, halves] : namesakes) {
        if (halves.size() != 2 || !isEmpty(*halves[0]) || !isEmpty(*halves[1]) ||
            halves[0]->start.parent() == halves[1]->start.parent())
            continue;
        halves[0]->end.parent().remove_child(halves[0]->end);
        halves[1]->start.parent().remove_child(halves[1]->start);
        part.WriteBookmark(halves[0]->start, halves[1]->end, halves[0]->name.c_str());
        joined = true;
    }
    return joined;
}

}  // namespace

void WordBookmarks::Collect(const WordPart& part, pugi::xml_node scope) {
    std::vector<Marks> all = FindMarks(part, scope);
    if (Mend(part, scope, all)) {
        part.MarkChanged();
        all = FindMarks(part, scope);
    }
    if (JoinHalves(part, all)) {
        part.MarkChanged();
        all = FindMarks(part, scope);
    }
    for (const Marks& marks : all) {
        const QString name = QString::fromStdString(marks.name);
        // Word sets some of its own, such as "_GoBack" and "OLE_LINK1".
        if (!marks.end || name.isEmpty() || name.startsWith(u'_') || name.startsWith(u"OLE_LINK"))
            continue;
        if (!m_ranges.contains(name))
            m_names << name;
        m_ranges[name].emplace_back(part, marks.start, marks.end);
    }
}

void WordBookmarks::SetText(const QString& name, const QString& text) {
    for (BookmarkRange& range : m_ranges[name])
        range.SetText(text, m_written);
}

void WordBookmarks::SetPicture(const QString& name, const EmbeddedPicture& picture) {
    for (BookmarkRange& range : m_ranges[name])
        range.SetPicture(picture, m_written);
}

void WordBookmarks::SetTable(const QString& name, const WordTable& table) {
    for (BookmarkRange& range : m_ranges[name])
        range.SetTable(table, m_written);
}

bool IsWordBookmarkName(const QString& name) {
    return !name.isEmpty() && name.size() <= 40 && name.front().isLetter() &&
           std::ranges::all_of(name, [](QChar c) { return c.isLetterOrNumber() || c == u'_'; });
}
