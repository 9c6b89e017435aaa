/*
 * Wraps pugixml for document parts: it parses and writes them with their blanks, cleans text for
 * XML, and finds elements by namespace instead of by a fixed prefix. A Namespace looks up its
 * prefix once, from a scope element upwards, and then compares or builds qualified names with it.
 * Lookups of a single node give an empty node for an empty one, so they can be chained without
 * checks in between.
 */
#include "formats/package/xml.h"

#include <algorithm>

namespace Xml {
namespace {

struct ByteWriter : pugi::xml_writer {
    void write(const void* data, size_t size) override {
        bytes.append(static_cast<const char*>(data), qsizetype(size));
    }
    QByteArray bytes;
};

// Surrogates fail here, so a text with an emoji leaves the quick path of SafeText and takes the
// loop that keeps pairs.
bool IsAllowed(char16_t unit) {
    return unit >= 0x20 ? unit < 0xFFFE && !QChar::isSurrogate(unit)
                        : unit == u'\t' || unit == u'\n' || unit == u'\r';
}

/// Removing an element takes some of the stack for each level below it.
bool IsTooDeep(pugi::xml_node root) {
    constexpr int deepest = 2000;
    // The walk uses no recursion, so deep nesting can't exhaust the stack here.
    int depth = 0;
    for (pugi::xml_node node = root.first_child(); node;) {
        if (node.first_child()) {
            node = node.first_child();
            if (++depth > deepest)
                return true;
            continue;
        }
        // Climbs to the nearest node with a next sibling, one level less per step, or to the root,
        // which ends the walk.
        for (; node != root && !node.next_sibling(); --depth)
            node = node.parent();
        node = node == root ? pugi::xml_node() : node.next_sibling();
    }
    return false;
}

}  // namespace

bool Parse(pugi::xml_document& document, QByteArrayView bytes) {
    if (!document.load_buffer(bytes.data(), bytes.size(),
                              pugi::parse_full | pugi::parse_ws_pcdata) ||
        IsTooDeep(document))
        return false;
    // Whatever the part was read in, it is written as UTF-8.
    if (document.first_child().type() == pugi::node_declaration)
        document.first_child().attribute("encoding").set_value("UTF-8");
    return true;
}

QByteArray Serialize(pugi::xml_node node) {
    ByteWriter writer;
    node.print(writer, "", pugi::format_raw, pugi::encoding_utf8);
    return writer.bytes;
}

QByteArray SafeText(QStringView text) {
    if (std::all_of(text.utf16(), text.utf16() + text.size(), IsAllowed))
        return text.toUtf8();
    QString kept;
    // A whole pair is kept and i++ steps over its second half; a lone half fails IsAllowed and is
    // dropped.
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i].isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate())
            kept += text.mid(i++, 2);
        else if (IsAllowed(text[i].unicode()))
            kept += text[i];
    }
    return kept.toUtf8();
}

QByteArray Escaped(QStringView text) {
    QByteArray bytes = SafeText(text);
    // The ampersand is replaced first, or those that the other replacements add would be escaped
    // again.
    if (std::string_view(bytes.constData(), bytes.size()).find_first_of("&<>\"") !=
        std::string_view::npos)
        bytes.replace('&', "&amp;")
            .replace('<', "&lt;")
            .replace('>', "&gt;")
            .replace('"', "&quot;");
    return bytes;
}

bool HasOuterBlanks(QStringView text) {
    return !text.isEmpty() && (text.front().isSpace() || text.back().isSpace());
}

void SetText(pugi::xml_node element, QStringView text) {
    element.remove_children();
    const QByteArray safe = SafeText(text);
    element.text().set(safe.constData());
    // After SafeText, bytes up to a blank can only be blanks, tabs and line breaks. Without the
    // cast, bytes of Cyrillic letters could be negative and count as blanks too.
    if (!safe.isEmpty() && (uchar(safe.front()) <= ' ' || uchar(safe.back()) <= ' '))
        EnsureAttribute(element, "xml:space") = "preserve";
}

pugi::xml_attribute EnsureAttribute(pugi::xml_node element, const char* name) {
    const pugi::xml_attribute attribute = element.attribute(name);
    return attribute ? attribute : element.append_attribute(name);
}

// An empty node has an empty parent, and the call then does nothing, so callers needn't check that
// a child exists.
void Remove(pugi::xml_node node) {
    node.parent().remove_child(node);
}

std::string_view LocalName(pugi::xml_node element) {
    const std::string_view name = element.name();
    // Without a colon find returns npos, and adding 1 wraps to 0, which keeps the whole name.
    return name.substr(name.find(':') + 1);
}

pugi::xml_node Next(pugi::xml_node node, pugi::xml_node root) {
    if (node.first_child())
        return node.first_child();
    for (; node && node != root; node = node.parent())
        if (node.next_sibling())
            return node.next_sibling();
    return {};
}

// The nearest element that declares the URI decides. With both xmlns and xmlns:w for it on that
// element, the prefix is "w:" in whatever order they stand.
Namespace::Namespace(pugi::xml_node scope, const char* uri) {
    for (; scope; scope = scope.parent()) {
        for (const pugi::xml_attribute attribute : scope.attributes()) {
            const std::string_view name = attribute.name();
            if (std::string_view(attribute.value()) != uri || !name.starts_with("xmlns"))
                continue;
            m_declared = true;
            m_prefix.clear();
            // A prefix is preferred to the default namespace, since attributes need one.
            if (name.starts_with("xmlns:")) {
                m_prefix = std::string(name.substr(6)) + ':';
                return;
            }
        }
        if (m_declared)
            return;
    }
}

Namespace Namespace::Declare(pugi::xml_node scope, const char* uri, const char* preferredPrefix) {
    // A default declaration doesn't count here, because its empty prefix can't qualify an
    // attribute.
    if (const Namespace known(scope, uri); !known.m_prefix.empty())
        return known;
    pugi::xml_node root = scope;
    while (root.parent().type() == pugi::node_element)
        root = root.parent();
    std::string name = std::string("xmlns:") + preferredPrefix;
    // The preferred prefix may already stand for another URI: if xmlns:r is taken, xmlns:r1 is
    // tried.
    while (root.attribute(name.c_str()))
        name += '1';
    root.append_attribute(name.c_str()) = uri;
    return {root, uri};
}

std::string Namespace::Name(std::string_view local) const {
    return std::string(m_prefix).append(local);
}

bool Namespace::Matches(std::string_view name, std::string_view local) const {
    // An undeclared namespace has an empty prefix too, so without the flag it would match names
    // that have no prefix. Equal sizes make the two end tests cover the whole name.
    return m_declared && name.size() == m_prefix.size() + local.size() && name.ends_with(local) &&
           name.starts_with(m_prefix);
}

bool Namespace::Is(pugi::xml_node node, std::string_view local) const {
    return Matches(node.name(), local);
}

pugi::xml_node Namespace::Child(pugi::xml_node parent, std::string_view local) const {
    return parent.find_child([&](pugi::xml_node child) { return Is(child, local); });
}

std::vector<pugi::xml_node> Namespace::Children(pugi::xml_node parent,
                                                std::string_view local) const {
    std::vector<pugi::xml_node> found;
    for (const pugi::xml_node child : parent)
        if (Is(child, local))
            found.push_back(child);
    return found;
}

std::vector<pugi::xml_node> Namespace::Descendants(pugi::xml_node root,
                                                   std::string_view local) const {
    // The nodes are gathered before the caller sees them, so it may remove them while looping over
    // the result.
    std::vector<pugi::xml_node> found;
    for (pugi::xml_node node = root.first_child(); node; node = Next(node, root))
        if (Is(node, local))
            found.push_back(node);
    return found;
}

pugi::xml_node Namespace::Ancestor(pugi::xml_node node, std::string_view local) const {
    do
        node = node.parent();
    while (node && !Is(node, local));
    return node;
}

pugi::xml_attribute Namespace::Attribute(pugi::xml_node element, std::string_view local) const {
    return element.find_attribute(
        [&](pugi::xml_attribute attribute) { return Matches(attribute.name(), local); });
}

pugi::xml_attribute Namespace::EnsureAttribute(pugi::xml_node element,
                                               std::string_view local) const {
    return Xml::EnsureAttribute(element, Name(local).c_str());
}

pugi::xml_node Namespace::Append(pugi::xml_node parent, std::string_view local) const {
    return parent.append_child(Name(local).c_str());
}

pugi::xml_node Namespace::Insert(pugi::xml_node parent, std::string_view local,
                                 std::span<const std::string_view> order) const {
    // The new child goes before the first one that the order lists after it; children with
    // unlisted names are passed over. With the order a, b, c and the children a and c, b lands
    // before c. The name itself must be listed, since the search starts one place behind it.
    const auto own = std::ranges::find(order, local);
    Q_ASSERT(own != order.end());
    for (const pugi::xml_node child : parent)
        if (std::find(own + 1, order.end(), LocalName(child)) != order.end())
            return parent.insert_child_before(Name(local).c_str(), child);
    return Append(parent, local);
}

pugi::xml_node Namespace::Ensure(pugi::xml_node parent, std::string_view local,
                                 std::span<const std::string_view> order) const {
    const pugi::xml_node child = Child(parent, local);
    return child ? child : Insert(parent, local, order);
}

}  // namespace Xml
