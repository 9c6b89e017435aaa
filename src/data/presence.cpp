#include "data/presence.h"

#include "data/dberror.h"
#include "data/networkfolder.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QScopeGuard>
#include <QSysInfo>
#include <QThread>

#include <fcntl.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

// Every program that opens the database, or needs it alone, first locks this byte.
constexpr FileLocks::Bytes gate = {0, 1};
constexpr FileLocks::Bytes users = {1, 500};

// After the locked bytes comes a random number, which changes whenever a program has taken the
// database for itself. It is 0 until then.
constexpr off_t placeOfMark = 1016;

// Then comes, for each of the bytes, the computer and the user in two lines.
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
    Enter();
    m_mark = ReadMark();
    m_firstHere = IsAlone();
}

/// Opens the file and locks a byte of it. The gate stays locked.
void Presence::Enter() {
    const QByteArray name = QFile::encodeName(FileOf(m_database));
    if (!m_locks.Open(name.constData(), O_RDWR | O_CREAT))
        throw Unwritable();
    // Other users of this machine must be able to lock the file too. The call fails when one of
    // them created the file, and has then done the same already.
    ::chmod(name.constData(), 0666);
    if (!Succeeded(LockOwn()))
        throw DbError::FileInUse(m_database);
}

/// Locks another byte in place of the one that this program had. The gate stays locked.
FileLocks::Result Presence::LockOwn() {
    const QDeadlineTimer deadline(patienceMs);
    FileLocks::Result result = m_locks.Lock(gate);
    while (result == FileLocks::Result::Refused && !deadline.hasExpired()) {
        QThread::msleep(pauseMs);
        result = m_locks.Lock(gate);
    }
    if (result != FileLocks::Result::Locked)
        return result;
    m_locks.UnlockOwn();
    result = m_locks.LockOwn();
    if (result == FileLocks::Result::Locked)
        WriteNames();
    return result;
}

void Presence::WriteNames() const {
    const QString names = QSysInfo::machineHostName() + u'\n' + m_user;
    const QByteArray text = names.toUtf8().leftJustified(namesSize, '\0', true);
    // Only messages show them, so a full disk keeps nobody out.
    (void)m_locks.Write(text.constData(), namesSize, PlaceOfNames(m_locks.Own()));
}

/// Returns nothing when the file can't be read.
std::optional<quint64> Presence::ReadMark() const {
    quint64 mark = 0;
    if (m_locks.Read(reinterpret_cast<char*>(&mark), sizeof mark, placeOfMark) < 0)
        return {};
    return mark;
}

/// Throws unless the mark is still the one that this program knows.
void Presence::RequireKnown(std::optional<quint64> mark) const {
    if (!mark)
        throw Unwritable();
    if (mark == m_mark)
        return;
    const QString text =
        u"Пока у этого компьютера не было связи с базой данных \"%1\", её сжали, восстановили из "
        u"копии или перенумеровали. Закройте программу и запустите её снова. Если вы что-то не "
        u"успели сохранить, сначала скопируйте этот текст, а затем отмените ввод клавишей Esc."_s;
    throw DbError(DbError::Kind::Disconnected, text.arg(m_database));
}

DbError Presence::Unwritable() const {
    const QString text =
        u"База данных \"%1\" не может быть открыта: нельзя записать файл \"%2\" рядом с ней. "
        u"Проверьте подключение к сети и права на запись в эту папку."_s;
    return {DbError::Kind::Other, text.arg(m_database, FileOf(m_database))};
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
    auto letOthersIn = qScopeGuard([this] { Share(); });
    if (!KeepOthersOut())
        throw DbError::FileInUse(m_database);
    RequireKnown(ReadMark());
    const quint64 mark = QRandomGenerator::system()->generate64();
    if (!m_locks.Write(reinterpret_cast<const char*>(&mark), sizeof mark, placeOfMark))
        throw Unwritable();
    m_mark = mark;
    m_isExclusive = true;
    letOthersIn.dismiss();
}

void Presence::Share() {
    m_isExclusive = false;
    m_locks.Unlock(gate);
}

void Presence::Renew() {
    // Others have to stay out until `Share`.
    if (m_isExclusive)
        return;
    const auto letOthersIn = qScopeGuard([this] { Share(); });
    const FileLocks::Result result = LockOwn();
    if (result == FileLocks::Result::Refused)
        throw DbError::FileInUse(m_database);
    // After a lost connection, the old descriptor can't be used any more. An NFS client may still
    // grant it locks, but reads nothing through it.
    std::optional<quint64> mark = result == FileLocks::Result::Locked ? ReadMark() : std::nullopt;
    if (!mark) {
        Enter();
        mark = ReadMark();
    }
    RequireKnown(mark);
}

/// Returns whether nobody else has the database open. Nobody can open it until `Share`.
bool Presence::KeepOthersOut() {
    // After a lost connection to the server, the lock is gone too.
    if (m_locks.Lock(gate) == FileLocks::Result::Failed)
        Enter();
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
