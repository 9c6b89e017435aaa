/*
 * Copies and deletes files and folders under rules that protect what is already there. The
 * constructor of `FileTransfer` reserves the names of sources that lie in the folder already and
 * asks about the rest. `Copy` then picks a name through `TargetFor` and `IsFree`, copies a web
 * page's folder before the page itself, and notes the result in `m_copies` under the source's
 * resolved path. `RemoveOriginal` relies on that note, so a copy that threw leaves its original in
 * place.
 */
#include "util/files/filetransfer.h"

#include "util/files/fileerror.h"
#include "util/files/operations.h"
#include "util/files/paths.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

QString RealFolderOf(const QString& file) {
    return QFileInfo(file).dir().canonicalPath();
}

/// Returns the path of a file with all links to its folder resolved, so that different spellings
/// give the same text. The file need not exist.
QString RealPath(const QString& file) {
    return CombinePath(RealFolderOf(file), QFileInfo(file).fileName());
}

/// Returns the folder with the pictures of a web page, or an empty text for any other file.
QString CompanionFolder(const QString& page) {
    const QString extension = QFileInfo(page).suffix().toLower();
    if (extension != u"htm" && extension != u"html")
        return {};
    // The 1 takes the dot off too: "page.html" becomes "page_files".
    return page.chopped(extension.size() + 1) + u"_files"_s;
}

/// Returns the names, in lower case, that `source` and its companion folder take as `target`.
QSet<QString> NamesTaken(const QString& source, const QString& target) {
    QSet<QString> names = {QFileInfo(target).fileName().toLower()};
    if (QFileInfo(CompanionFolder(source)).isDir())
        names += QFileInfo(CompanionFolder(target)).fileName().toLower();
    return names;
}

// The date is set last, on the finished file. If that fails, the copy stands with its new date and
// nothing is thrown.
void CopyWithDate(const QString& source, const QString& target) {
    CopyFileContents(source, OutputFile::Own(target));
    if (QFile copy(target); copy.open(QIODevice::ReadOnly))
        copy.setFileTime(QFileInfo(source).lastModified(), QFileDevice::FileModificationTime);
}

void CopyTree(const QString& source, const QString& target) {
    // An unreadable folder would list as empty, and its copy would pass as complete.
    if (!QDir(source).isReadable())
        throw FileError(u"Не удалось прочитать папку \"%1\""_s.arg(source));
    if (!QDir().mkpath(target))
        throw FileError(u"Не удалось создать папку \"%1\""_s.arg(target));
    const auto all = QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot;
    for (const QFileInfo& entry : QDir(source).entryInfoList(all)) {
        const QString copy = CombinePath(target, entry.fileName());
        if (!entry.isDir())
            CopyWithDate(entry.filePath(), copy);
        else if (!entry.isSymLink())
            CopyTree(entry.filePath(), copy);
        // A link to a folder stays a link, since it may lead in a circle.
        else if (!QFileInfo::exists(copy) && !QFile::link(entry.symLinkTarget(), copy))
            throw FileError(u"Не удалось создать ссылку \"%1\""_s.arg(copy));
    }
}

// `CopyTree` creates the target before it lists the source, so a target inside the source would be
// copied into itself again and again. `IsOrLiesIn` returns false for a target that does not exist
// yet, so its parent is tested too.
void RequireOutside(const QString& target, const QString& folder) {
    if (IsOrLiesIn(target, folder) || IsOrLiesIn(QFileInfo(target).path(), folder))
        throw FileError(u"Папку \"%1\" нельзя скопировать в саму себя"_s.arg(folder));
}

}  // namespace

FileTransfer::FileTransfer(const QString& folder, const QStringList& sources)
    : m_folder(QDir(folder).canonicalPath()) {
    if (m_folder.isEmpty())
        throw FileError(u"Папка \"%1\" не найдена"_s.arg(folder));
    for (const QString& source : sources) {
        // A source may be a link to a file in the folder.
        for (const QString& path : {source, QFileInfo(source).canonicalFilePath()})
            if (!path.isEmpty() && RealFolderOf(path) == m_folder)
                m_takenNames += NamesTaken(path, path);
    }
    QStringList others;
    for (const QString& source : sources) {
        const QString target = CombinePath(m_folder, QFileInfo(source).fileName());
        // No question is asked about a reserved name, since consent could not release it.
        if (!source.isEmpty() && QFileInfo::exists(target) && MayBeReplaced(target) &&
            !m_takenNames.intersects(NamesTaken(source, target)))
            others += target;
    }
    // What the user keeps stays, and the copy gets a free name.
    for (const std::optional<OutputFile>& file : OutputFile::Ask(others)) {
        if (file && others.contains(file->Path()))
            m_replaceable += file->Path();
    }
}

// The disk is checked as well as the reserved names, and for a page with a companion folder both
// names must be free.
bool FileTransfer::IsFree(const QString& source, const QString& target) const {
    const QString companion = CompanionFolder(source);
    return !m_takenNames.intersects(NamesTaken(source, target)) && !QFileInfo::exists(target) &&
           !(QFileInfo(companion).isDir() && QFileInfo::exists(CompanionFolder(target)));
}

// `removeAll` uses the consent up: of two sources "a/scan.jpg" and "b/scan.jpg", the first
// replaces the old file and the second becomes "scan (2).jpg".
QString FileTransfer::TargetFor(const QString& source) {
    const QFileInfo file(source);
    const QString wanted = CombinePath(m_folder, file.fileName());
    // Another source may have the same name, and must not replace this copy.
    if (m_replaceable.removeAll(wanted) > 0 || IsFree(source, wanted))
        return wanted;
    // Only the last extension moves behind the number: "a.tar.gz" gives "a.tar (2).gz".
    const QString extension = file.suffix().isEmpty() ? QString() : u'.' + file.suffix();
    for (int number = 2;; ++number) {
        const QString name =
            u"%1 (%2)%3"_s.arg(file.completeBaseName(), QString::number(number), extension);
        if (const QString target = CombinePath(m_folder, name); IsFree(source, target))
            return target;
    }
}

QString FileTransfer::Copy(const QString& source) {
    const QString original = RealPath(source);
    if (m_copies.contains(original))
        return m_copies[original];
    // The entry that maps the file to itself makes `RemoveOriginal` leave it alone.
    if (RealFolderOf(source) == m_folder)
        return m_copies[original] = original;

    const QString target = TargetFor(source);
    if (const QString companion = CompanionFolder(source); QFileInfo(companion).isDir()) {
        RequireOutside(CompanionFolder(target), companion);
        CopyTree(companion, CompanionFolder(target));
    }
    CopyWithDate(source, target);
    // Keeps later sources off this name, also where they differ only in letter case.
    m_takenNames += NamesTaken(source, target);
    return m_copies[original] = target;
}

bool FileTransfer::HasCopied(const QString& source) const {
    return m_copies.contains(RealPath(source));
}

void FileTransfer::RemoveOriginal(const QString& source) const {
    const QString original = RealPath(source);
    // A source without an entry counts as its own copy here, so it is not deleted.
    if (m_copies.value(original, original) == original || !QFileInfo::exists(original))
        return;
    RemoveFromDisk(original);
    if (const QString companion = CompanionFolder(original); QFileInfo(companion).isDir())
        RemoveFromDisk(companion);
}

void CopyFolderInto(const QString& folder, const QString& parent) {
    const QString target = CombinePath(parent, QDir(QDir::cleanPath(folder)).dirName());
    // Tested under the folder's own name, before `FreePath` can change it. Copying a folder into
    // the one that holds it therefore throws and makes no second copy.
    RequireOutside(target, folder);
    CopyTree(folder, FreePath(target));
}

void RemoveFromDisk(const QString& path) {
    // Without its last "/", a link to a folder is deleted itself and not followed.
    const QFileInfo item(QDir::cleanPath(path));
    // A link to a folder is exempt, since only the link goes and the contents stay.
    if (!item.isDir() || !item.isSymLink())
        RequireNoDatabase(item.filePath());
    errno = 0;
    if (item.isDir() && !item.isSymLink()) {
        if (!QDir(item.filePath()).removeRecursively())
            throw FileError(u"Не удалось удалить папку \"%1\""_s.arg(path));
    } else if (!QFile::remove(item.filePath())) {
        // Saved first, because building the message may change `errno`.
        const int systemError = errno;
        throw FileError(u"Не удалось удалить файл \"%1\""_s.arg(path), systemError);
    }
}

// The added "/" keeps "/data/scans2" from counting as part of "/data/scans". The root already ends
// with one.
bool IsOrLiesIn(const QString& path, const QString& place) {
    const QString inner = QFileInfo(path).canonicalFilePath();
    const QString outer = QFileInfo(place).canonicalFilePath();
    return !inner.isEmpty() && !outer.isEmpty() &&
           (inner == outer || inner.startsWith(outer.endsWith(u'/') ? outer : outer + u'/'));
}
