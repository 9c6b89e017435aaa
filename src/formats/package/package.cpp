/*
 * Keeps an Office Open XML file in memory as a set of parts, lets callers read and change them,
 * and packs them into a ZIP again. A part holds its bytes; Read adds a parsed tree when first
 * asked, and Edit marks that tree as the source for output. Parts are looked up by lower-case
 * name, while the entry keeps the original spelling. Content types and relationships are parts as
 * well, so adding, linking and removing go through the same Read, Edit and Put.
 */
#include "formats/package/package.h"

#include "util/files/fileerror.h"
#include "util/files/filereplacement.h"

#include <QDir>
#include <QFileInfo>
#include <QUrl>

#include <cerrno>
#include <filesystem>

using namespace Qt::StringLiterals;

namespace {

const QString TypesPart = u"[Content_Types].xml"_s;
constexpr char TypesUri[] = "http://schemas.openxmlformats.org/package/2006/content-types";
constexpr char RelsUri[] = "http://schemas.openxmlformats.org/package/2006/relationships";
constexpr char Declaration[] = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)";

QString TextOf(pugi::xml_node element, const char* attribute) {
    return QString::fromUtf8(element.attribute(attribute).value());
}

void Set(pugi::xml_node element, const char* attribute, const QString& value) {
    Xml::EnsureAttribute(element, attribute) = value.toUtf8().constData();
}

/// With the "/" at the end, or empty.
QString FolderOf(const QString& part) {
    // "word/document.xml" gives "word/". Without a slash the position is -1, which makes the
    // length 0.
    return part.left(part.lastIndexOf(u'/') + 1);
}

// "word/document.xml" gives "word/_rels/document.xml.rels". An empty part gives "_rels/.rels",
// which holds the relationships of the package itself.
QString RelsPartOf(const QString& part) {
    const QString folder = FolderOf(part);
    return folder + u"_rels/"_s + part.mid(folder.size()) + u".rels"_s;
}

// The slash in front makes the package the root while ".." is worked out, and is then cut off.
// From "word/document.xml", "../customXml/item1.xml" becomes "customXml/item1.xml".
QString Resolve(const QString& from, const QString& target) {
    return QDir::cleanPath(target.startsWith(u'/') ? target : u'/' + FolderOf(from) + target)
        .mid(1);
}

bool SameName(const QString& a, const QString& b) {
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

pugi::xml_node FindDefault(pugi::xml_node types, const QString& extension) {
    return types.find_child(
        [&](pugi::xml_node type) { return SameName(TextOf(type, "Extension"), extension); });
}

FileError NotOfKind(const QString& path, PackageKind kind) {
    return FileError(u"Файл «%1» поврежден или не является %2."_s.arg(
        path, kind == PackageKind::Word ? u"документом Word"_s : u"книгой Excel"_s));
}

}  // namespace

// An unedited tree is not copied, since it can be parsed again from the bytes. This keeps copies
// of a template cheap.
Package::Part::Part(const Part& other) : entry(other.entry), edited(other.edited) {
    if (edited) {
        tree = std::make_unique<pugi::xml_document>();
        tree->reset(*other.tree);
    }
}

Package::Package() {
    // These two defaults cover .rels and .xml, which is why Relate can add a relationships part
    // without naming its type.
    Put(TypesPart, Declaration + "<Types xmlns=\""_ba + TypesUri +
                       R"("><Default Extension="rels" ContentType="application/)"
                       R"(vnd.openxmlformats-package.relationships+xml"/>)"
                       R"(<Default Extension="xml" ContentType="application/xml"/></Types>)");
}

Package Package::Open(const QString& path, PackageKind kind) {
    return FromBytes(ReadDocumentFile(path), kind, path);
}

Package Package::FromBytes(const QByteArray& bytes, PackageKind kind, const QString& path) {
    // An encrypted file is not a ZIP, so without this earlier test it would be reported as the
    // wrong kind.
    if (IsEncryptedPackage(bytes))
        throw FileError(
            u"Файл «%1» защищен паролем. Снимите пароль и сохраните файл заново."_s.arg(path));
    const auto entries = bytes.startsWith("PK") ? ReadZip(bytes) : std::nullopt;
    if (!entries)
        throw NotOfKind(path, kind);
    // The constructor has put in a types part of its own. It is cleared so that CheckKind notices
    // when the file lacks one.
    Package package;
    package.m_parts.clear();
    package.m_path = path;
    package.m_archive = bytes;
    for (const ZipEntry& entry : *entries)
        package.m_parts[entry.name.toLower()].entry = entry;
    package.CheckKind(kind);
    return package;
}

void Package::CheckKind(PackageKind kind) {
    // The main part is empty when no relationship names it, and the file is then refused like one
    // of another kind.
    const QString main = MainPart();
    if (!Has(TypesPart) || !Has(main))
        throw NotOfKind(m_path, kind);
    // Relationship types are compared by their last segment, so a strict file has a main part too
    // and gets as far as this. The relationships part exists, as the main part was found through
    // it.
    if (Bytes(RelsPartOf({})).contains("purl.oclc.org/ooxml"))
        throw FileError(
            u"Файл «%1» сохранен в строгом формате Open XML. Сохраните его как "
            u"обычный файл .docx или .xlsx."_s.arg(m_path));
    const QString type = ContentType(main);
    const bool fits = kind == PackageKind::Word
                          ? type.contains(u"wordprocessingml") || type.contains(u"ms-word")
                          : type.contains(u"spreadsheetml") || type.contains(u"ms-excel");
    // The ending "+xml" shuts out the binary .xlsb, whose type also contains "ms-excel".
    if (!fits || !type.endsWith(u"+xml"))
        throw NotOfKind(m_path, kind);
    // What is made from a .dotx or .xltx is an ordinary document.
    if (type.endsWith(u"ml.template.main+xml"))
        SetContentType(
            main, QString(type).replace(u"template"_s,
                                        kind == PackageKind::Word ? u"document"_s : u"sheet"_s));
}

void Package::FailAsDamaged() const {
    throw FileError(u"Файл «%1» поврежден."_s.arg(m_path));
}

QString Package::MainPart() const {
    return TargetOfType({}, u"officeDocument"_s);
}

bool Package::Has(const QString& part) const {
    return m_parts.contains(part.toLower());
}

// A missing part is treated as damage and throws. Where it may be absent, as in Relationships, Has
// is asked first.
const Package::Part& Package::Find(const QString& part) const {
    const auto found = m_parts.find(part.toLower());
    if (found == m_parts.end())
        FailAsDamaged();
    return found->second;
}

// A part that was merely read is returned byte for byte; its tree counts only after Edit.
QByteArray Package::Bytes(const QString& name) const {
    const Part& part = Find(name);
    return part.edited ? Xml::Serialize(*part.tree) : part.entry.bytes;
}

// Parses at the first call and keeps the tree, even in a const package. The returned node belongs
// to that tree, so it must not be used after Put or Remove of the same part.
pugi::xml_node Package::Read(const QString& name) const {
    const Part& part = Find(name);
    if (!part.tree) {
        auto tree = std::make_unique<pugi::xml_document>();
        if (!Xml::Parse(*tree, part.entry.bytes))
            FailAsDamaged();
        part.tree = std::move(tree);
    }
    return part.tree->document_element();
}

pugi::xml_node Package::Edit(const QString& part) {
    // Reading comes first: the flag may be set only when there is a tree, and a part that fails to
    // parse stays unmarked.
    const pugi::xml_node root = Read(part);
    m_parts.at(part.toLower()).edited = true;
    return root;
}

pugi::xml_node Package::FindOverride(const QString& part) const {
    // Part names have a leading slash in the types part but not in this class.
    const QByteArray name = '/' + part.toUtf8();
    return Read(TypesPart).find_child([&](pugi::xml_node type) {
        return qstricmp(type.attribute("PartName").value(), name.constData()) == 0;
    });
}

QString Package::ContentType(const QString& part) const {
    const pugi::xml_node own = FindOverride(part);
    // A type of the part's own wins over the default for its extension. With neither, the node is
    // null and the text empty.
    return TextOf(own ? own : FindDefault(Read(TypesPart), part.section(u'.', -1)), "ContentType");
}

void Package::SetContentType(const QString& part, const QString& contentType) {
    // Edit returns the same tree that FindOverride searches, so a change to the found node is
    // saved.
    const pugi::xml_node types = Edit(TypesPart);
    pugi::xml_node type = FindOverride(part);
    if (!type) {
        type = Xml::Namespace(types, TypesUri).Append(types, "Override");
        Set(type, "PartName", u'/' + part);
    }
    Set(type, "ContentType", contentType);
}

// Adds a part or replaces its bytes. An empty content type leaves the types part alone, so the
// part keeps its own type or the default for its extension.
void Package::Put(const QString& name, const QByteArray& bytes, const QString& contentType) {
    Part& part = m_parts[name.toLower()];
    // An existing part keeps the spelling of its name in the archive.
    part.entry = {part.entry.name.isEmpty() ? name : part.entry.name, bytes};
    // The old tree must go, or Read would still show the former content.
    part.tree.reset();
    part.edited = false;
    if (!contentType.isEmpty())
        SetContentType(name, contentType);
}

// Removes the part's type, its bytes, its own relationships and then the links to it from other
// parts. References to those links by id inside the XML of other parts are left to the caller.
void Package::Remove(const QString& part) {
    if (const pugi::xml_node type = FindOverride(part))
        Edit(TypesPart).remove_child(type);
    m_parts.erase(part.toLower());
    m_parts.erase(RelsPartOf(part).toLower());
    // Read and Edit neither add nor erase parts here, so the loop over the map stays valid.
    for (const auto& [name, rels] : m_parts) {
        if (!name.endsWith(u".rels"))
            continue;
        // "word/_rels/document.xml.rels" gives "word/", from which the targets are resolved. The
        // key is in lower case, hence the comparison without case.
        const QString folder = name.left(name.lastIndexOf(u"_rels/"));
        for (pugi::xml_node next = Read(name).first_child(); next;) {
            // The next sibling is taken before the link may be removed, as a removed node leads
            // nowhere. Edit is called just for a match, so other relationship parts keep their
            // bytes.
            const pugi::xml_node link = std::exchange(next, next.next_sibling());
            if (SameName(Resolve(folder, TextOf(link, "Target")), part))
                Edit(name).remove_child(link);
        }
    }
}

// The count goes on from the last number for the pattern and skips names in the package. With
// image1 and image2 there, the first call gives image3 and the next image4, even if nothing was
// put under image3.
QString Package::FreeName(const QString& pattern) {
    int& number = m_lastNumbers[pattern];
    while (Has(pattern.arg(++number))) {
    }
    return pattern.arg(number);
}

std::vector<PartRelationship> Package::Relationships(const QString& from) const {
    std::vector<PartRelationship> found;
    if (!Has(RelsPartOf(from)))
        return found;
    const pugi::xml_node root = Read(RelsPartOf(from));
    for (const pugi::xml_node link : Xml::Namespace(root, RelsUri).Children(root, "Relationship")) {
        const bool external = TextOf(link, "TargetMode") == u"External";
        QString target = TextOf(link, "Target");
        if (!external)
            target = Resolve(from, target);
        // A target may be percent-encoded while the part's name is not: "image%201.png" is then
        // found as "image 1.png". The name as written is tried first.
        if (!external && !Has(target))
            target = QUrl::fromPercentEncoding(target.toUtf8());
        found.push_back(
            {TextOf(link, "Id"), TextOf(link, "Type").section(u'/', -1), target, external});
    }
    return found;
}

// Gives the part behind an id, or an empty text when the id is unknown or leads outside the
// package.
QString Package::TargetOfId(const QString& from, const QString& id) const {
    for (const PartRelationship& link : Relationships(from))
        if (link.id == id && !link.external)
            return link.target;
    return {};
}

QString Package::TargetOfType(const QString& from, const QString& type) const {
    for (const PartRelationship& link : Relationships(from))
        if (link.type == type && !link.external)
            return link.target;
    return {};
}

QString Package::Relate(const QString& from, const QString& type, const QString& target) {
    const QString rels = RelsPartOf(from);
    if (!Has(rels))
        Put(rels, Declaration + "<Relationships xmlns=\""_ba + RelsUri + "\"/>");
    const pugi::xml_node root = Edit(rels);
    // The count starts at 0 for an opened file too, so the loop steps over ids in use: after rId1
    // and rId2 comes rId3.
    int& number = m_lastNumbers[rels];
    QByteArray id;
    do
        id = "rId" + QByteArray::number(++number);
    while (root.find_child_by_attribute("Id", id.constData()));

    const pugi::xml_node link = Xml::Namespace(root, RelsUri).Append(root, "Relationship");
    Set(link, "Id", QString::fromLatin1(id));
    Set(link, "Type", QString::fromLatin1(Xml::RelationshipsUri) + u'/' + type);
    // From "word/document.xml", the target "word/media/image1.png" is written as
    // "media/image1.png". Both paths begin with a slash, so the current folder of the program
    // plays no part.
    Set(link, "Target", QDir(u'/' + FolderOf(from)).relativeFilePath(u'/' + target));
    return QString::fromLatin1(id);
}

// The ids stay the same, so XML copied from one part to the other keeps its references. Relative
// targets are copied unchanged and therefore need both parts in the same folder. Relationships
// that `to` already had are replaced.
void Package::CopyRelationships(const QString& from, const QString& to) {
    if (Has(RelsPartOf(from)))
        Put(RelsPartOf(to), Bytes(RelsPartOf(from)),
            TextOf(FindOverride(RelsPartOf(from)), "ContentType"));
}

QString Package::AddPicture(const QString& from, const EmbeddedPicture& picture) {
    // The same bytes are stored once, and each use gets a relationship of its own. A new picture
    // has an empty name here, and one whose part was removed is no longer found; both are stored
    // anew.
    QString& part = m_pictures[picture.bytes];
    if (!Has(part)) {
        part = FreeName(FolderOf(MainPart()) + u"media/image%1."_s + picture.extension);
        Put(part, picture.bytes, u"image/"_s + picture.extension);
    }
    return Relate(from, u"image"_s, part);
}

QByteArray Package::ToBytes() const {
    std::vector<ZipEntry> entries;
    for (const auto& [name, part] : m_parts)
        entries.push_back(part.edited ? ZipEntry{part.entry.name, Bytes(name)} : part.entry);
    return WriteZip(entries, m_archive);
}

void Package::RefuseOwnTemplate(const QString& path) const {
    std::error_code missing;
    // Compares the files themselves, so a link or another spelling of the path is recognised. With
    // an error code the call does not throw, and an output that does not exist yet counts as
    // different.
    if (std::filesystem::equivalent(QFileInfo(m_path).filesystemFilePath(),
                                    QFileInfo(path).filesystemFilePath(), missing))
        throw FileError(
            u"Нельзя сохранить документ в файл его шаблона «%1». Укажите другое имя."_s.arg(path));
}

void Package::Save(const OutputFile& file) const {
    RefuseOwnTemplate(file.Path());
    WriteDocumentFile(file, ToBytes());
}

bool IsCompoundFile(QByteArrayView bytes) {
    return bytes.startsWith("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
}

bool IsEncryptedPackage(const QByteArray& bytes) {
    constexpr char16_t stream[] = u"EncryptedPackage";
    // The size includes the closing zero, so a longer name that merely begins this way does not
    // match.
    return IsCompoundFile(bytes) &&
           bytes.contains(QByteArrayView(reinterpret_cast<const char*>(stream), sizeof stream));
}

QByteArray ReadDocumentFile(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        // Kept at once, because building the message could change `errno`.
        const int reason = errno;
        throw FileError(u"Не удалось открыть файл «%1»"_s.arg(path), reason);
    }
    return file.readAll();
}

void WriteDocumentFile(const OutputFile& file, const QByteArray& bytes) {
    FileReplacement replacement(file);
    // The file's own name is tested, so a folder that begins with "temp_" makes no difference.
    if (QFileInfo(file.Path()).fileName().startsWith(u"temp_"))
        replacement.KeepPrivate();
    replacement.Write(bytes);
    // When Write throws, this step is not reached.
    replacement.Commit();
}
