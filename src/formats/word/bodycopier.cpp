/*
 * Builds a Word body out of filled copies of one model. The constructor picks the headers and
 * footers that need a part per copy and completes the model's first section. Each AddCopy then
 * clones the model, has the caller fill its bookmarks and moves the content to the end of the new
 * body. The first clone keeps its ids and bookmark names, while later ones get new ones to avoid
 * collisions. Finish comes after the last AddCopy, because it removes the sources of the copies.
 */
#include "formats/word/bodycopier.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

bool IsMarginReference(pugi::xml_node node) {
    return Xml::LocalName(node) == "headerReference" || Xml::LocalName(node) == "footerReference";
}

/// Returns the code of a field with another bookmark's name, if it refers to a renamed one.
QByteArray WithNewNames(const char* code, const QHash<QString, QString>& names) {
    static const QRegularExpression word(uR"(\w+)"_s,
                                         QRegularExpression::UseUnicodePropertiesOption);
    // Whole words are replaced, and unknown ones stand for themselves: with Sum renamed to Sum_7,
    // REF Sum becomes REF Sum_7, but Summary stays.
    const QString text = QString::fromUtf8(code);
    QString result;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : word.globalMatch(text)) {
        result += text.mid(done, match.capturedStart() - done) +
                  names.value(match.captured(), match.captured());
        done = match.capturedEnd();
    }
    return (result + text.mid(done)).toUtf8();
}

}  // namespace

BodyCopier::BodyCopier(Package& package, pugi::xml_node model, int& lastId)
    : m_package(package),
      m_lastId(lastId),
      m_main(package, package.MainPart(), lastId),
      w(m_main.w),
      r(Xml::Namespace::Declare(m_main.Root(), Xml::RelationshipsUri, "r")),
      m_model(model),
      m_body(w.Append(m_main.Root(), "body")),
      m_lists(package, lastId) {
    for (const PartRelationship& link : package.Relationships(m_main.Name())) {
        if ((link.type != u"header" && link.type != u"footer") || !package.Has(link.target))
            continue;
        // Headers and footers with bookmarks or REF fields can differ from copy to copy and need a
        // part each; the rest are shared.
        const WordPart part(package, link.target, lastId);
        WordBookmarks bookmarks;
        bookmarks.Collect(part, part.Root());
        if (!bookmarks.Names().isEmpty() || package.Bytes(link.target).contains(" REF "))
            m_ownMargins[link.id] = link;
    }
    StopInheritance();
}

// In Word a section without a header of some type shows the previous section's, so the first
// section of a copy would take over headers from the end of the copy before. An empty header or
// footer stops this for each type that only later sections have. The model must contain at least
// one sectPr.
void BodyCopier::StopInheritance() {
    const std::vector<pugi::xml_node> sections = w.Descendants(m_model, "sectPr");
    pugi::xml_node first = sections.front();
    for (size_t i = 1; i < sections.size(); ++i) {
        for (const pugi::xml_node reference : sections[i]) {
            if (!IsMarginReference(reference) ||
                first.find_child_by_attribute(reference.name(), w.Name("type").c_str(),
                                              w.Attribute(reference, "type").value()))
                continue;
            const bool header = w.Is(reference, "headerReference");
            const QString kind = header ? u"header"_s : u"footer"_s;
            const QString part = m_package.FreeName(u"word/"_s + kind + u"%1.xml"_s);
            m_package.Put(part,
                          uR"(<w:%1 xmlns:w="%2"><w:p/></w:%1>)"_s
                              .arg(header ? u"hdr"_s : u"ftr"_s, QLatin1String(WordUri))
                              .toUtf8(),
                          WordContentType(kind));
            // The copied reference brings its type and gets the id of the empty part. A further
            // section with the same type then finds it in the test above.
            r.Attribute(first.prepend_copy(reference), "id") =
                m_package.Relate(m_main.Name(), kind, part).toUtf8().constData();
        }
    }
    // Each copy has to begin on a new page, which an odd or even page start ensures as well.
    const std::string_view start = m_main.ValueOf(first, "type");
    if (start != "oddPage" && start != "evenPage")
        m_main.SetValue(m_main.SectionProperty(first, "type"), "nextPage");
}

void BodyCopier::AddCopy(const std::function<void(WordBookmarks&)>& fill) {
    const pugi::xml_node copy = m_main.Root().append_copy(m_model);
    std::vector<Story> stories = CopyMargins(copy);
    stories.insert(stories.begin(), {m_main, copy});
    WordBookmarks bookmarks;
    for (const Story& story : stories)
        bookmarks.Collect(story.part, story.root);
    // The caller knows the bookmarks by the model's names, so filling comes before they are
    // renamed.
    fill(bookmarks);

    if (!std::exchange(m_first, false)) {
        m_lists.Restart(m_main, copy);
        RenameBookmarks(stories);
        for (const Story& story : stories)
            RenewIds(story);
        // RenewIds has left the note references alone, so they still lead to the model's notes.
        CopyNotes(copy, "footnote");
        CopyNotes(copy, "endnote");
    }
    Append(copy);
}

std::vector<BodyCopier::Story> BodyCopier::CopyMargins(pugi::xml_node copy) {
    std::vector<Story> stories;
    for (const pugi::xml_node section : w.Descendants(copy, "sectPr")) {
        for (const pugi::xml_node reference : section) {
            pugi::xml_attribute id = r.Attribute(reference, "id");
            const auto model = m_ownMargins.constFind(QString::fromUtf8(id.value()));
            if (model == m_ownMargins.cend())
                continue;
            // word/header1.xml gives the pattern word/header1_%1.xml, in the same folder, as
            // CopyRelationships demands. The first copy gets a part of its own as well, which
            // leaves the source unfilled for the next.
            const QString name = m_package.FreeName(model->target.chopped(4) + u"_%1.xml"_s);
            m_package.Put(name, m_package.Bytes(model->target), WordContentType(model->type));
            m_package.CopyRelationships(model->target, name);
            id = m_package.Relate(m_main.Name(), model->type, name).toUtf8().constData();
            const WordPart part(m_package, name, m_lastId);
            part.MarkChanged();
            stories.push_back({part, part.Root()});
        }
    }
    return stories;
}

// Two references to one note are damage to Word.
void BodyCopier::CopyNotes(pugi::xml_node copy, const std::string& kind) {
    for (const pugi::xml_node reference : w.Descendants(copy, kind + "Reference")) {
        const WordPart notes(
            m_package, m_package.TargetOfType(m_main.Name(), QString::fromStdString(kind + 's')),
            m_lastId);
        pugi::xml_attribute id = w.Attribute(reference, "id");
        const pugi::xml_node note = notes.Root().append_copy(
            notes.Root().find_child_by_attribute(notes.w.Name("id").c_str(), id.value()));
        if (!note)
            continue;
        // The walk in RenewIds starts at the note itself, so its new id can be read back for the
        // reference.
        RenewIds({notes, note});
        id = notes.w.Attribute(note, "id").value();
        notes.MarkChanged();
    }
}

void BodyCopier::RenewIds(const Story& story) const {
    const Xml::Namespace& names = story.part.w;
    // A comment belongs to one place, the first copy.
    for (const char* mark : {"commentRangeStart", "commentRangeEnd", "commentReference"})
        for (const pugi::xml_node node : names.Descendants(story.root, mark))
            Xml::Remove(node);

    // Keys are the first four letters and the old id: bookmarkStart and bookmarkEnd with id 3
    // share book3, so the end gets the number that the start drew before it.
    std::map<std::string, int> newIds;
    for (pugi::xml_node node = story.root; node; node = Xml::Next(node, story.root)) {
        const std::string_view name = Xml::LocalName(node);
        if (name == "docPr") {
            node.attribute("id") = story.part.NewId();
        } else if (pugi::xml_attribute id = names.Attribute(node, "id");
                   id && !name.ends_with("Reference")) {
            // The end of a range takes the id of its start.
            int& newId = newIds[std::string(name.substr(0, 4)) + id.value()];
            if (!name.ends_with("End"))
                newId = story.part.NewId();
            id = newId;
        } else if (names.Is(node, "sdtPr")) {
            // Controls that are bound to one value would all show the same.
            Xml::Remove(names.Child(node, "dataBinding"));
            Xml::Remove(names.Child(node, "id"));
        }
        for (const char* optional : {"w14:paraId", "w14:textId", "wp14:anchorId", "wp14:editId"})
            node.remove_attribute(optional);
    }
}

void BodyCopier::RenameBookmarks(const std::vector<Story>& stories) const {
    QHash<QString, QString> names;
    for (const auto& [part, root] : stories) {
        for (const pugi::xml_node start : part.w.Descendants(root, "bookmarkStart")) {
            pugi::xml_attribute name = part.w.Attribute(start, "name");
            const QString old = QString::fromUtf8(name.value());
            // Word allows 40 characters: 29 of the old name, an underscore and up to ten digits of
            // an int. Total with the number 57 becomes Total_57.
            if (!names.contains(old))
                names[old] = old.left(29) + u'_' + QString::number(part.NewId());
            name = names[old].toUtf8().constData();
        }
    }
    // A field can stand before its bookmark or in a header, so the new names must be complete
    // before codes are changed.
    for (const auto& [part, root] : stories) {
        for (pugi::xml_node node = root; node; node = Xml::Next(node, root)) {
            if (part.w.Is(node, "instrText"))
                node.text() = WithNewNames(node.text().get(), names).constData();
            // Simple fields keep their code in instr, and links inside the document name their
            // bookmark in anchor.
            for (const char* holder : {"instr", "anchor"})
                if (pugi::xml_attribute code = part.w.Attribute(node, holder))
                    code = WithNewNames(code.value(), names).constData();
        }
    }
}

void BodyCopier::Append(pugi::xml_node copy) {
    // Only the last section's properties stand in the body; the others stand in a paragraph.
    if (const pugi::xml_node section = m_body.last_child()) {
        pugi::xml_node last = section.previous_sibling();
        while (last && !w.Is(last, "p") && !w.Is(last, "tbl") && !w.Is(last, "sdt"))
            last = last.previous_sibling();
        // A table or control can't hold section properties, and a paragraph holds one set at most,
        // so an empty paragraph takes them.
        if (!w.Is(last, "p") || w.Child(w.Child(last, "pPr"), "sectPr"))
            last = m_main.InsertBefore(section, "p");
        // The property made here only marks the place; the real one is moved in front of it and
        // the marker is dropped.
        const pugi::xml_node place = m_main.ParagraphProperty(last, "sectPr");
        place.parent().insert_move_before(section, place);
        Xml::Remove(place);
    }
    const pugi::xml_node section = w.Child(copy, "sectPr");
    while (copy.first_child())
        m_body.append_move(copy.first_child());
    // The copy's own sectPr is moved once more after the rest, so that it ends the body, where the
    // next call looks for it.
    m_body.append_move(section);
    Xml::Remove(copy);
}

pugi::xml_node BodyCopier::Finish() {
    Xml::Remove(m_model);
    for (const PartRelationship& model : std::as_const(m_ownMargins))
        m_package.Remove(model.target);
    return m_body;
}
