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

// Another program that starts at this instant holds the exclusive lock for a moment.
constexpr int patienceMs = 2000;
constexpr int pauseMs = 20;

}  // namespace

QString Presence::FileOf(const QString& database) {
    // Whoever comes through a link meets the others at the file itself.
    const QString file = QFileInfo(database).canonicalFilePath();
    const QString path = file.isEmpty() ? database : file;
    return path.endsWith(u".mdb", Qt::CaseInsensitive) ? path.chopped(4) + u".ldb"_s
                                                       : path + u".ldb"_s;
}

Presence::Presence(const QString& database) : m_database(database), m_file(FileOf(database)) {
    // QFile closes it in child processes, so that none keeps the lock.
    if (!m_file.open(QIODevice::ReadWrite | QIODevice::Unbuffered)) {
        const QString text =
            u"База данных \"%1\" не может быть открыта: нельзя записать файл \"%2\" рядом с ней. "
            u"Проверьте права на запись в эту папку."_s;
        throw DbError(DbError::Kind::Other, text.arg(database, m_file.fileName()));
    }
    // Other accounts of this machine lock it too. Fails, and needs to do nothing, where one of
    // them made the file.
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

/// Changes the lock that is held in one step; false when others are in the way.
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
