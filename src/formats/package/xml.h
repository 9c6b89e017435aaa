#pragma once

#include <QByteArray>
#include <QString>

#include <pugixml.hpp>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Xml {

inline constexpr char RelationshipsUri[] =
    "http://schemas.openxmlformats.org/officeDocument/2006/relationships";

/// Keeps everything, runs of one blank too. Returns false when the bytes are not XML, or when their
/// elements are nested deeper than in any document.
[[nodiscard]] bool Parse(pugi::xml_document& document, QByteArrayView bytes);
/// Returns the node as UTF-8, without added line breaks or indentation.
QByteArray Serialize(pugi::xml_node node);

/// Returns the text as UTF-8 without the characters that XML forbids.
QByteArray SafeText(QStringView text);
/// Like `SafeText`, with `& < > "` escaped, for XML that is built as text.
QByteArray Escaped(QStringView text);
/// Returns true when the text needs `xml:space="preserve"`.
bool HasOuterBlanks(QStringView text);
/// Replaces the element's content by the text and protects its outer blanks.
void SetText(pugi::xml_node element, QStringView text);
/// Returns the attribute, which is added when it is missing.
pugi::xml_attribute EnsureAttribute(pugi::xml_node element, const char* name);
/// Takes the node out of its document.
void Remove(pugi::xml_node node);
/// Returns the element's name without its prefix.
std::string_view LocalName(pugi::xml_node element);

/// Finds and makes the elements of one namespace, under whatever prefix a part gives it.
class Namespace {
public:
    /// Takes the prefix that is declared for `uri` at `scope` or above. Where there is none,
    /// nothing is found.
    Namespace(pugi::xml_node scope, const char* uri);
    /// Declares the namespace at the root element when `scope` does not know it yet.
    static Namespace Declare(pugi::xml_node scope, const char* uri, const char* preferredPrefix);

    /// Returns "w:p" for "p", or "p" in the default namespace.
    std::string Name(std::string_view local) const;
    bool Is(pugi::xml_node node, std::string_view local) const;

    pugi::xml_node Child(pugi::xml_node parent, std::string_view local) const;
    std::vector<pugi::xml_node> Children(pugi::xml_node parent, std::string_view local) const;
    /// In document order.
    std::vector<pugi::xml_node> Descendants(pugi::xml_node root, std::string_view local) const;
    /// Returns the nearest such element above the node.
    pugi::xml_node Ancestor(pugi::xml_node node, std::string_view local) const;
    /// For attributes that carry the prefix, such as `w:val` and `r:id`.
    pugi::xml_attribute Attribute(pugi::xml_node element, std::string_view local) const;
    pugi::xml_attribute EnsureAttribute(pugi::xml_node element, std::string_view local) const;

    pugi::xml_node Append(pugi::xml_node parent, std::string_view local) const;
    /// Adds a child where the schema puts it; `order` lists the parent's children in that order.
    pugi::xml_node Insert(pugi::xml_node parent, std::string_view local,
                          std::span<const std::string_view> order) const;
    /// Returns the child, which is inserted when it is missing.
    pugi::xml_node Ensure(pugi::xml_node parent, std::string_view local,
                          std::span<const std::string_view> order) const;

private:
    bool Matches(std::string_view name, std::string_view local) const;

    std::string m_prefix;  ///< With its colon.
    bool m_declared = false;
};

/// Returns the node that follows in document order inside `root`, children first.
pugi::xml_node Next(pugi::xml_node node, pugi::xml_node root);

}  // namespace Xml
