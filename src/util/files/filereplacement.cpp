#include "util/files/filereplacement.h"

#include "util/files/fileerror.h"

#include <QFileInfo>

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// A disk that does not know the call is no failure; one that lost the bytes is.
bool BytesWereLost(int syncResult) {
    return syncResult != 0 && (errno == EIO || errno == ENOSPC || errno == EDQUOT);
}

// Without it a power cut can undo the renaming, and with it a backup reported as made.
void SyncFolder(const QString& folder) {
    const int descriptor = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return;
    ::fsync(descriptor);
    ::close(descriptor);
}

}  // namespace

FileReplacement::FileReplacement(const QString& path) : m_file(path) {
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
