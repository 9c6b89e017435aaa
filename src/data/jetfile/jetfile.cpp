#include "data/jetfile/jetfile.h"

#include "data/dberror.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>
#include <fcntl.h>
#include <sys/time.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

void AllowSeconds(int seconds) {
    // Counts only the time of the processor, so that a slow disk ends nothing.
    const itimerval limit = {.it_interval = {}, .it_value = {.tv_sec = seconds, .tv_usec = 0}};
    ::setitimer(ITIMER_PROF, &limit, nullptr);
}

/// Returns whether another program has locked any byte of the file.
bool IsLocked(const QString& path) {
    const int file = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return false;
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    const bool found = ::fcntl(file, F_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
    ::close(file);
    return found;
}

/// Programs that have the file open lock bytes of a file beside it.
bool IsInUse(const QString& path) {
    const QFileInfo file(path);
    const bool isNew = file.suffix().compare("accdb"_L1, Qt::CaseInsensitive) == 0;
    const QString locks = file.completeBaseName() + (isNew ? u".laccdb"_s : u".ldb"_s);
    return IsLocked(path) || IsLocked(file.dir().filePath(locks));
}

/// libmdb opens protected files like others. Its first page is still in the buffer, decoded except
/// for the password, which is mixed with the date of the file's creation.
bool HasPassword(const MdbHandle& handle) {
    constexpr int place = 0x42;
    constexpr int datePlace = 0x72;
    auto* page = const_cast<unsigned char*>(handle.pg_buf);
    const bool isJet3 = handle.f->jet_version == MDB_VER_JET3;
    const quint32 mask = isJet3 ? 0 : quint32(qint32(mdb_get_double(page, datePlace)));
    for (int i = 0; i < (isJet3 ? 20 : 40); ++i)
        if (page[place + i] != ((mask >> (8 * (i % 4))) & 0xff))
            return true;
    return false;
}

/// By itself, libmdb replaces characters beyond the first 65,536 by question marks.
void ReadWholeUnicode(MdbHandle& handle) {
    if (handle.f->jet_version == MDB_VER_JET3)
        return;
    iconv_close(handle.iconv_in);
    handle.iconv_in = iconv_open("UTF-8", "UTF-16LE");
}

}  // namespace

void RefuseDamagedFile(const QString& place) {
    const QString where = place.isEmpty() ? QString() : u" (%1)"_s.arg(place);
    throw DbError(
        DbError::Kind::Other,
        u"Файл повреждён%1. Восстановите его в программе, которой он создан, или возьмите его "
        u"резервную копию."_s.arg(where));
}

JetFile::JetFile(const QString& path) : m_source(path) {
    AllowTenSeconds();
    if (IsInUse(path))
        throw DbError(DbError::Kind::FileInUse,
                      u"Файл открыт в другой программе. Закройте его там и повторите."_s);
    uchar* bytes = m_source.open(QFile::ReadOnly) ? m_source.map(0, m_source.size()) : nullptr;
    if (!bytes)
        throw DbError(DbError::Kind::Other, u"Файл не читается: "_s + m_source.errorString());
    m_handle.reset(mdb_open_buffer(bytes, m_source.size(), MDB_NOFLAGS));
    // libmdb fills the page at which a file was cut with zeros.
    if (!m_handle || m_source.size() % m_handle->fmt->pg_size != 0)
        RefuseDamagedFile();
    if (HasPassword(*m_handle))
        throw DbError(DbError::Kind::Denied,
                      u"Файл защищён паролем. Снимите пароль в программе, которой он создан, и "
                      u"повторите."_s);
    ReadWholeUnicode(*m_handle);
    if (!mdb_read_catalog(m_handle.get(), MDB_TABLE))
        RefuseDamagedFile(u"список таблиц"_s);
}

std::vector<MdbCatalogEntry*> JetFile::Tables() const {
    std::vector<MdbCatalogEntry*> tables;
    for (guint i = 0; i < m_handle->catalog->len; ++i) {
        auto* entry = static_cast<MdbCatalogEntry*>(g_ptr_array_index(m_handle->catalog, i));
        const QLatin1StringView name(entry->object_name);
        if (mdb_is_user_table(entry) && !name.startsWith("MSys"_L1, Qt::CaseInsensitive) &&
            !name.startsWith('~'_L1))
            tables.push_back(entry);
    }
    return tables;
}

MdbCatalogEntry* JetFile::SystemTable(QLatin1StringView name) const {
    for (guint i = 0; i < m_handle->catalog->len; ++i) {
        auto* entry = static_cast<MdbCatalogEntry*>(g_ptr_array_index(m_handle->catalog, i));
        if (QLatin1StringView(entry->object_name) == name)
            return entry;
    }
    return nullptr;
}

QString JetFile::Text(const char* bytes, size_t size) {
    // One byte can become a character of three.
    m_text.resize(std::max<qsizetype>(m_text.size(), 3 * qsizetype(size) + 4));
    const int length = mdb_unicode2ascii(m_handle.get(), bytes, size, m_text.data(), m_text.size());
    return QString::fromUtf8(m_text.constData(), length);
}

void JetFile::AllowTenSeconds() {
    AllowSeconds(10);
}

void JetFile::AllowAnyTime() {
    AllowSeconds(0);
}
