#pragma once

#include <QByteArray>
#include <QString>

#include <optional>
#include <vector>

struct ZipEntry {
    QString name;
    QByteArray bytes;
    /// The place in the archive that the entry was read from, or -1 when it is new or changed.
    qint64 originalIndex = -1;
};

/// Returns the files of an archive, or nothing when it is damaged or encrypted. Throws FileError
/// when it is so large, or packed so much tighter than any document, that it was made to fill the
/// memory.
std::optional<std::vector<ZipEntry>> ReadZip(const QByteArray& archive);

/// Returns an archive of the entries. Those with an `originalIndex` are copied from `original`
/// without being compressed again. Throws FileError.
QByteArray WriteZip(const std::vector<ZipEntry>& entries, const QByteArray& original = {});
