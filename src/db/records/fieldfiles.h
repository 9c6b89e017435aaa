#pragma once

#include "db/records/followup.h"
#include "util/files/filetransfer.h"

#include <QHash>
#include <QSet>
#include <QString>
#include <QVariant>

#include <optional>
#include <vector>

/// A file or folder that a record names.
struct NamedFile {
    /// The record's value in `KeyFieldOf`.
    QVariant key;
    /// The text of the field, trimmed.
    QString path;

    /// Returns where the file or folder is on this machine, or an empty text when it is missing.
    QString Find(bool isFolder = false) const;
};

/// Copies, moves and deletes the files that one field of a table names, record by record: it asks
/// the gate, handles the file, and commits the reference at once. No reference ever names a file
/// that is not there yet. Failures throw `FileError` or `DbError` and end only that record.
class FieldFiles {
public:
    enum class Outcome {
        Done,
        /// The file is not there. `Delete` has cleared the reference.
        Missing,
        /// The user may not change the record or another one that names the same file, or the
        /// record no longer names this file.
        Skipped,
    };

    /// `files` are all of the run. Throws `ChangeDenied` for a guest and for a hidden field.
    FieldFiles(const QString& table, const QString& field, std::vector<NamedFile> files);

    const std::vector<NamedFile>& Files() const { return m_files; }
    /// Call it before copying or moving.
    void SetTargetFolder(const QString& folder);

    Outcome Copy(const NamedFile& file);
    Outcome CopyFolder(const NamedFile& folder) const;
    /// The original goes last, so a failure leaves a spare copy at worst. It stays while other
    /// records name it in this field.
    Outcome Move(const NamedFile& file);
    /// Returns how many originals have stayed for other records.
    qsizetype OriginalsKept() const { return m_originalsKept.size(); }
    /// The reference stays when the deletion fails.
    Outcome Delete(const NamedFile& file, bool isFolder = false);

    /// Reports once what failed in the history and the triggers of all records.
    void Finish();

private:
    bool MayChange(const NamedFile& file);
    void StoreReference(const NamedFile& file, const QString& path);

    const QString m_table;
    const QString m_field;
    const std::vector<NamedFile> m_files;
    QString m_folder;
    std::optional<FileTransfer> m_transfer;
    /// How many records name each file of the run.
    QHash<QString, int> m_uses;
    QSet<QString> m_originalsKept;
    /// Read when the first file is to be moved or deleted.
    std::optional<QSet<QString>> m_protectedPaths;
    FollowUp m_followUp;
};
