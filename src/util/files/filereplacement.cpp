#include "util/files/filereplacement.h"

#include "util/files/fileerror.h"

#include <QFileInfo>

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// Returns true only for errors after which the data may not be on disk. A file system that does not
// support the call is no failure.
bool BytesWereLost(int syncResult) {
    return syncResult != 0 && (errno == EIO || errno == ENOSPC || errno == EDQUOT);
}

// Writes the folder's entry for the new file to disk. Otherwise a power cut could undo the
// renaming, and a backup that was reported as made would be missing.
void SyncFolder(const QString& folder) {
    const int descriptor = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return;
    ::fsync(descriptor);
    ::close(descriptor);
}

}  // namespace

FileReplacement::FileReplacement(const OutputFile& file) : m_file(file.Path()) {
    errno = 0;
    if (!m_file.open(QIODevice::WriteOnly))
        Fail(errno);
}

void FileReplacement::Write(QByteArrayView bytes) {
    errno = 0;
    if (m_file.write(bytes.data(), bytes.size()) != bytes.size())
        Fail(errno);
}

void FileReplacement::TakePermissionsOf(const QString& path) {
    m_file.setPermissions(QFile::permissions(path) | QFile::WriteOwner);
}

void FileReplacement::KeepPrivate() {
    m_file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
}

void FileReplacement::Commit() {
    errno = 0;
    if (!m_file.flush() || BytesWereLost(::fsync(m_file.handle())) || !m_file.commit())
        Fail(errno);
    SyncFolder(QFileInfo(m_file.fileName()).absolutePath());
}

void FileReplacement::Fail(int systemError) {
    throw FileError(u"Не удалось записать файл \"%1\""_s.arg(m_file.fileName()), systemError);
}
