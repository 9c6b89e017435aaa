#pragma once

#include "formats/package/picture.h"
#include "formats/package/xml.h"
#include "formats/package/zip.h"
#include "util/files/outputfile.h"

#include <QHash>
#include <QStringList>

#include <map>
#include <memory>

enum class PackageKind { Word, Excel };

struct PartRelationship {
    QString id;
    /// The last word of the type's address: "image", "header", "worksheet".
    QString type;
    /// The name of a part, or the address as it is stored when the target is external.
    QString target;
    bool external = false;
};

/// A .docx or .xlsx file in memory: its parts, their content types and their relationships.
///
/// Parts are named without a leading "/" ("word/document.xml"), in any letter case; the empty name
/// stands for the package itself. Parts that are not edited keep their bytes. A copy is cheap and
/// independent of its original. Failures are thrown as FileError, in words for the user.
class Package {
public:
    /// Starts a package without parts.
    Package();
    /// Refuses a file that is missing, damaged, protected by a password, strict or of another kind.
    static Package Open(const QString& path, PackageKind kind);
    /// Like `Open`, for bytes that stand for the file `path`, such as the converter's result.
    static Package FromBytes(const QByteArray& bytes, PackageKind kind, const QString& path = {});

    /// Returns the name of the document or workbook part.
    QString MainPart() const;
    bool Has(const QString& part) const;
    QByteArray Bytes(const QString& part) const;
    QString ContentType(const QString& part) const;
    /// Returns the root element, for reading only. It lives until the part is replaced or removed.
    pugi::xml_node Read(const QString& part) const;
    /// Returns the same element as `Read` and has the tree written back when the package is saved.
    pugi::xml_node Edit(const QString& part);

    /// Adds or replaces a part. An empty content type leaves the registered one.
    void Put(const QString& part, const QByteArray& bytes, const QString& contentType = {});
    /// Removes the part with its content type, its relationships and those that point to it.
    void Remove(const QString& part);
    /// Returns an unused name for a pattern like "xl/charts/chart%1.xml".
    QString FreeName(const QString& pattern);

    std::vector<PartRelationship> Relationships(const QString& from) const;
    /// These return the name of the related part, or an empty text.
    QString TargetOfId(const QString& from, const QString& id) const;
    QString TargetOfType(const QString& from, const QString& type) const;
    /// Adds a relationship and returns its id. `type` is a word, as in `PartRelationship`.
    QString Relate(const QString& from, const QString& type, const QString& target);
    /// Gives the part `to`, which lies in the same folder, the relationships of `from`.
    void CopyRelationships(const QString& from, const QString& to);
    /// Stores the picture, once however often it is added, and returns the id for `from`.
    QString AddPicture(const QString& from, const EmbeddedPicture& picture);

    QByteArray ToBytes() const;
    /// Refuses to overwrite the file that the package was opened from. After a failure the old
    /// file is as it was.
    void Save(const OutputFile& file) const;
    /// Throws when `path` is the file that the package was opened from.
    void RefuseOwnTemplate(const QString& path) const;
    [[noreturn]] void FailAsDamaged() const;

private:
    struct Part {
        Part() = default;
        Part(const Part& other);
        Part& operator=(const Part&) = delete;

        ZipEntry entry;
        mutable std::unique_ptr<pugi::xml_document> tree;
        bool edited = false;
    };

    const Part& Find(const QString& part) const;
    void CheckKind(PackageKind kind);
    void SetContentType(const QString& part, const QString& contentType);
    pugi::xml_node FindOverride(const QString& part) const;

    QString m_path;
    QByteArray m_archive;
    std::map<QString, Part> m_parts;  ///< By name in lower case.
    QHash<QString, int> m_lastNumbers;
    QHash<QByteArray, QString> m_pictures;
};

/// Returns true when the bytes begin like a .doc or .xls file. Newer files with a password do too.
bool IsCompoundFile(QByteArrayView bytes);
/// Returns true for a .docx or .xlsx file that is protected by a password.
bool IsEncryptedPackage(const QByteArray& bytes);
/// Throws FileError when the file can't be read.
QByteArray ReadDocumentFile(const QString& path);
/// Writes the whole file or nothing. Files named "temp_…" can be read by their owner only.
void WriteDocumentFile(const OutputFile& file, const QByteArray& bytes);
