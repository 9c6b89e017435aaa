/*
 * Builds a Word document in memory, from an empty package made here or from a given one, and hands
 * out the package at the end. The constructor makes sure that the body has section properties and
 * finds the highest id in use, from which new ones can go on. Callers then append blocks, which go
 * in before the section properties, or fill bookmarks, once through Bookmarks or record by record
 * through Repeat. ToPackage closes the body with a paragraph where one is needed.
 */
#include "formats/word/worddocument.h"

#include "formats/word/bodycopier.h"

using namespace Qt::StringLiterals;

namespace {

// In twentieths of a point, the unit of w:pgSz: 11906 is 595.3 points, or 210 mm.
constexpr QSize A4(11906, 16838);

void AddPart(Package& package, const QString& part, const QString& type, const QString& root,
             const QString& content) {
    // The content goes in as it is, so it must already be well-formed XML.
    const QString xml =
        uR"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)"
        uR"(<w:%1 xmlns:w="%2">%3</w:%1>)"_s.arg(root, QLatin1String(WordUri), content);
    package.Put(part, xml.toUtf8(), WordContentType(type));
}

Package EmptyDocument(bool landscape) {
    const QString main = u"word/document.xml"_s;
    const QSize page = landscape ? A4.transposed() : A4;
    Package package;
    AddPart(package, main, u"document.main"_s, u"document"_s,
            uR"(<w:body><w:sectPr><w:pgSz w:w="%1" w:h="%2" w:orient="%3"/>)"
            uR"(<w:pgMar w:top="1134" w:right="850" w:bottom="1134" w:left="1418" w:header="708")"
            uR"( w:footer="708" w:gutter="0"/></w:sectPr></w:body>)"_s.arg(page.width())
                .arg(page.height())
                .arg(landscape ? u"landscape"_s : u"portrait"_s));
    package.Relate({}, u"officeDocument"_s, main);
    // The rPr of the defaults has to be the first in the styles, because the constructor applies
    // the document's font to the first one it finds.
    const std::pair<QString, QString> parts[] = {
        {u"styles"_s,
         uR"(<w:docDefaults><w:rPrDefault><w:rPr><w:lang w:val="ru-RU"/></w:rPr></w:rPrDefault>)"
         uR"(</w:docDefaults><w:style w:type="paragraph" w:default="1" w:styleId="Normal">)"
         uR"(<w:name w:val="Normal"/><w:qFormat/></w:style>)"_s},
        // Without this Word opens the document in its compatibility mode.
        {u"settings"_s,
         uR"(<w:compat><w:compatSetting w:name="compatibilityMode")"
         uR"( w:uri="http://schemas.microsoft.com/office/word" w:val="15"/>)"
         uR"(</w:compat>)"_s}};
    for (const auto& [type, content] : parts) {
        const QString part = u"word/%1.xml"_s.arg(type);
        AddPart(package, part, type, type, content);
        package.Relate(main, type, part);
    }
    return package;
}

QStringList RelatedParts(const Package& package, const QStringList& types) {
    QStringList parts;
    for (const PartRelationship& link : package.Relationships(package.MainPart()))
        if (types.contains(link.type) && package.Has(link.target))
            parts << link.target;
    return parts;
}

int HighestId(pugi::xml_node root) {
    // Programs that pick ids at random go up to the limit; counting on from there would overflow.
    constexpr qint64 randomIds = 1'000'000'000;
    const Xml::Namespace w(root, WordUri);
    qint64 highest = 0;
    for (pugi::xml_node node = root; node; node = Xml::Next(node, root)) {
        const pugi::xml_attribute id =
            Xml::LocalName(node) == "docPr" ? node.attribute("id") : w.Attribute(node, "id");
        // With ids 3, 17 and 1,500,000,000 the result is 17. A missing id reads as 0 and changes
        // nothing.
        if (id.as_llong() < randomIds)
            highest = std::max<qint64>(highest, id.as_llong());
    }
    return int(highest);
}

}  // namespace

WordDocument::WordDocument(const Setup& setup) : WordDocument(EmptyDocument(setup.landscape)) {
    const WordPart styles(m_package, u"word/styles.xml"_s, m_lastId);
    styles.ApplyFont(styles.w.Descendants(styles.Root(), "rPr").front(), setup.font);
    styles.MarkChanged();
}

WordDocument::WordDocument(const Package& package)
    : m_package(package),
      m_main(m_package, m_package.MainPart(), m_lastId),
      m_body(m_main.w.Child(m_main.Root(), "body")) {
    if (!m_body)
        m_package.FailAsDamaged();
    m_section = m_main.w.Child(m_body, "sectPr");
    // AddBlock inserts before this element, so there must be one even in an empty body.
    if (!m_section)
        m_section = m_main.w.Append(m_body, "sectPr");
    m_main.MarkChanged();
    // New ids must differ from those in the body, headers, footers and notes, so the highest of
    // them all counts.
    m_lastId = HighestId(m_body);
    for (const QString& part :
         RelatedParts(m_package, {u"header"_s, u"footer"_s, u"footnotes"_s, u"endnotes"_s}))
        m_lastId = std::max(m_lastId, HighestId(m_package.Read(part)));
}

WordBookmarks WordDocument::Bookmarks() {
    WordBookmarks bookmarks;
    bookmarks.Collect(m_main, m_body);
    for (const QString& name : RelatedParts(m_package, {u"header"_s, u"footer"_s})) {
        const WordPart part(m_package, name, m_lastId);
        bookmarks.Collect(part, part.Root());
    }
    return bookmarks;
}

void WordDocument::Repeat(qsizetype count,
                          const std::function<void(WordBookmarks&, qsizetype)>& fill) {
    // Without records the body stays as it is, with its bookmarks unfilled.
    if (count < 1)
        return;
    BodyCopier copier(m_package, m_body, m_lastId);
    for (qsizetype number = 0; number < count; ++number)
        copier.AddCopy([&](WordBookmarks& bookmarks) { fill(bookmarks, number); });
    // The old body is gone now, so both handles must be fetched again. Bookmarks collected before
    // this call belong to the removed body.
    m_body = copier.Finish();
    m_section = m_main.w.Child(m_body, "sectPr");
}

pugi::xml_node WordDocument::AddBlock(std::string_view local) {
    // Keeps the section properties last in the body, where Word expects them.
    return m_main.InsertBefore(m_section, local);
}

void WordDocument::AddParagraph(const QString& text, const WordFont& font) {
    for (const QString& line : SplitIntoParagraphs(text)) {
        const pugi::xml_node paragraph = AddBlock("p");
        // An empty line still gives a paragraph, only without a run.
        if (!line.isEmpty())
            m_main.WriteText(m_main.w.Append(paragraph, "r"), line, {}, font);
    }
}

void WordDocument::AddBookmark(const QString& name) {
    const pugi::xml_node paragraph = AddBlock("p");
    // A name that Word would refuse, such as one of 41 letters, leaves just an empty paragraph.
    if (!IsWordBookmarkName(name))
        return;
    const pugi::xml_node start = m_main.w.Append(paragraph, "bookmarkStart");
    m_main.WriteBookmark(start, m_main.w.Append(paragraph, "bookmarkEnd"),
                         name.toUtf8().constData());
}

void WordDocument::AddPicture(const EmbeddedPicture& picture) {
    m_main.WritePicture(m_main.w.Append(AddBlock("p"), "r"), picture);
}

void WordDocument::AddTable(const WordTable& table) {
    // Word merges tables that touch, so an empty paragraph keeps them apart.
    if (m_main.w.Is(m_section.previous_sibling(), "tbl"))
        AddBlock("p");
    m_main.WriteTable(AddBlock("tbl"), table, {});
}

void WordDocument::EndWithParagraph() {
    // Word needs a paragraph behind a table that closes the body. A second call finds it there and
    // adds nothing, so ToPackage may be called repeatedly.
    const pugi::xml_node last = m_section.previous_sibling();
    if (!last || m_main.w.Is(last, "tbl"))
        AddBlock("p");
}

const Package& WordDocument::ToPackage() {
    EndWithParagraph();
    return m_package;
}
