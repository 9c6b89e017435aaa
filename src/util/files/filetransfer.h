#pragma once

#include <QHash>
#include <QSet>
#include <QString>
#include <QStringList>

// Everything here takes paths as they are on the disk, and throws `FileError` on failure.

/// Copies many files into one folder, so that none of them overwrites another. A web page takes
/// its folder "page_files" along. A file is moved by `Copy` and then `RemoveOriginal`, so that it
/// is in both places while the caller notes the new one.
class FileTransfer {
public:
    /// `sources` are all files of the run and any others that must survive it. Those that already
    /// lie in the folder keep their names.
    FileTransfer(const QString& folder, const QStringList& sources);

    /// Returns the path of the copy. An older file of that name is replaced once the copy is whole;
    /// beside a file of this run the copy gets a free name, "scan (2).jpg". A file that was copied
    /// before, or that lies in the folder, is not copied again.
    QString Copy(const QString& source);
    /// Returns whether `Copy` has dealt with the file, which may be gone by now.
    bool HasCopied(const QString& source) const;
    /// Does nothing unless the file has a copy in another place.
    void RemoveOriginal(const QString& source) const;

private:
    QString TargetFor(const QString& source) const;

    const QString m_folder;
    /// In lower case, since a network share may not tell the cases apart.
    QSet<QString> m_takenNames;
    QHash<QString, QString> m_copies;
};

/// Copies a folder with all that it holds into `parent`, over files of the same names. Refuses a
/// target that is the folder itself or lies in it.
void CopyFolderInto(const QString& folder, const QString& parent);

/// Deletes a file, or a folder with all that it holds.
void RemoveFromDisk(const QString& path);

/// Returns whether `path` is `place` or lies in it, wherever links lead. Both must exist.
bool IsOrLiesIn(const QString& path, const QString& place);
