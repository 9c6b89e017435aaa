/*
 * Reads a zip archive into named byte arrays and writes such entries back through libzip, in
 * memory on both sides. Reading keeps a budget for the unpacked size and notes each file's index,
 * by which writing can copy an unchanged file from the original archive. A damaged archive is
 * reported as an empty result, while excess size and failed writing are thrown.
 */
#include "formats/package/zip.h"

#include "util/files/fileerror.h"

#include <algorithm>
#include <memory>
#include <zip.h>

using namespace Qt::StringLiterals;

namespace {

constexpr zip_uint64_t MaxUnpackedBytes = 1 << 30;
/// A small archive can unpack to more than the memory holds: a thousand times its size. No document
/// of any length is packed nearly as tightly.
constexpr zip_uint64_t TightestPacking = 100;
// A 1 MiB archive may unpack to 16 + 100 = 116 MiB; from a little over 10 MiB on, the limit of 1
// GiB decides.
constexpr zip_uint64_t BytesPackedAnyhow = 16 << 20;
/// The default level takes three times as long for a few percent.
constexpr int DeflateLevel = 3;

using Archive = std::unique_ptr<zip_t, decltype(&zip_discard)>;
using Source = std::unique_ptr<zip_source_t, decltype(&zip_source_free)>;

// The bytes are neither copied nor freed by libzip, so the array must outlive the source.
Source SourceOf(const QByteArray& bytes) {
    return {zip_source_buffer_create(bytes.constData(), bytes.size(), 0, nullptr), zip_source_free};
}

Archive OpenArchive(const Source& source, int flags) {
    Archive archive(source ? zip_open_from_source(source.get(), flags, nullptr) : nullptr,
                    zip_discard);
    // A successful open takes over one reference; this adds another, so that the Source and the
    // Archive can each release theirs.
    if (archive)
        zip_source_keep(source.get());
    return archive;
}

std::optional<QByteArray> Unpack(zip_t* archive, const zip_stat_t& entry) {
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(
        zip_fopen_index(archive, entry.index, 0), zip_fclose);
    if (!file)
        return {};
    QByteArray bytes(qsizetype(entry.size), Qt::Uninitialized);
    // An entry longer than its declared size fails too, so the budget in ReadZip, which counts
    // declared sizes, holds.
    char beyond = 0;
    // The checksum is compared only by a read that reaches the end.
    if (zip_fread(file.get(), bytes.data(), entry.size) != bytes.size() ||
        zip_fread(file.get(), &beyond, 1) != 0)
        return {};
    return bytes;
}

void Require(bool succeeded) {
    if (!succeeded)
        throw FileError(u"Не удалось упаковать документ."_s);
}

void AddEntry(zip_t* archive, const ZipEntry& entry, zip_t* original) {
    const bool copied = original && entry.originalIndex >= 0;
    zip_source_t* source =
        copied ? zip_source_zip(archive, original, entry.originalIndex, 0, 0, -1)
               : zip_source_buffer(archive, entry.bytes.constData(), entry.bytes.size(), 0);
    Require(source);
    const zip_int64_t index =
        zip_file_add(archive, entry.name.toUtf8().constData(), source, ZIP_FL_ENC_UTF_8);
    // Only a successful add takes over the source, so it must be freed here before Require throws.
    if (index < 0)
        zip_source_free(source);
    Require(index >= 0);
    if (copied)
        return;
    if (entry.name.endsWith(u".png") || entry.name.endsWith(u".jpeg"))
        Require(zip_set_file_compression(archive, index, ZIP_CM_STORE, 0) == 0);
    else
        Require(zip_set_file_compression(archive, index, ZIP_CM_DEFLATE, DeflateLevel) == 0);
}

}  // namespace

std::optional<std::vector<ZipEntry>> ReadZip(const QByteArray& bytes) {
    const Archive archive = OpenArchive(SourceOf(bytes), ZIP_RDONLY);
    if (!archive)
        return {};
    std::vector<ZipEntry> entries;
    zip_uint64_t room = std::min<zip_uint64_t>(MaxUnpackedBytes,
                                               BytesPackedAnyhow + bytes.size() * TightestPacking);
    for (zip_int64_t index = 0; index < zip_get_num_entries(archive.get(), 0); ++index) {
        zip_stat_t entry;
        if (zip_stat_index(archive.get(), index, 0, &entry) != 0)
            return {};
        // Checked before the entry is unpacked, and before the subtraction, which would wrap
        // around in an unsigned number.
        if (entry.size > room)
            throw FileError(
                u"Документ не открыт: в распакованном виде он занял бы слишком много памяти."_s);
        room -= entry.size;
        const QString name = QString::fromUtf8(entry.name);
        if (name.endsWith(u'/'))
            continue;
        const std::optional<QByteArray> unpacked = Unpack(archive.get(), entry);
        if (!unpacked)
            return {};
        entries.push_back({name, *unpacked, index});
    }
    return entries;
}

QByteArray WriteZip(const std::vector<ZipEntry>& entries, const QByteArray& original) {
    // The order of these declarations matters: the original is closed last, since the new archive
    // reads copied entries from it as late as zip_close.
    const Archive from = OpenArchive(SourceOf(original), ZIP_RDONLY);
    const Source buffer(zip_source_buffer_create(nullptr, 0, 0, nullptr), zip_source_free);
    Archive archive = OpenArchive(buffer, ZIP_TRUNCATE);
    Require(bool(archive));
    for (const ZipEntry& entry : entries)
        AddEntry(archive.get(), entry, from.get());
    Require(zip_close(archive.get()) == 0);
    // A successful zip_close has freed the archive, so the deleter must not discard it again;
    // after a failure it still does.
    std::ignore = archive.release();

    // The buffer's own reference keeps the result readable after the archive is gone.
    zip_stat_t written;
    Require(zip_source_stat(buffer.get(), &written) == 0 && zip_source_open(buffer.get()) == 0);
    QByteArray bytes(qsizetype(written.size), Qt::Uninitialized);
    const zip_int64_t count = zip_source_read(buffer.get(), bytes.data(), written.size);
    zip_source_close(buffer.get());
    Require(count == bytes.size());
    return bytes;
}
