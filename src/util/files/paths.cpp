/*
 * Joins and splits paths, turns texts into file names and looks for the data folder and the files
 * in it. File names and folders are cut from the result of `FromStoredPath`, so that only "/" has
 * to be looked for. The tests for absolute paths go by the text alone. The data folder is kept in
 * one variable, which the first call fills and `DataFolderForTests` swaps.
 */
#include "util/files/paths.h"

#include "util/files/fileerror.h"
#include "util/product.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

#include <algorithm>
#include <cerrno>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

// Empty until the folder is first needed, and still empty after `MakeDataFolder` has thrown, so
// that the next call tries again.
QString keptDataFolder;

QString MakeDataFolder() {
    const QStringList parents = {
        QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation), QDir::homePath()};
    // The folder may be in either place, since a documents folder can appear after the first start.
    for (const QString& parent : parents) {
        const QString folder = CombinePath(parent, ProductTitle);
        if (QFileInfo(folder).isDir())
            return folder;
    }
    const QString parent = QFileInfo(parents.first()).isDir() ? parents.first() : parents.last();
    const QString folder = CombinePath(parent, ProductTitle);
    // If `mkdir` fails without setting `errno`, an older error must not be passed on.
    errno = 0;
    if (!QDir().mkdir(folder))
        throw FileError(u"Не удалось создать папку данных \"%1\""_s.arg(folder), errno);
    return folder;
}

bool IsSlash(QChar character) {
    return character == u'/' || character == u'\\';
}

bool EndsWithSlash(const QString& path) {
    return !path.isEmpty() && IsSlash(path.back());
}

// Leaves the root folder "/" as it is.
QString WithoutTrailingSlash(QString path) {
    while (path.size() > 1 && EndsWithSlash(path))
        path.chop(1);
    return path;
}

void Shorten(QString& text, qsizetype length) {
    if (text.size() <= length)
        return;
    // A cut between the two halves of a surrogate pair would leave an invalid character, so the
    // first half goes too.
    text.truncate(length);
    if (!text.isEmpty() && text.back().isHighSurrogate())
        text.chop(1);
}

}  // namespace

QString FromStoredPath(const QString& path) {
    if (!path.contains(u'\\'))
        return path;
    // The longest part that exists is kept as it is, since a folder's own name may contain a "\".
    qsizetype existing = path.size();
    // Goes back one "/" at a time until the part in front exists. If "/home/a\b" is a folder,
    // "/home/a\b/x\y.txt" becomes "/home/a\b/x/y.txt". If nothing exists, as with "C:\a\b", it
    // ends at 0 and each "\" is replaced.
    while (existing > 0 && !QFileInfo::exists(path.first(existing)))
        existing = qMax(path.lastIndexOf(u'/', existing - 1), 0);
    return path.first(existing) + path.sliced(existing).replace(u'\\', u'/');
}

QString GetDataFolder() {
    if (keptDataFolder.isEmpty())
        keptDataFolder = MakeDataFolder();
    return keptDataFolder;
}

// The destructor puts the old value back, so nested objects must end in reverse order.
DataFolderForTests::DataFolderForTests(const QString& folder)
    : m_previous(std::exchange(keptDataFolder, folder)) {}

DataFolderForTests::~DataFolderForTests() {
    keptDataFolder = m_previous;
}

QString FindDataFile(const QString& fileName) {
    QString path = FromStoredPath(fileName);
    if (QFileInfo(path).isFile())
        return path;
    // Joining would drop the leading slashes of an absolute path and look for it inside the data
    // folder.
    if (fileName.isEmpty() || IsAbsolutePath(fileName))
        return {};
    path = FromStoredPath(CombinePath(GetDataFolder(), fileName));
    return QFileInfo(path).isFile() ? path : QString();
}

bool IsDrivePath(const QString& text) {
    return text.size() > 2 && text[1] == u':' && IsSlash(text[2]);
}

bool IsAbsolutePath(const QString& path) {
    return path.startsWith(u'/') || path.startsWith(u"\\\\"_s) || IsDrivePath(path);
}

bool IsAbsoluteFilePath(const QString& path) {
    return IsAbsolutePath(path) && !EndsWithSlash(path);
}

bool IsAbsoluteFolderPath(const QString& path) {
    return IsAbsolutePath(path) && EndsWithSlash(path);
}

bool HasFolderPart(const QString& path) {
    return FromStoredPath(path).contains(u'/');
}

QString CombinePath(const QString& folder, const QString& name) {
    if (folder.isEmpty() || name.isEmpty())
        return folder + name;
    const QString start = WithoutTrailingSlash(folder);
    // The name loses its leading slashes: "/data/" and "/x.txt" give "/data/x.txt".
    const qsizetype nameStart = std::find_if_not(name.begin(), name.end(), IsSlash) - name.begin();
    return (start == u"/"_s ? start : start + u'/') + name.sliced(nameStart);
}

QString GetFileNameOfPath(const QString& path, bool keepExtension) {
    QString name = FromStoredPath(path).section(u'/', -1);
    const QString extension = GetFileExtension(name);
    if (!keepExtension && !extension.isEmpty())
        name.chop(extension.size() + 1);
    return name;
}

QString GetFileExtension(const QString& path) {
    const QString extension = path.section(u'.', -1);
    // Without a dot `section` returns the whole text, so the sizes are compared to keep "abc" from
    // being its own extension.
    const bool fits = (extension.size() == 3 || extension.size() == 4) &&
                      extension.size() < path.size() &&
                      std::all_of(extension.begin(), extension.end(),
                                  [](QChar character) { return character.isLetterOrNumber(); });
    return fits ? extension : QString();
}

QString GetFolderOfPath(const QString& path, bool cutTrailingSlash) {
    QString folder = FromStoredPath(path);
    if (!QFileInfo(folder).isDir())
        folder.truncate(folder.lastIndexOf(u'/') + 1);
    return cutTrailingSlash ? WithoutTrailingSlash(folder) : folder;
}

QString GetParentFolder(const QString& path, bool trailingSlash) {
    const QString folder =
        GetFileExtension(path).isEmpty() ? FromStoredPath(path) : GetFolderOfPath(path);
    // For "/a/b/c.txt" the folder is "/a/b/". Its last slash has to go first, or the search would
    // find that one instead of the one before "b". The root folder is its own parent.
    const QString own = WithoutTrailingSlash(folder);
    const QString parent = own.first(own.lastIndexOf(u'/') + 1);
    return trailingSlash ? parent : WithoutTrailingSlash(parent);
}

QString CleanFileName(const QString& text, const FileNameCleaning& how) {
    QString name = text.trimmed();
    name.replace(u'\t', u'_').remove(QChar(0));
    if (!how.blankReplacement.isEmpty())
        name.replace(u' ', how.blankReplacement);
    const auto isLineEnd = [](QChar character) { return character == u'\r' || character == u'\n'; };
    name.truncate(std::find_if(name.cbegin(), name.cend(), isLineEnd) - name.cbegin());
    if (!how.colonReplacement.isEmpty())
        name.replace(u':', how.colonReplacement);
    name.removeIf([](QChar character) { return u"\\/*?\"<>|[]!"_s.contains(character); });
    for (const QString& part : how.remove)
        name.remove(part);
    if (how.maxLength > 0)
        Shorten(name, how.maxLength);
    // A file name may have 255 bytes here, and a Russian letter takes two. The rest is left for the
    // extension and for the ending of the temporary file.
    constexpr qsizetype maxBytes = 240;
    // Jumps to 240 characters first, then goes on in small steps: 300 Russian letters become 240,
    // then 120, which take 240 bytes.
    while (name.toUtf8().size() > maxBytes)
        Shorten(name, qMin(name.size() - 1, maxBytes));
    // Removing and cutting can leave blanks at the ends. The result may be empty.
    return name.trimmed();
}
