#pragma once

#include <QHash>
#include <QSet>
#include <QString>
#include <QStringList>

// These functions expect paths as they are on the disk (see `FromStoredPath`), and throw
// `FileError` on failure.

/// Copies several files into one folder, so that none of them overwrites another. A web page is
/// copied with its folder "page_files". To move a file, call `Copy` and then `RemoveOriginal`.
/// Between the calls it is in both places, so that the caller can store the new path.
class FileTransfer {
public:
    /// `sources` are all files that will be copied, and any others that must not be overwritten.
    /// Those that are in the folder already keep their names. Asks once whether other files of the
    /// same names may be replaced.
    FileTransfer(const QString& folder, const QStringList& sources);

    /// Returns the path of the copy. An older file of the same name is replaced when the user has
    /// agreed and the copy is complete. Otherwise the copy gets a free name, such as
    /// "scan (2).jpg", as it does when one of `sources` or another copy has that name. A file that
    /// was copied before or is in the folder already is not copied again.
    QString Copy(const QString& source);
    /// Returns whether the file was copied. It may have been deleted since.
    bool HasCopied(const QString& source) const;
    /// Does nothing unless the file has a copy in another place.
    void RemoveOriginal(const QString& source) const;

private:
    QString TargetFor(const QString& source);
    bool IsFree(const QString& source, const QString& target) const;

    const QString m_folder;
    /// In lower case, since a network share may ignore letter case.
    QSet<QString> m_takenNames;
    /// The files that the user has agreed to replace.
    QStringList m_replaceable;
    QHash<QString, QString> m_copies;
};

/// Copies a folder with all its contents into `parent`, under a free name if there is one of its
/// name. Throws when the target is the folder itself or lies in it.
void CopyFolderInto(const QString& folder, const QString& parent);

/// Deletes a file, or a folder with all its contents, but never a database.
void RemoveFromDisk(const QString& path);

/// Returns whether `path` is `place` or lies in it, also through links. Both must exist.
bool IsOrLiesIn(const QString& path, const QString& place);
