#pragma once

#include "util/files/outputfile.h"

#include <QByteArrayView>
#include <QSaveFile>

/// Writes a file so that a full disk, a crash or a power cut never leaves half of it. The bytes go
/// to a temporary file in the same folder, which replaces the old file in one step when all of them
/// are on disk. Until then, and after an error, the old file is unchanged. Throws `FileError`.
class FileReplacement {
public:
    explicit FileReplacement(const OutputFile& file);

    void Write(QByteArrayView bytes);
    /// Gives a new file the permissions of another one. A replaced file keeps its own anyway.
    void TakePermissionsOf(const QString& path);
    /// Lets nobody but the owner read the file.
    void KeepPrivate();
    void Commit();

private:
    [[noreturn]] void Fail(int systemError);

    QSaveFile m_file;
};
