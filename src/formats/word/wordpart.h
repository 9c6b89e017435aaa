#pragma once

#include "formats/package/package.h"
#include "formats/word/wordcontent.h"

#include <QSize>

inline constexpr char WordUri[] = "http://schemas.openxmlformats.org/wordprocessingml/2006/main";

/// Writes runs, tables and pictures into one part of a document: its body, a header or a footer.
/// A `look` is the `w:rPr` element whose format the new text takes, or a null node.
class WordPart {
public:
    /// `lastId` is the highest id of a drawing or bookmark in the whole document.
    WordPart(Package& package, const QString& name, int& lastId);

    const QString& Name() const { return m_name; }
    pugi::xml_node Root() const { return m_root; }
    /// Has the part written back when the document is saved.
    void MarkChanged() const { m_package->Edit(m_name); }
    int NewId() const { return ++*m_lastId; }

    pugi::xml_node InsertBefore(pugi::xml_node next, std::string_view local) const;
    /// Returns the child, which is added as the first when it is missing, as properties must be.
    pugi::xml_node Properties(pugi::xml_node element, std::string_view local) const;
    /// Returns a child of the paragraph's properties, added in its place when it is missing.
    pugi::xml_node ParagraphProperty(pugi::xml_node paragraph, std::string_view local) const;
    /// Returns a child of `w:sectPr`, added in its place when it is missing.
    pugi::xml_node SectionProperty(pugi::xml_node section, std::string_view local) const;
    /// Returns the `w:val` of a child, or an empty text.
    std::string_view ValueOf(pugi::xml_node parent, std::string_view child) const;
    void SetValue(pugi::xml_node element, const char* value) const;

    void ApplyFont(pugi::xml_node look, const WordFont& font) const;
    /// Fills an empty run. Line ends become line breaks.
    void WriteText(pugi::xml_node run, QStringView text, pugi::xml_node look,
                   const WordFont& font = {}) const;
    /// Fills an empty run with the picture, scaled down to the room that the run has.
    void WritePicture(pugi::xml_node run, const EmbeddedPicture& picture) const;
    /// Fills an empty `w:tbl`.
    void WriteTable(pugi::xml_node element, const WordTable& table, pugi::xml_node look) const;
    /// Makes a bookmark of two empty elements.
    void WriteBookmark(pugi::xml_node start, pugi::xml_node end, const char* name) const;

    Xml::Namespace w;

private:
    struct TableRow;

    /// Returns the room for text at the node, in twentieths of a point.
    QSize RoomAt(pugi::xml_node node) const;
    /// In points: the size that the look names, or else that of the ordinary text.
    double FontSizeOf(pugi::xml_node look) const;
    pugi::xml_node SectionOf(pugi::xml_node node) const;
    void WriteRow(pugi::xml_node element, const TableRow& row) const;

    Package* m_package;
    QString m_name;
    pugi::xml_node m_root;
    int* m_lastId;
};

/// Splits at CR LF, CR and LF.
QStringList SplitIntoParagraphs(const QString& text);
/// Returns the content type of a part such as "header" or "styles".
QString WordContentType(const QString& kind);
