/*
 * Finds, reads, copies, renames and deletes files. Functions that take stored paths first turn
 * them into real ones with `FromStoredPath` or `FindDataFile`, while `CopyFileContents` and
 * `RenameFile` use their paths as given and throw `FileError`. `CopyFileSafe` wraps the copying in
 * messages and turns exceptions into false, but `RenameStoredFile` lets them through to its
 * caller. Copied bytes go through `FileReplacement`, so the target changes only at the end.
 */
#include "util/files/operations.h"

#include "util/files/fileerror.h"
#include "util/files/filereplacement.h"
#include "util/files/filetransfer.h"
#include "util/files/paths.h"
#include "util/text/patterns.h"
#include "util/text/replace.h"
#include "util/values/compare.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>
#include <QStringDecoder>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

// Returns the folder's files, without sub-folders, sorted by name. An empty path gives none; Qt
// would read it as the working folder.
QFileInfoList FilesOf(const QString& folder) {
    if (folder.isEmpty())
        return {};
    return QDir(FromStoredPath(folder)).entryInfoList(QDir::Files, QDir::Name);
}

// Uses the time of the last change on network disks that store no time of creation.
QDateTime CreationTime(const QFileInfo& file) {
    const QDateTime created = file.birthTime();
    return created.isValid() ? created : file.lastModified();
}

bool IsOlder(const QFileInfo& left, const QFileInfo& right) {
    return CreationTime(left) < CreationTime(right);
}

// Returns the number at the end of the part of a file name that the mask leaves open. An empty part
// counts as 1, and a number such as 2024, which is no running number, as 0.
int FileNumber(QStringView freePart) {
    qsizetype start = freePart.size();
    while (start > 0 && freePart[start - 1].isDigit())
        --start;
    const QStringView digits = freePart.sliced(start);
    // With the mask "scan*.jpg", "scan.jpg" leaves an empty part and counts as 1, "scan7.jpg" as
    // 7, and "scan2024.jpg" as 0. Digits too long for an int also give 0.
    const int number = digits.isEmpty() ? 1 : digits.toInt();
    return number < 99 ? number : 0;
}

// `stat` follows links, so two names of one file match, whether through a symbolic or a hard link.
// A missing file matches nothing.
bool IsSameFile(const QString& left, const QString& right) {
    struct stat first;
    struct stat second;
    return ::stat(QFile::encodeName(left).constData(), &first) == 0 &&
           ::stat(QFile::encodeName(right).constData(), &second) == 0 &&
           first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

void OpenForReading(QFile& file) {
    // Cleared, so that a failure without a system call does not report an older error.
    errno = 0;
    if (!file.open(QIODevice::ReadOnly))
        throw FileError(u"Не удалось открыть файл \"%1\""_s.arg(file.fileName()), errno);
}

FileError ReadError(const QString& path, int systemError) {
    return FileError(u"Не удалось прочитать файл \"%1\""_s.arg(path), systemError);
}

bool MakeTargetFolder(const QString& folder, const CopyTexts& texts) {
    if (QFileInfo(folder).isDir())
        return true;
    // Creates one level at most. With a missing parent, as when a disk is not mounted, the user
    // gets the message instead of a new tree of folders.
    if (QFileInfo(GetParentFolder(folder)).isDir() && QDir().mkdir(folder))
        return true;
    QString text = u"Копия не создана. Путь \"%1\", куда копировать, не найден!"_s.arg(folder);
    if (IsDrivePath(folder))
        text += u"\nДиск \"%1\" не существует!"_s.arg(folder.first(3));
    QString title = texts.statusText;
    Messages::Installed().ShowMessage(text, texts.icon, title.remove(u"..."_s));
    return false;
}

}  // namespace

// The value of `unit` is the divisor. `llrint` rounds to the nearest number and, by default,
// halves to the even one, so 2.5 gives 2 and 3.5 gives 4.
qint64 GetFileSize(const QString& path, SizeUnit unit) {
    return std::llrint(double(QFileInfo(FindDataFile(path)).size()) / double(unit));
}

QString FindFileByMask(const QString& mask, const QStringList& folders,
                       const FileMaskOptions& options) {
    // The first folder with a match wins, even if a later one has a shorter name. Among equally
    // long names, `min_element` takes the first in the sorted list.
    for (const QString& folder : folders) {
        QFileInfoList files = FilesOf(folder);
        files.removeIf([&](const QFileInfo& file) {
            return !IsLike(file.fileName(), mask, options.matchCase) ||
                   IsLike(file.fileName(), options.exclusionMask, options.matchCase);
        });
        const auto shortest = std::min_element(
            files.cbegin(), files.cend(), [](const QFileInfo& left, const QFileInfo& right) {
                return left.fileName().size() < right.fileName().size();
            });
        if (shortest != files.cend())
            return shortest->filePath();
    }
    return {};
}

QString GetNewestFile(const QString& folder, const QString& extension) {
    QFileInfoList files = FilesOf(folder);
    if (!extension.isEmpty())
        files.removeIf(
            [&](const QFileInfo& file) { return !Values::SameText(file.suffix(), extension); });
    const auto newest = std::max_element(files.cbegin(), files.cend(), IsOlder);
    return newest == files.cend() ? QString() : newest->filePath();
}

QString GetNextNumberedFileName(const QString& mask, const QString& folder) {
    const QString searched = folder.isEmpty() ? GetDataFolder() : FromStoredPath(folder);
    const QString stem = mask.section(u'*', 0, 0);
    const QString ending = mask.section(u'*', 1);
    // Stays -1 when no file matches, and then the name gets no number. With "scan.jpg" and
    // "scan3.jpg" the highest is 3 and the result "scan4.jpg"; with "scan.jpg" alone it is
    // "scan2.jpg".
    int highest = -1;
    for (const QFileInfo& file : FilesOf(searched)) {
        const QString name = file.fileName();
        // Negative when the two parts of the mask would overlap in the name, as "aa*aa" in "aaa".
        const qsizetype freeSize = name.size() - stem.size() - ending.size();
        if (freeSize >= 0 && name.startsWith(stem, Qt::CaseInsensitive) &&
            name.endsWith(ending, Qt::CaseInsensitive))
            highest = qMax(highest, FileNumber(QStringView(name).sliced(stem.size(), freeSize)));
    }
    if (highest < 0)
        return stem + ending;
    // Numbers from 99 on counted as 0, so the next name may exist and is tested too.
    QString next;
    do
        next = stem + QString::number(++highest) + ending;
    while (QFileInfo::exists(CombinePath(searched, next)));
    return next;
}

void DeleteFilesByMask(const QString& folder, const QString& mask, const QString& mask2) {
    for (const QFileInfo& file : FilesOf(folder)) {
        if (!IsLikeAny(file.fileName(), false, {mask, mask2}))
            continue;
        // A file that can't be deleted stays, and the loop goes on with the others.
        try {
            RemoveFromDisk(file.filePath());
        } catch (const FileError&) {
        }
    }
}

void CopyFileContents(const QString& source, const OutputFile& target) {
    if (IsSameFile(source, target.Path()))
        throw FileError(u"Файл \"%1\" нельзя скопировать в самого себя"_s.arg(source));
    QFile from(source);
    OpenForReading(from);
    FileReplacement to(target);
    if (!QFileInfo::exists(target.Path()))
        to.TakePermissionsOf(source);
    QByteArray piece(1 << 20, Qt::Uninitialized);
    errno = 0;
    // `read` returns 0 at the end and -1 on failure, which also enters the loop and throws there.
    // The target is still untouched then, since only `Commit` replaces it.
    while (const qint64 size = from.read(piece.data(), piece.size())) {
        if (size < 0)
            throw ReadError(source, errno);
        to.Write(QByteArrayView(piece).first(size));
        // `Write` may have changed it, and the next `read` must report its own error.
        errno = 0;
    }
    to.Commit();
}

void RenameFile(const QString& path, const OutputFile& target) {
    RequireNoDatabase(path);
    // The call fails when the target is on another file system, since `rename` copies no data.
    errno = 0;
    // Unlike `QFile::rename`, this replaces the target in one step.
    if (std::rename(QFile::encodeName(path).constData(),
                    QFile::encodeName(target.Path()).constData()) != 0) {
        const int systemError = errno;
        throw FileError(u"Не удалось переименовать файл \"%1\""_s.arg(path), systemError);
    }
}

bool CopyFileSafe(const QString& source, const QString& target, const CopyTexts& texts,
                  const CopyWork& copy) {
    Messages& messages = Messages::Installed();
    if (!texts.statusText.isEmpty() && !texts.endApp)
        messages.ShowStatus(texts.statusText, 0.8);

    const QString from = FindDataFile(source);
    if (from.isEmpty()) {
        messages.ShowMessage(u"Файл \"%1\" не найден!"_s.arg(source), Messages::Icon::Critical);
        return false;
    }
    const QString to = FromStoredPath(target);
    if (!MakeTargetFolder(GetFolderOfPath(to), texts))
        return false;
    try {
        // With a `copy` function the user isn't asked here, and the function gets the bare paths.
        // Without one, no file from `Ask` ends the call with false.
        const std::optional<OutputFile> file = copy ? std::nullopt : OutputFile::Ask(to);
        if (file)
            CopyFileContents(from, *file);
        else if (!copy || !copy(from, to))
            return false;
    } catch (const std::exception& error) {
        messages.ShowErrorMessage(u"CopyFileSafe"_s, error);
        return false;
    }

    if (!texts.doneText.isEmpty()) {
        messages.ShowStatus(texts.doneText, texts.endApp ? 0 : 0.8);
        if (!texts.endApp)
            messages.ShowStatus(u"Готово"_s);
    }
    return true;
}

bool RenameStoredFile(LinkKind kind, const QString& newPath, const QString& oldPath, bool ask) {
    if (kind != LinkKind::File || newPath.isEmpty() || oldPath.isEmpty() ||
        GetFolderOfPath(newPath) != GetFolderOfPath(oldPath))
        return false;

    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Проверяем существование файла "_s + oldPath);
    // Resets the status on every later way out, including early returns and exceptions.
    const auto idle = qScopeGuard([&] { messages.ShowStatus(u"Готово"_s); });
    const QString from = FindDataFile(oldPath);
    const QString to = CombinePath(GetFolderOfPath(from), GetFileNameOfPath(newPath, true));
    if (from.isEmpty() || QFileInfo::exists(to))
        return false;
    // `RenameFile` tests this too, but here it comes before the question, so the user does not
    // confirm a renaming that is then refused.
    RequireNoDatabase(from);
    const QString question = u"Переименовать файл в файловой системе с \"%1\" на \"%2\"?"_s;
    if (ask && !messages.AskYesNo(question.arg(oldPath, newPath)))
        return false;
    messages.ShowStatus(u"Переименование файла..."_s);
    RenameFile(from, OutputFile::FreeName(to));
    return true;
}

QString ReadTextFile(const QString& path) {
    const QString found = FindDataFile(path);
    if (found.isEmpty())
        throw FileError(u"Файл \"%1\" не найден"_s.arg(path));
    QFile file(found);
    OpenForReading(file);
    errno = 0;
    const QByteArray bytes = file.readAll();
    // `readAll` returns what it got even after a failure, so only `error` shows it.
    if (file.error() != QFileDevice::NoError)
        throw ReadError(found, errno);

    // Stateless, so that a last letter in code page 1251 is an error and not taken for the
    // beginning of a longer UTF-8 character.
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    // One invalid byte sequence makes the whole file be read as code page 1251.
    const QString text = utf8(bytes);
    return utf8.hasError() ? QStringDecoder("windows-1251")(bytes) : text;
}

QStringList ReadFileLines(const QString& path) {
    // A line break at the end starts no further line: "a\nb\n" gives two lines, and "a\n\n" gives
    // "a" and an empty one. An empty file gives an empty list.
    QStringList lines = ReplaceLineBreaks(ReadTextFile(path), u"\n"_s).split(u'\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}
