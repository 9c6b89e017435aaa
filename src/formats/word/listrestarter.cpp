/*
 * Gives the numbered lists in a copied body new list ids, so that their counting doesn't run on
 * from the copy before. The constructor indexes the lists and styles of the package. Restart then
 * goes through the paragraphs of a copy, takes the list from the paragraph or else from its style,
 * and asks AddListLike for one new list per old one. New lists join the same index, so ids keep
 * rising from call to call.
 */
#include "formats/word/listrestarter.h"

using namespace Qt::StringLiterals;

namespace {

/// Styles of a damaged file may be based on each other.
constexpr int MaxStyleDepth = 20;

}  // namespace

ListRestarter::ListRestarter(Package& package, int& lastId) {
    const QString numbering = package.TargetOfType(package.MainPart(), u"numbering"_s);
    // Without a numbering part the index stays empty, and AddListLike returns before it would use
    // m_numbering.
    if (package.Has(numbering)) {
        const Xml::Namespace& w = m_numbering.emplace(package, numbering, lastId).w;
        for (const pugi::xml_node list : w.Children(m_numbering->Root(), "num"))
            m_lists[w.Attribute(list, "numId").as_int()] = list;
    }
    const QString styles = package.TargetOfType(package.MainPart(), u"styles"_s);
    if (package.Has(styles)) {
        const Xml::Namespace& w = m_styles.emplace(package, styles, lastId).w;
        for (const pugi::xml_node style : w.Children(m_styles->Root(), "style"))
            m_stylesById[w.Attribute(style, "styleId").value()] = style;
    }
}

void ListRestarter::Restart(const WordPart& main, pugi::xml_node copy) {
    const Xml::Namespace& w = main.w;
    // Lives for one call: paragraphs that shared a list in this copy also share its replacement.
    std::map<int, int> newLists;
    for (const pugi::xml_node paragraph : w.Descendants(copy, "p")) {
        const pugi::xml_node properties = w.Child(paragraph, "pPr");
        pugi::xml_node numbering = w.Child(properties, "numPr");
        const pugi::xml_node inherited = NumberingOfStyle(main.ValueOf(properties, "pStyle"));
        // A list that comes from the style is written into the paragraph, as a new id in the style
        // would reach all copies.
        if (!numbering && inherited) {
            numbering = main.ParagraphProperty(paragraph, "numPr");
            for (const pugi::xml_node child : inherited)
                numbering.append_copy(child);
            main.w.EnsureAttribute(main.Properties(numbering, "ilvl"), "val") =
                w.Attribute(w.Child(inherited, "ilvl"), "val").as_int();
        }
        // An unnumbered paragraph gives a null attribute here, which reads as 0 and ignores the
        // assignment below.
        pugi::xml_attribute id = w.Attribute(w.Child(numbering, "numId"), "val");
        if (!newLists.contains(id.as_int()))
            newLists[id.as_int()] = AddListLike(id.as_int());
        id = newLists[id.as_int()];
    }
}

pugi::xml_node ListRestarter::NumberingOfStyle(std::string_view style) const {
    for (int depth = 0; depth < MaxStyleDepth && m_stylesById.contains(style); ++depth) {
        const pugi::xml_node element = m_stylesById.at(style);
        const Xml::Namespace& w = m_styles->w;
        if (const pugi::xml_node numbering = w.Child(w.Child(element, "pPr"), "numPr"))
            return numbering;
        style = m_styles->ValueOf(element, "basedOn");
    }
    return {};
}

int ListRestarter::AddListLike(int list) {
    if (!m_lists.contains(list))
        return 0;
    const Xml::Namespace& w = m_numbering->w;
    pugi::xml_node root = m_numbering->Root();
    const auto [lastId, lastList] = *m_lists.rbegin();
    // With ids 1, 2 and 5 in use, the new list gets 6 and stands behind list 5.
    pugi::xml_node added = m_lists[lastId + 1] = root.insert_copy_after(m_lists[list], lastList);
    added.remove_attributes();
    w.EnsureAttribute(added, "numId") = lastId + 1;

    const pugi::xml_node definition = root.find_child_by_attribute(
        w.Name("abstractNum").c_str(), w.Name("abstractNumId").c_str(),
        std::string(m_numbering->ValueOf(added, "abstractNumId")).c_str());
    // Lists that share a definition count on together in Word, so each level needs an override
    // that starts it again. An override that is already there keeps its value.
    for (const pugi::xml_node level : w.Children(definition, "lvl")) {
        const char* depth = w.Attribute(level, "ilvl").value();
        pugi::xml_node own = added.find_child_by_attribute(w.Name("ilvl").c_str(), depth);
        if (!own) {
            own = w.Append(added, "lvlOverride");
            w.EnsureAttribute(own, "ilvl") = depth;
        }
        if (!w.Child(own, "startOverride"))
            w.EnsureAttribute(m_numbering->Properties(own, "startOverride"), "val") =
                w.Attribute(w.Child(level, "start"), "val").as_int();
    }
    m_numbering->MarkChanged();
    return lastId + 1;
}
