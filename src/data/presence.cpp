#include "data/presence.h"

#include "data/dberror.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QThread>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

// Another program that is just starting holds the exclusive lock for a moment.
constexpr int patienceMs = 2000;
constexpr int pauseMs = 20;

}  // namespace

QString Presence::FileOf(const QString& database) {
    // Follows links, so that everybody uses the same lock file.
    const QString file = QFileInfo(database).canonicalFilePath();
    const QString path = file.isEmpty() ? database : file;
    return path.endsWith(u".mdb", Qt::CaseInsensitive) ? path.chopped(4) + u".ldb"_s
                                                       : path + u".ldb"_s;
}

Presence::Presence(const QString& database) : m_database(database), m_file(FileOf(database)) {
    // QFile closes the file in child processes, so none of them keeps the lock.
    if (!m_file.open(QIODevice::ReadWrite | QIODevice::Unbuffered)) {
        const QString text =
            u"База данных \"%1\" не может быть открыта: нельзя записать файл \"%2\" рядом с ней. "
            u"Проверьте права на запись в эту папку."_s;
        throw DbError(DbError::Kind::Other, text.arg(database, m_file.fileName()));
    }
    // Other users of this machine must be able to lock the file too. The call fails when one of
    // them created the file, and has then done the same already.
    ::fchmod(m_file.handle(), 0666);

    m_firstHere = Lock(F_WRLCK);
    const QDeadlineTimer deadline(patienceMs);
    while (!Lock(F_RDLCK)) {
        if (deadline.hasExpired())
            throw DbError::FileInUse(m_database);
        QThread::msleep(pauseMs);
    }
}

bool Presence::IsAlone() {
    const bool alone = Lock(F_WRLCK);
    Share();
    return alone;
}

void Presence::TakeExclusively() {
    if (!Lock(F_WRLCK))
        throw DbError::FileInUse(m_database);
}

void Presence::Share() {
    Lock(F_RDLCK);
}

/// Changes the kind of the lock in one step. Returns false when the locks of others prevent it.
bool Presence::Lock(short kind) {
    struct flock lock = {};
    lock.l_type = kind;
    lock.l_whence = SEEK_SET;
    if (fcntl(m_file.handle(), F_OFD_SETLK, &lock) == 0)
        return true;
    if (errno == EAGAIN || errno == EACCES)
        return false;
    const QString text =
        u"База данных \"%1\" не может быть открыта: папка, где она лежит, не поддерживает "
        u"блокировку файлов."_s;
    throw DbError(DbError::Kind::Other, text.arg(m_database));
}
