/*
 * Finds, makes, changes and removes elements of workbook parts through pugixml handles, which edit
 * the document in place. Names are completed with the prefix of the parent, so the same calls work
 * whether or not a file writes its elements with a prefix. Ensure adds the order of the schema to
 * this, and RemoveEntry the upkeep of a list's count. There is no state besides the document
 * itself.
 */
#include "formats/workbook/sheetxml.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace SheetXml {
namespace {

/// Controls are wrapped in an element of another namespace, and stand at the place of their own.
std::string_view PlaceName(pugi::xml_node child) {
    const std::string_view name = Xml::LocalName(child);
    const bool wrapsControls =
        name == "AlternateContent" && Xml::LocalName(child.parent()) == "worksheet";
    // Ensure thereby puts `drawing` before the wrapped controls and `tableParts` behind them.
    return wrapsControls ? "controls" : name;
}

}  // namespace

std::string PrefixOf(pugi::xml_node element) {
    const std::string_view name = element.name();
    // Without a colon, find returns npos, and adding 1 wraps it to 0, which gives an empty prefix.
    // "x:cols" gives "x:".
    return std::string(name.substr(0, name.find(':') + 1));
}

pugi::xml_node Child(pugi::xml_node parent, const char* name) {
    return parent.child((PrefixOf(parent) + name).c_str());
}

// The handles are collected first, so a caller may insert or remove siblings while it walks
// through them.
std::vector<pugi::xml_node> Children(pugi::xml_node parent, const char* name) {
    const std::string fullName = PrefixOf(parent) + name;
    const auto children = parent.children(fullName.c_str());
    return {children.begin(), children.end()};
}

std::vector<pugi::xml_node> AllElements(pugi::xml_node root) {
    std::vector<pugi::xml_node> elements;
    for (pugi::xml_node node = root; node; node = Xml::Next(node, root)) {
        if (node.type() == pugi::node_element)
            elements.push_back(node);
    }
    return elements;
}

pugi::xml_node Append(pugi::xml_node parent, const char* name) {
    return parent.append_child((PrefixOf(parent) + name).c_str());
}

pugi::xml_node Ensure(pugi::xml_node parent, const char* name, std::span<const char* const> order) {
    if (const pugi::xml_node child = Child(parent, name))
        return child;
    // A name that isn't in `order` gives the end, so nothing counts as following it and the child
    // is appended last.
    const auto own = std::find(order.begin(), order.end(), std::string_view(name));
    // Looks for the first child that belongs at or behind the new one's place. A new `cols` thus
    // lands between `sheetFormatPr` and `sheetData`. Children with names unknown to `order` are
    // passed over.
    const pugi::xml_node next = parent.find_child([&](pugi::xml_node child) {
        return std::find(own, order.end(), PlaceName(child)) != order.end();
    });
    const pugi::xml_node child = Append(parent, name);
    return next ? parent.insert_move_before(child, next) : child;
}

void RemoveEntry(pugi::xml_node entry) {
    // The parent must be fetched before the removal, after which the entry's handle is no longer
    // valid.
    pugi::xml_node list = entry.parent();
    list.remove_child(entry);
    // Counted anew rather than decreased, and only elements count, since white space and XML
    // comments can be children too.
    const auto count = std::count_if(list.begin(), list.end(), [](pugi::xml_node child) {
        return child.type() == pugi::node_element;
    });
    // A list without this attribute doesn't gain one, because pugixml ignores writing to a null
    // attribute. An emptied list that is the root element of its part also stays, as a document
    // needs its root.
    list.attribute("count").set_value(count);
    // The list of notes is the one that must stay.
    if (count == 0 && Xml::LocalName(list) != "commentList" && list.parent() != list.root())
        list.parent().remove_child(list);
}

QString Text(pugi::xml_node element) {
    return QString::fromUtf8(element.text().get());
}

QString Get(pugi::xml_node element, const char* attribute) {
    return QString::fromUtf8(element.attribute(attribute).value());
}

void Set(pugi::xml_node element, const char* attribute, const char* value) {
    Xml::EnsureAttribute(element, attribute) = value;
}

void Set(pugi::xml_node element, const char* attribute, const QString& value) {
    // The bytes from SafeText are a temporary that lives until the end of this statement, which is
    // long enough for the call.
    Set(element, attribute, Xml::SafeText(value).constData());
}

void Set(pugi::xml_node element, const char* attribute, int value) {
    Xml::EnsureAttribute(element, attribute) = value;
}

QString GetRelationship(pugi::xml_node element) {
    // The prefix is looked up by the namespace's URI, because a file may bind a prefix other than
    // `r` to it.
    return Get(element, Xml::Namespace(element, Xml::RelationshipsUri).Name("id").c_str());
}

void SetRelationship(pugi::xml_node element, const QString& id) {
    Set(element, Xml::Namespace::Declare(element, Xml::RelationshipsUri, "r").Name("id").c_str(),
        id);
}

QByteArray AsPart(const QString& xml) {
    // The declaration names UTF-8, so it has to go with the conversion beside it.
    return R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)" + xml.toUtf8();
}

QString SpreadsheetType(const QString& kind) {
    return u"application/vnd.openxmlformats-officedocument.spreadsheetml.%1+xml"_s.arg(kind);
}

}  // namespace SheetXml
