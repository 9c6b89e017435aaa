#pragma once

#include "util/messages.h"

#include <QString>
#include <QStringList>

#include <functional>

enum class SizeUnit : qint64 { Bytes = 1, Kb = 1 << 10, Mb = 1 << 20, Gb = 1 << 30 };

/// Rounded half to even; 0 for a missing file.
qint64 GetFileSize(const QString& path, SizeUnit unit);

struct FileMaskOptions {
    bool matchCase = false;
    QString exclusionMask = {};
};

/// Of the files that match the mask (`* ? #`), the path of the one with the shortest name; a
/// folder is asked only when those before it have none. Empty when there is none at all.
QString FindFileByMask(const QString& mask, const QStringList& folders,
                       const FileMaskOptions& options = {});

/// By the time of creation; the extension without its dot, empty for all files. Empty when there
/// is none.
QString GetNewestFile(const QString& folder, const QString& extension = {});

/// A free name for a mask like "NewDatabase*.mdb" in the folder (empty: the data folder), without
/// the folder: "NewDatabase.mdb", then one more than the highest number. Numbers from 99 on are
/// taken for years and the like, and don't count.
QString GetNextNumberedFileName(const QString& mask, const QString& folder = {});

/// Deletes the folder's own plain files that match either mask, read-only ones too. What can't be
/// deleted stays.
void DeleteFilesByMask(const QString& folder, const QString& mask, const QString& mask2 = {});

/// Replaces the target only when the copy is whole. Throws `FileError`.
void CopyFileContents(const QString& source, const QString& target);

struct CopyTexts {
    QString statusText = {};
    QString doneText = {};
    /// The program is ending: no waits, and the done text stays.
    bool endApp = false;
    /// Of the message about a missing target folder.
    Messages::Icon icon = Messages::Icon::Warning;
};
using CopyWork = std::function<void(const QString& source, const QString& target)>;

/// Copies a file over an existing target or none; a target folder whose parent exists is made.
/// Tells the user what went wrong; the old target is then as it was. A database needs a `copy` of
/// its own: reading the file while it is open drops its locks.
bool CopyFileSafe(const QString& source, const QString& target, const CopyTexts& texts = {},
                  const CopyWork& copy = {});

/// After the path in a file field was changed: gives the file itself the new name, when it is
/// only the name that differs and the new one is free. True when the file got it.
bool RenameStoredFile(int linkKind, const QString& newPath, const QString& oldPath, bool ask);

/// UTF-8, or code page 1251 where the bytes are none. Raises FileError.
QString ReadTextFile(const QString& path);
QStringList ReadFileLines(const QString& path);
