#pragma once

#include <QByteArrayView>
#include <QSaveFile>

/// Writes a file so that a full disk, a crash or a power cut never leaves half of it: the bytes
/// go to a new file beside it, which takes its place in one step when all of them are on disk.
/// Until then, and after an error, the old file is as it was. Raises FileError.
class FileReplacement {
public:
    explicit FileReplacement(const QString& path);

    void Write(QByteArrayView bytes);
    /// For a new file; one that is replaced hands its permissions on by itself.
    void TakePermissionsOf(const QString& path);
    /// Lets nobody but the owner read the file.
    void KeepPrivate();
    void Commit();

private:
    [[noreturn]] void Fail(int systemError);

    QSaveFile m_file;
};
