#pragma once

#include "util/files/linkkind.h"
#include "util/files/outputfile.h"
#include "util/messages.h"

#include <QString>
#include <QStringList>

#include <functional>

enum class SizeUnit : qint64 { Bytes = 1, Kb = 1 << 10, Mb = 1 << 20, Gb = 1 << 30 };

/// Returns the size in whole units, rounded half to even, or 0 when the file is missing.
qint64 GetFileSize(const QString& path, SizeUnit unit);

struct FileMaskOptions {
    bool matchCase = false;
    QString exclusionMask = {};
};

/// Returns the path of the file with the shortest name that matches the mask (`* ? #`), from the
/// first folder that has a match. Returns an empty text when none has.
QString FindFileByMask(const QString& mask, const QStringList& folders,
                       const FileMaskOptions& options = {});

/// Returns the path of the file that was created last, or an empty text when there is none. The
/// extension is given without its dot; an empty one allows all files.
QString GetNewestFile(const QString& folder, const QString& extension = {});

/// Returns a free file name, without its folder, for a mask like "NewDatabase*.mdb":
/// "NewDatabase.mdb" when no file matches, otherwise the highest number in use plus one. Numbers
/// from 99 on are taken for years and the like and are ignored. An empty folder stands for the data
/// folder.
QString GetNextNumberedFileName(const QString& mask, const QString& folder = {});

/// Deletes the files that match either mask, read-only ones too, but not those in sub-folders.
/// Databases and files that can't be deleted are skipped.
void DeleteFilesByMask(const QString& folder, const QString& mask, const QString& mask2 = {});

/// Replaces the target only when the copy is complete. Throws `FileError`.
void CopyFileContents(const QString& source, const OutputFile& target);
/// Gives a file another name or place on the same disk. Throws `FileError`.
void RenameFile(const QString& path, const OutputFile& target);

struct CopyTexts {
    QString statusText = {};
    QString doneText = {};
    /// Set while the program is closing. The copy then shows no status text before it begins, does
    /// not pause, and leaves `doneText` in the status bar.
    bool endApp = false;
    /// The icon of the message that the target folder is missing.
    Messages::Icon icon = Messages::Icon::Warning;
};
/// Returns false after a failure that the caller reports himself.
using CopyWork = std::function<bool(const QString& source, const QString& target)>;

/// Copies a file, and asks before it replaces another. Creates the target folder if its parent
/// exists. On failure it shows the user a message, leaves the old target as it was and returns
/// false. For a database pass a `copy` function, which also decides about an existing target:
/// reading the file while it is open releases its locks.
bool CopyFileSafe(const QString& source, const QString& target, const CopyTexts& texts = {},
                  const CopyWork& copy = {});

/// Renames the file after the user has changed its path in a field of file links. It does so only
/// when just the name differs, not the folder, and no file has the new name. Returns whether the
/// file was renamed. Throws `FileError` when that fails or the file is a database.
bool RenameStoredFile(LinkKind kind, const QString& newPath, const QString& oldPath, bool ask);

/// Reads UTF-8, or code page 1251 when the bytes are no valid UTF-8. Throws `FileError`.
QString ReadTextFile(const QString& path);
QStringList ReadFileLines(const QString& path);
