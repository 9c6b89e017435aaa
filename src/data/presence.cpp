#include "data/presence.h"

#include "data/dberror.h"
#include "data/networkfolder.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QFileInfo>
#include <QSysInfo>
#include <QThread>

#include <fcntl.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

// Every program that opens the database, or needs it alone, first locks this byte.
constexpr FileLocks::Bytes gate = {0, 1};
constexpr FileLocks::Bytes users = {1, 500};

// After the locked bytes comes, for each of them, the computer and the user in two lines.
constexpr off_t firstNames = 1024;
constexpr int namesSize = 256;

off_t PlaceOfNames(off_t byte) {
    return firstNames + (byte - users.first) * namesSize;
}

// Another program that is just starting holds the gate for a moment.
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

Presence::Presence(const QString& database) : m_database(database), m_locks(users) {
    const QString cure = NetworkFolder::CureForLocks(QFileInfo(FileOf(database)).path());
    if (!cure.isEmpty()) {
        const QString text =
            u"База данных \"%1\" не может быть открыта: эта сетевая папка не передаёт блокировки "
            u"файлов другим компьютерам, и вместе вы испортили бы файл. %2"_s;
        throw DbError(DbError::Kind::Other, text.arg(database, cure));
    }
    LockOwn();
    m_firstHere = IsAlone();
}

/// Opens the file and locks a byte of it. The gate stays locked.
void Presence::LockOwn() {
    const QString path = FileOf(m_database);
    const QByteArray name = QFile::encodeName(path);
    if (!m_locks.Open(name.constData(), O_RDWR | O_CREAT)) {
        const QString text =
            u"База данных \"%1\" не может быть открыта: нельзя записать файл \"%2\" рядом с ней. "
            u"Проверьте права на запись в эту папку."_s;
        throw DbError(DbError::Kind::Other, text.arg(m_database, path));
    }
    // Other users of this machine must be able to lock the file too. The call fails when one of
    // them created the file, and has then done the same already.
    ::chmod(name.constData(), 0666);

    const QDeadlineTimer deadline(patienceMs);
    while (!Succeeded(m_locks.Lock(gate))) {
        if (deadline.hasExpired())
            throw DbError::FileInUse(m_database);
        QThread::msleep(pauseMs);
    }
    if (!Succeeded(m_locks.LockOwn()))
        throw DbError::FileInUse(m_database);
    WriteNames();
}

void Presence::WriteNames() const {
    const QString names = QSysInfo::machineHostName() + u'\n' + m_user;
    const QByteArray text = names.toUtf8().leftJustified(namesSize, '\0', true);
    // Only messages show them, so a full disk keeps nobody out.
    (void)m_locks.Write(text.constData(), namesSize, PlaceOfNames(m_locks.Own()));
}

void Presence::SetUser(const QString& name) {
    m_user = name;
    WriteNames();
}

bool Presence::IsAlone() {
    const bool alone = KeepOthersOut();
    Share();
    return alone;
}

QList<Presence::Program> Presence::Others() {
    QByteArray all(users.count * namesSize, '\0');
    (void)m_locks.Read(all.data(), size_t(all.size()), firstNames);
    QList<Program> programs;
    for (off_t byte = users.first; byte < users.first + users.count; ++byte) {
        const QByteArray names = all.mid(PlaceOfNames(byte) - firstNames, namesSize);
        if (byte == m_locks.Own() || names[0] == '\0')
            continue;
        const QString text = QString::fromUtf8(names.constData());
        const Program program{text.section(u'\n', 0, 0).simplified(),
                              text.section(u'\n', 1).simplified()};
        // The names of a program that has ended stay, but its lock is gone.
        if (m_locks.Lock({byte, 1}) == FileLocks::Result::Refused && !programs.contains(program))
            programs += program;
        m_locks.Unlock({byte, 1});
    }
    return programs;
}

void Presence::TakeExclusively() {
    if (!KeepOthersOut()) {
        Share();
        throw DbError::FileInUse(m_database);
    }
}

void Presence::Share() {
    m_locks.Unlock(gate);
}

/// Returns whether nobody else has the database open. Nobody can open it until `Share`.
bool Presence::KeepOthersOut() {
    // After a lost connection to the server, the lock is gone too.
    if (m_locks.Lock(gate) == FileLocks::Result::Failed)
        LockOwn();
    const bool alone = Succeeded(m_locks.Lock(gate)) && Succeeded(m_locks.LockOthers());
    m_locks.UnlockOthers();
    return alone;
}

/// Returns whether a lock was granted, false when others are in the way.
bool Presence::Succeeded(FileLocks::Result result) const {
    if (result != FileLocks::Result::Failed)
        return result == FileLocks::Result::Locked;
    const QString text =
        u"База данных \"%1\" не может быть открыта: папка, где она лежит, не поддерживает "
        u"блокировку файлов."_s;
    throw DbError(DbError::Kind::Other, text.arg(m_database));
}
